// For tests: converts data to hexadecimal digits, as used in RTF.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace rtf {

inline std::string ToHex(std::string_view bytes) {
  std::string digits;
  for (const uint8_t byte : bytes) digits += {"0123456789abcdef"[byte >> 4], "0123456789abcdef"[byte & 15]};
  return digits;
}

}  // namespace rtf
