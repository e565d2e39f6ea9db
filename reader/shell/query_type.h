// How a query is to be read.
#pragma once

#include <cstdint>

namespace reader {

// The bits can be combined. Extensions and settings know them by their numbers.
enum class QueryType : uint32_t {};
constexpr QueryType kAdvancedQuery{0};  // in the query language, which has no bit
constexpr QueryType kNaturalQuery{1}, kQueryCheckedBranches{2};

constexpr QueryType operator|(QueryType a, QueryType b) {
  return QueryType{static_cast<uint32_t>(a) | static_cast<uint32_t>(b)};
}
constexpr bool operator&(QueryType type, QueryType bit) {
  return static_cast<uint32_t>(type) & static_cast<uint32_t>(bit);
}

constexpr QueryType MakeQueryType(bool isNatural, bool inCheckedBranches) {
  return (isNatural ? kNaturalQuery : kAdvancedQuery) |
         (inCheckedBranches ? kQueryCheckedBranches : kAdvancedQuery);
}

}  // namespace reader
