// From a typed query to the text that engines read: "[keyword,parameter,...:operand operand]".
#pragma once

#include <span>

#include "query/parser.h"

namespace query {

constexpr std::string_view kSelectedElement = "[selected]";

// Appends the server text of these nodes, each with a blank behind it.
void WriteServerText(std::string& out, std::span<const tagTRANSLATENODE> nodes);

// Appends all that stands before an error, then the error element if there is one, then the comment element.
QUERYERROR TranslateQuery(std::string& out, std::string_view typedQuery, const Vocabulary& vocabulary);

}  // namespace query
