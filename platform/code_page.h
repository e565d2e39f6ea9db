// The one-byte characters of stored and exchanged text (Windows-1252) and Unicode. The five codes that the
// code page leaves unused stand for themselves, so that nothing stored gets lost on the way.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace platform {

char32_t ToUnicode(uint8_t character);
// The character for a code point, or `otherwise` when the code page lacks it.
uint8_t FromUnicode(char32_t code, uint8_t otherwise = '?');

std::string ToUtf8(std::string_view text);
// What is no UTF-8 and what the code page lacks becomes a question mark.
std::string FromUtf8(std::string_view text);

// Case and classes. A letter without a form in the other case, such as the sharp s, stays as it is.
char ToLower(char character);
char ToUpper(char character);
bool IsLetter(char character);
bool IsAlphanumeric(char character);

// By the codes of the lower-case forms: negative, 0 or positive.
int CompareNoCase(std::string_view a, std::string_view b);
inline bool EqualNoCase(std::string_view a, std::string_view b) {
  return a.size() == b.size() && CompareNoCase(a, b) == 0;
}

}  // namespace platform
