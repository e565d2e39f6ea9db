// Prepares the text inside operators that the language module evaluates, such as "stem".
#pragma once

#include <string>
#include <string_view>

#include "engine/text/language_specific_parsing_and_sorting.h"

namespace retrieval {

// Replaces typographic apostrophes and soft hyphens inside these operators in the same way as in the index,
// and returns the changed query. The module can't do this itself, because it doesn't know the word rule of
// the infobase.
std::string NormalizeLanguageOperands(const engine::LanguageInfo& language, std::string_view query);

}  // namespace retrieval
