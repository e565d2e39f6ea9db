// Reads and writes strings that are stored in the fixed-size arrays of C structs.
#pragma once

#include <cstring>
#include <span>
#include <string>
#include <string_view>

namespace reader::shell {

// Copies the text and fills the rest of the array with zeros. If the text is too long, it is shortened to
// leave space for the zero byte at the end.
inline void SetFixedText(std::span<char> field, std::string_view text) {
  std::memset(field.data(), 0, field.size());
  text.copy(field.data(), field.size() - 1);
}

inline std::string GetFixedText(std::span<const char> field) {
  return {field.data(), strnlen(field.data(), field.size())};
}

}  // namespace reader::shell
