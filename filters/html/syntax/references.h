#pragma once

#include <string>
#include <string_view>

namespace html {

// UTF-8 text with characters in place of "&eacute;", "&#233;" and "&#xE9;". Numbers up to 255 are those of
// Windows-1252, and 0 gives nothing. What is no known reference stays.
std::string DecodeReferences(std::string_view value);
// The same between tags, where a name without its semicolon may go over into a word, as in "&ltfile&gt". In
// an address "&region=2" is none.
std::string DecodeReferencesInText(std::string_view text);

}  // namespace html
