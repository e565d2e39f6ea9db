// Character classes for markup and addresses. Only ASCII letters count as letters.
#pragma once

#include <string_view>

#include "common/ascii_case.h"

namespace html {

constexpr std::string_view kWhiteSpace = " \t\n\f\r";

constexpr bool IsWhiteSpace(char c) {
  return c == ' ' || c == '\n' || c == '\t' || c == '\r' || c == '\f';
}
constexpr bool IsControl(char c) {
  return static_cast<unsigned char>(c) < ' ' || c == '\x7F';
}
// Reports whether the character is imported as white space.
constexpr bool SeparatesWords(char c) {
  return c == ' ' || IsControl(c);
}
constexpr bool IsAscii(char c) {
  return static_cast<unsigned char>(c) < 128;
}
constexpr bool IsAsciiLetter(char c) {
  return common::ToAsciiLower(c) >= 'a' && common::ToAsciiLower(c) <= 'z';
}
constexpr bool IsAsciiAlphanumeric(char c) {
  return IsAsciiLetter(c) || (c >= '0' && c <= '9');
}
// Returns -1 if `c` isn't a hexadecimal digit.
constexpr int HexValue(char c) {
  return static_cast<int>(std::string_view("0123456789abcdef").find(common::ToAsciiLower(c)));
}

constexpr std::string_view Trim(std::string_view text, std::string_view characters = kWhiteSpace) {
  text.remove_prefix(std::min(text.find_first_not_of(characters), text.size()));
  return text.substr(0, text.find_last_not_of(characters) + 1);
}
constexpr bool StartsWithIgnoringCase(std::string_view text, std::string_view prefix) {
  return common::EqualIgnoringAsciiCase(text.substr(0, prefix.size()), prefix);
}
// Removes everything up to and including the first separator from `text`. Returns the removed text without
// the separator.
constexpr std::string_view TakeUntil(std::string_view& text, std::string_view separators) {
  const std::string_view taken = text.substr(0, text.find_first_of(separators));
  text.remove_prefix(std::min(taken.size() + 1, text.size()));
  return taken;
}

}  // namespace html
