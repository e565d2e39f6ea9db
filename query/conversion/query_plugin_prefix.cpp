#include "query/conversion/query_plugin_prefix.h"

namespace query {
namespace {

constexpr std::string_view kMark = "CQC:";

std::string_view WithoutLeadingBlanks(std::string_view text) {
  return text.substr(std::min(text.find_first_not_of(" \t\n\v\f\r"), text.size()));
}

}  // namespace

SplitQuery SplitPrefix(std::string_view query, std::string_view defaultComponent) {
  if (!query.starts_with('[')) return {false, defaultComponent, query};
  std::string_view name = WithoutLeadingBlanks(query.substr(1));
  if (!name.starts_with(kMark)) return {false, defaultComponent, query};
  name = WithoutLeadingBlanks(name.substr(kMark.size()));
  const size_t close = name.find(']');
  return {true, name.substr(0, close), name.substr(close == name.npos ? name.size() : close + 1)};
}

std::string MakePrefix(std::string_view component) {
  return '[' + std::string(kMark) + std::string(component) + ']';
}

}  // namespace query
