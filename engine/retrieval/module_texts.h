// The texts inside operators of the language module, such as "stem".
#pragma once

#include <string>
#include <string_view>

#include "engine/text/language_binding.h"

namespace retrieval {

// The module breaks them into words without knowing the infobase's rule: gives the query with their signs as
// the index has them.
std::string NormalizeModuleTexts(const engine::LanguageInfo& language, std::string_view query);

}  // namespace retrieval
