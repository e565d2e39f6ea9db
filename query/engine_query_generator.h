// Translates a typed query into server text, the syntax that the engines read:
// "[keyword,parameter,...:operand operand]".
#pragma once

#include <span>

#include "query/parser.h"

namespace query {

constexpr std::string_view kSelectedElement = "[selected]";

// Appends the server text for these nodes, each followed by a blank.
void WriteServerText(std::string& out, std::span<const tagTRANSLATENODE> nodes);

// Appends the server text for everything before the first error. If there is an error, also appends an
// element with the error message. The last element is always a comment that contains the typed query.
QUERYERROR TranslateQuery(std::string& out, std::string_view typedQuery, const LocalizedKeywords& vocabulary);

}  // namespace query
