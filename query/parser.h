// From a typed query to its tree.
#pragma once

#include <vector>

#include "query/vocabulary.h"

namespace query {

// The text is as typed, with its quotes, and points into the query.
//
//   kind                                     text           children
//   kWord                                    the term
//   a proximity                              the distance   words
//   kAnd, kOr, kXor, kNot, kDomain, kSum                    operands
//   a comparison                             the value
//   kField, kHighlighter, kLevel             the name       contents, perhaps none
//   kNote, kPopup                            their field    contents, perhaps none
//   kGroup, kPartition                       the name
//   kContents                                               parameters
//   kHeadings                                the level      parameters, perhaps none
//   kRank                                    the number     perhaps a domain, then the sum
//   kWeight                                  the number     operands
//   kServer                                  server text
struct tagTRANSLATENODE {
  QUERYTOKEN kind;
  std::string_view text;
  std::vector<tagTRANSLATENODE> children;
};

struct ParsedQuery {
  std::vector<tagTRANSLATENODE>
      nodes;  // after an error those before it; none lacks the operands that it needs
  QUERYERROR error = kNoError;
};

ParsedQuery ParseQuery(std::string_view text, const Vocabulary& vocabulary);

}  // namespace query
