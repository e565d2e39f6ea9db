// Labels for the query map, which shows the user each part of a query with its number of hits. Engines
// describe these parts in their own syntax, such as "[field,Year][>=]1990".
#pragma once

#include <string>
#include <string_view>

#include "query/localized_keywords.h"

namespace query {

// Returns a label that is similar to what the user typed, such as "[Year:>=1990]".
std::string TranslateMap(std::string_view mapNodeText, const LocalizedKeywords& vocabulary);

// Returns a label with the number of hits, such as "oak - 12". `hits` can be QUERYMAP_NOT_COUNTED.
std::string MakeHitLabel(std::string_view label, uint32_t hits, const LocalizedKeywords& vocabulary);

}  // namespace query
