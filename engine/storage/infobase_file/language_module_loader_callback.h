// Lets this layer load the language of an infobase, although the language modules belong to a higher layer.
#pragma once

#include <cstdint>
#include <memory>
#include <string>

namespace storage {

class LanguageInfo;  // rules for words and sorting, defined in higher layers

// Loads the language with this identifier from the module with this file name. Changes both strings to the
// form in which they should be stored, and sets `locale` to the locale ID of the language. Throws if there is
// no such module.
using LanguageBinder = std::shared_ptr<LanguageInfo> (*)(std::string& identifier, std::string& module,
                                                         uint32_t& locale);
void SetLanguageBinder(LanguageBinder binder);  // if null, files have no language

}  // namespace storage
