// Texts in the arrays of C records.
#pragma once

#include <cstring>
#include <span>
#include <string>
#include <string_view>

namespace reader::shell {

// Cut so that its zero byte fits; the rest is cleared.
inline void SetFixedText(std::span<char> field, std::string_view text) {
  std::memset(field.data(), 0, field.size());
  text.copy(field.data(), field.size() - 1);
}

inline std::string GetFixedText(std::span<const char> field) {
  return {field.data(), strnlen(field.data(), field.size())};
}

}  // namespace reader::shell
