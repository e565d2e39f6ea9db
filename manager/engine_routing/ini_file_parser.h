// Reads text files that consist of sections. A section begins with "[section]", followed by "key=value"
// lines.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace engine_routing {

// Returns the first `maxSize` bytes of a file, or std::nullopt if it can't be read.
std::optional<std::string> ReadText(const std::string& path, size_t maxSize = std::string::npos);

// Returns the value of a key without surrounding blanks and quotes, or std::nullopt if there is none. The
// names of sections and keys are not case-sensitive.
std::optional<std::string> FindProfileValue(std::string_view text, std::string_view section,
                                            std::string_view key);

// Removes blanks and control characters from both ends of the text.
std::string_view Trim(std::string_view text);

}  // namespace engine_routing
