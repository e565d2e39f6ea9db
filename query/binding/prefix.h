// "[CQC:name]" in front of a query, typed or stored, names the component that understands it.
#pragma once

#include <string>
#include <string_view>

namespace query {

constexpr std::string_view kAdvancedComponent = "Brixa Advanced Query Component";
constexpr std::string_view kNaturalComponent = "Brixa Natural Language Query Component";

struct SplitQuery {
  bool hasPrefix;
  std::string_view component;
  std::string_view query;  // the query proper; empty when the prefix is not closed
};

// Without a prefix the component is `otherwise`.
SplitQuery SplitPrefix(std::string_view query, std::string_view defaultComponent = kAdvancedComponent);

std::string MakePrefix(std::string_view component);

}  // namespace query
