#pragma once

#include <string>
#include <string_view>

namespace html {

// Replaces references such as "&eacute;", "&#233;" and "&#xE9;" with their characters in UTF-8. Numbers up to
// 255 are codes in Windows-1252, and 0 is removed. Unknown references are kept unchanged.
std::string DecodeReferences(std::string_view value);
// Like `DecodeReferences`, but for text between tags. Here, a name without a semicolon can be followed
// directly by a word, as in "&ltfile&gt". In an address, this would be wrong: "&region=2" doesn't contain the
// reference "&reg".
std::string DecodeReferencesInText(std::string_view text);

}  // namespace html
