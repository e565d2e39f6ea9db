// What a query map shows for the nodes that an engine names, such as "[field,Year][>=]1990".
#pragma once

#include <string>
#include <string_view>

#include "query/vocabulary.h"

namespace query {

// Reads much as the user would have typed it: "[Year:>=1990]".
std::string TranslateMap(std::string_view serverText, const Vocabulary& vocabulary);

// "label - 12", for `hits` as the engine gives them.
std::string MakeHitLabel(std::string_view label, uint32_t hits, const Vocabulary& vocabulary);

}  // namespace query
