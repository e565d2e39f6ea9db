#pragma once

#include <string_view>

namespace flt {

// Returns the part of a log line that identifies the message, regardless of its wording. For "Error HTML:1101
// Unable to retrieve...", this is "HTML:1101". ParsedMessage::FormatLine writes such lines. Returns an empty
// string if the line has no message number.
inline std::string_view FindMessageNumber(std::string_view line) {
  const size_t colon = line.find(':');
  if (colon == line.npos) return "";
  const size_t begin = line.rfind(' ', colon) + 1, end = line.find_first_not_of("0123456789", colon + 1);
  return end == colon + 1 ? "" : line.substr(begin, end - begin);
}

}  // namespace flt
