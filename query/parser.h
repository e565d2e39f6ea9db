// Parses a typed query into a tree.
#pragma once

#include <vector>

#include "query/localized_keywords.h"

namespace query {

// A node of the tree. `text` is a part of the typed query, including any quotes.
//
//   kind                                     text                children
//   kWord                                    term
//   proximity                                distance            words
//   kAnd, kOr, kXor, kNot, kDomain, kSum                         operands
//   comparison                               value
//   kField, kHighlighter, kLevel             name                contents, if any
//   kNote, kPopup                            "Note" or "Popup"   contents, if any
//   kGroup, kPartition                       name
//   kContents                                                    headings (kParameter)
//   kHeadings                                name of the level   headings (kParameter), if any
//   kRank                                    number of results   a domain, if any; then the sum
//   kWeight                                  weight              operands
//   kServer                                  server text
struct tagTRANSLATENODE {
  QUERYTOKEN kind;
  std::string_view text;
  std::vector<tagTRANSLATENODE> children;
};

struct ParsedQuery {
  // If the query contains an error, these are only the nodes before the error. Nodes that lack required
  // operands are left out.
  std::vector<tagTRANSLATENODE> nodes;
  QUERYERROR error = kNoError;
};

ParsedQuery ParseQuery(std::string_view text, const LocalizedKeywords& vocabulary);

}  // namespace query
