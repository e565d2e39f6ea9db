// The syntax of *.forms and *.words files.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "platform/desk/dialogs/form.h"
#include "source.h"

namespace resources {

// The option in which every parsed node keeps its line, for messages.
constexpr char kLineOption[] = "@line";

// What stands at the top level of the file. Words, options and nesting are checked. A name may stand wherever
// a number may.
std::vector<desk::FormNode> ParseForms(const std::string& file, const Names& names);

// Translations by the table that they hold for ("dialog 107"; empty: all), then by the English text
// without its "&".
using Translations = std::map<std::string, std::map<std::string, std::string>>;
Translations ParseTranslations(const std::string& file);

std::string RemoveMnemonic(const std::string& text);

}  // namespace resources
