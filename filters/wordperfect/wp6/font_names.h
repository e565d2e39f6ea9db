// Removes the style from the names of fonts. Documents contain names such as "Times New Roman Regular".
#pragma once

#include <string_view>

namespace wp::v6 {

// Returns the longest font name that is installed or well-known and consists of the first words of `name`. If
// there is none, returns `name`.
std::string_view StripFontStyle(std::string_view name);

}  // namespace wp::v6
