// Parses a typed query into a tree.
#pragma once

#include <vector>

#include "query/vocabulary.h"

namespace query {

// A node of the tree. `text` is a part of the typed query, including any quotes.
//
//   kind                                     text           children
//   kWord                                    the term
//   a proximity                              the distance   words
//   kAnd, kOr, kXor, kNot, kDomain, kSum                    operands
//   a comparison                             the value
//   kField, kHighlighter, kLevel             the name       contents, if any
//   kNote, kPopup                            their field    contents, if any
//   kGroup, kPartition                       the name
//   kContents                                               headings (kParameter)
//   kHeadings                                the level      headings (kParameter), if any
//   kRank                                    the number     a domain, if any; then the sum
//   kWeight                                  the number     operands
//   kServer                                  server text
struct tagTRANSLATENODE {
  QUERYTOKEN kind;
  std::string_view text;
  std::vector<tagTRANSLATENODE> children;
};

struct ParsedQuery {
  // If there is an error, these are the nodes before it. Nodes without the operands that they need are left
  // out.
  std::vector<tagTRANSLATENODE> nodes;
  QUERYERROR error = kNoError;
};

ParsedQuery ParseQuery(std::string_view text, const Vocabulary& vocabulary);

}  // namespace query
