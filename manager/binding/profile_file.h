// Text files of sections: "[section]", then lines "key=value".
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace binding {

// The first `most` bytes of a file; none when it can't be read.
std::optional<std::string> ReadText(const std::string& path, size_t maxSize = std::string::npos);

// The value of a key, without blanks around it or the quotes that enclose it. Sections and keys have any
// case.
std::optional<std::string> FindProfileValue(std::string_view text, std::string_view section,
                                            std::string_view key);

// Without blanks and control characters at both ends.
std::string_view Trim(std::string_view text);

}  // namespace binding
