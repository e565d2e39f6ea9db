/*
 * Maps tokens to the keywords of server text and back through one table, whose order must match
 * that of QUERYTOKEN. One direction indexes the table, the other searches it from the start. Both
 * use kNone, the value just behind the last entry, for "no keyword".
 */
#include "query/tokens.h"

#include "common/ascii_case.h"

namespace query {
namespace {

// Indexed by token.
constexpr std::string_view kServerKeywords[] = {"windowprox",
                                                "orderedprox",
                                                "recordprox",
                                                "and",
                                                "xor",
                                                "or",
                                                "not",
                                                "<",
                                                "<=",
                                                ">",
                                                ">=",
                                                "field",
                                                "highlighter",
                                                "note",
                                                "popup",
                                                "group",
                                                "levelprox",
                                                "tocnode",
                                                "partition",
                                                "headings",
                                                "stem",
                                                "thesaurus",
                                                "rank",
                                                "domain",
                                                "sum",
                                                "scalar",
                                                "server",
                                                "tocheadings",
                                                "tocnode",
                                                "parents",
                                                "addparents",
                                                "children",
                                                "levelprox",
                                                "tocheadings",
                                                "parawindowprox",
                                                "paraorderedprox",
                                                "sentwindowprox",
                                                "sentorderedprox",
                                                "merge"};
// The array takes its size from its entries, so a token added before kNone without a keyword fails
// to compile. Two swapped entries would not be noticed here.
static_assert(std::size(kServerKeywords) == static_cast<size_t>(QUERYTOKEN::kNone));

}  // namespace

// The comparison also keeps the index inside the table: kNone and all values above it give an
// empty view. Other results point to literals and stay valid.
std::string_view GetServerKeyword(QUERYTOKEN token) {
  return token < QUERYTOKEN::kNone ? kServerKeywords[static_cast<size_t>(token)] : std::string_view();
}

// Three keywords occur twice, and the first entry wins: "tocnode" gives token 17, not 28,
// "levelprox" 16, not 32, and "tocheadings" 27, not 33. Converting a token to its keyword and back
// can therefore change it.
QUERYTOKEN FindServerKeyword(std::string_view keyword) {
  size_t token = 0;
  // The bound is tested first, so the entry behind the last one is never read.
  while (token < std::size(kServerKeywords) &&
         !common::EqualIgnoringAsciiCase(kServerKeywords[token], keyword))
    ++token;
  // Without a match, the loop stops at 39, the table's size, which the assertion above makes equal
  // to kNone.
  return static_cast<QUERYTOKEN>(token);
}

}  // namespace query
