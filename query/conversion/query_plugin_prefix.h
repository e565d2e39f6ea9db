// A typed or stored query can begin with "[CQC:name]". This prefix selects the component that translates the
// query.
#pragma once

#include <string>
#include <string_view>

namespace query {

constexpr std::string_view kAdvancedComponent = "Brixa Advanced Query Component";
constexpr std::string_view kNaturalComponent = "Brixa Natural Language Query Component";

struct SplitQuery {
  bool hasPrefix;
  std::string_view component;
  std::string_view query;  // the query without the prefix; empty if the prefix has no closing bracket
};

// Separates the prefix from the query. If there is no prefix, `component` is `defaultComponent`.
SplitQuery SplitPrefix(std::string_view query, std::string_view defaultComponent = kAdvancedComponent);

std::string MakePrefix(std::string_view component);

}  // namespace query
