// Prepares the text inside operators that the language module evaluates, such as "stem".
#pragma once

#include <string>
#include <string_view>

#include "engine/text/language_binding.h"

namespace retrieval {

// Returns the query with the typographic apostrophes and soft hyphens in these texts replaced as in the
// index. The module doesn't know the infobase's rule for them when it breaks the texts into words.
std::string NormalizeModuleTexts(const engine::LanguageInfo& language, std::string_view query);

}  // namespace retrieval
