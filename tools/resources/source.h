// Functions for reading all kinds of resource files: the current position for error messages, and quoted
// texts
#pragma once

#include <cstdint>
#include <map>
#include <string>

namespace resources {

using Tables = std::map<std::string, std::string>;
// IDs of texts by their names
using Names = std::map<std::string, uint32_t>;

struct SourcePosition {
  std::string file;
  int line = 0;
};
extern SourcePosition currentPosition;

// Prints the message with the current file and line, and exits with an error.
[[noreturn]] void Fail(const std::string& message);

std::string ReadWholeFile(const std::string& path);

// Reads the text up to the closing quote and converts it to Windows-1252. If `quote` is 0, reads up to the
// end.
std::string ReadQuotedText(const std::string& text, size_t* position, char quote);

}  // namespace resources
