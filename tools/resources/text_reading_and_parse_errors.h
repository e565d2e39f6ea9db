// Shared code for reading all kinds of resource files: the current position for error messages, and functions
// that read files and quoted text
#pragma once

#include <cstdint>
#include <map>
#include <string>

namespace resources {

using Tables = std::map<std::string, std::string>;
// The IDs of texts; the keys are the names of the texts
using Names = std::map<std::string, uint32_t>;

struct SourcePosition {
  std::string file;
  int line = 0;
};
extern SourcePosition currentPosition;

// Prints the message with the current file and line, and exits with an error.
[[noreturn]] void Fail(const std::string& message);

std::string ReadWholeFile(const std::string& path);

// Reads from `position` to the closing quote, and converts the text to Windows-1252. If `quote` is 0, reads
// to the end of `text`.
std::string ReadQuotedText(const std::string& text, size_t* position, char quote);

}  // namespace resources
