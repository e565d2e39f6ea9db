// Detects text in UTF-16. Only the filter for web pages can read it.
#pragma once

#include <string_view>

namespace flt {

// Returns whether the text begins with the byte order mark of UTF-16.
inline bool HasUtf16Mark(std::string_view text) {
  return text.starts_with("\xFF\xFE") || text.starts_with("\xFE\xFF");
}

}  // namespace flt
