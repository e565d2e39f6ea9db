#pragma once

#include <string_view>

namespace flt {

// What a line of the log is about, whatever its words: "HTML:1101" of "Error HTML:1101 Unable to
// retrieve...", as `ParsedMessage::Line` writes it. Empty when the line has no number.
inline std::string_view FindMessageNumber(std::string_view line) {
  const size_t colon = line.find(':');
  if (colon == line.npos) return "";
  const size_t begin = line.rfind(' ', colon) + 1, end = line.find_first_not_of("0123456789", colon + 1);
  return end == colon + 1 ? "" : line.substr(begin, end - begin);
}

}  // namespace flt
