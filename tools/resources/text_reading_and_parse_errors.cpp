#include "text_reading_and_parse_errors.h"

#include <cstdlib>
#include <fstream>
#include <iostream>
#include <iterator>

#include "platform/code_page.h"

namespace resources {
namespace {

// Reads one UTF-8 character and returns its code in Windows-1252.
uint8_t TakeCharacter(const std::string& text, size_t* at) {
  const auto first = static_cast<uint8_t>(text[(*at)++]);
  if (first < 0x80) return first;
  int more = first >= 0xF0 ? 3 : first >= 0xE0 ? 2 : first >= 0xC0 ? 1 : -1;
  if (more < 0) Fail("not UTF-8");
  uint32_t code = first & (0x3F >> more);
  for (; more > 0; --more) {
    if (*at >= text.size() || (text[*at] & 0xC0) != 0x80) Fail("not UTF-8");
    code = code << 6 | (text[(*at)++] & 0x3F);
  }
  if (const uint8_t character = platform::FromUnicode(code, 0)) return character;
  Fail("this character does not exist in code page 1252");
}

}  // namespace

SourcePosition currentPosition;

void Fail(const std::string& message) {
  std::cerr << currentPosition.file << ':' << currentPosition.line << ": " << message << '\n';
  exit(1);
}

std::string ReadWholeFile(const std::string& path) {
  std::ifstream in(path, std::ios::binary);
  if (!in) Fail(path + " cannot be read");
  return {std::istreambuf_iterator<char>(in), {}};
}

std::string ReadQuotedText(const std::string& text, size_t* position, char quote) {
  std::string bytes;
  while (*position < text.size() && text[*position] != quote) {
    if (text[*position] != '\\') {
      bytes += static_cast<char>(TakeCharacter(text, position));
      continue;
    }
    const char escaped = *position + 1 < text.size() ? text[*position + 1] : 0;
    *position += 2;
    if (escaped == 'n') {
      bytes += '\n';
    } else if (escaped == '\\' || escaped == '"' || escaped == '\'') {
      bytes += escaped;
    } else if (escaped == 'x' && *position + 2 <= text.size()) {
      bytes += static_cast<char>(std::stoi(text.substr(*position, 2), nullptr, 16));
      *position += 2;
    } else {
      Fail("unknown escape sequence");
    }
  }
  if (quote) {
    if (*position == text.size()) Fail("a quotation mark is missing");
    ++*position;
  }
  return bytes;
}

}  // namespace resources
