// Parses *.forms and *.words files
#pragma once

#include <map>
#include <string>
#include <vector>

#include "platform/desk/dialogs/dialog_resource_format.h"
#include "text_reading_and_parse_errors.h"

namespace resources {

// Each parsed node stores its line number in this option, so that error messages can show it.
constexpr char kLineOption[] = "@line";

// Returns the dialogs, menus and other top-level nodes of the file. Wherever a number is expected, the file
// can also contain a name from `names`. Stops with an error if a keyword, an option or the nesting is
// invalid.
std::vector<desk::FormNode> ParseForms(const std::string& file, const Names& names);

// German texts. The outer key is the dialog or menu to which the translations apply, such as "dialog 107", or
// an empty string if they apply everywhere. The inner key is the English text without mnemonics (&).
using Translations = std::map<std::string, std::map<std::string, std::string>>;
Translations ParseTranslations(const std::string& file);

std::string RemoveMnemonic(const std::string& text);

}  // namespace resources
