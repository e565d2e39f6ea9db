// Documents name a font with its style: "Times New Roman Regular".
#pragma once

#include <string_view>

namespace wp::v6 {

// The longest installed or commonly known face that the name begins with, up to a blank; else the name.
std::string_view StripFontStyle(std::string_view name);

}  // namespace wp::v6
