// What all kinds of resource files share: the place that is being read, and quoted texts.
#pragma once

#include <cstdint>
#include <map>
#include <string>

namespace resources {

using Tables = std::map<std::string, std::string>;
// What the names of texts stand for.
using Names = std::map<std::string, uint32_t>;

struct SourcePosition {
  std::string file;
  int line = 0;
};
extern SourcePosition currentPosition;

// Names the place and ends the program.
[[noreturn]] void Fail(const std::string& message);

std::string ReadWholeFile(const std::string& path);

// Converts to code page 1252 up to the closing quote, or up to the end when there is none to look for.
std::string ReadQuotedText(const std::string& text, size_t* position, char quote);

}  // namespace resources
