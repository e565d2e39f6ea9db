// How a view finds the language of its file.
#pragma once

#include <cstdint>
#include <memory>
#include <string>

namespace storage {

class LanguageInfo;  // sort keys and word rules: known to the rooms above

// Binds the language with that identifier, by the module whose file name is given, and returns both as they
// are to be stored. `locale` gets its locale value. Throws when there is no such module.
using LanguageBinder = std::shared_ptr<LanguageInfo> (*)(std::string& identifier, std::string& module,
                                                         uint32_t& locale);
void SetLanguageBinder(LanguageBinder binder);  // null: files have no language

}  // namespace storage
