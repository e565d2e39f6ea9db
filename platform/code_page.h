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

}  // namespace platform
