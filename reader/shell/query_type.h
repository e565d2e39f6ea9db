// How the text of a query is interpreted.
#pragma once

#include <cstdint>

namespace reader {

// Bits that can be combined. Extensions and settings use their numeric values.
enum class QueryType : uint32_t {};
constexpr QueryType kAdvancedQuery{0};  // a query in the query language; no bit is set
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
