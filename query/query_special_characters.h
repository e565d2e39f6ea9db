// The characters that have a special meaning in queries, divided into classes.
#pragma once

#include <array>
#include <cstdint>
#include <string_view>

namespace query {

enum CharacterClass : uint32_t {
  kBlankClass = 0x1,
  kBracketClass = 0x2,
  kParenthesisClass = 0x4,
  kComparisonClass = 0x8,
  kOperatorClass = 0x10,
  kQuoteClass = 0x20,
  kSlashClass = 0x40,
  kAtClass = 0x80,
  kHashClass = 0x100,
  kCommaClass = 0x200,
  kColonClass = 0x400,
  kWildcardClass = 0x800,
  kSuffixClass = 0x1000,
  kEndClass = 0x2000,
};

inline constexpr auto kCharacterClasses = [] {
  std::array<uint16_t, 256> classes{kEndClass};
  for (size_t c = 1; c <= ' '; ++c) classes[c] = kBlankClass;
  const auto set = [&](std::string_view members, CharacterClass value) {
    for (const char c : members) classes[static_cast<uint8_t>(c)] = static_cast<uint16_t>(value);
  };
  set("[]", kBracketClass);
  set("()", kParenthesisClass);
  set("<=>", kComparisonClass);
  set("&^|~", kOperatorClass);
  set("\"\x84\x93\x94", kQuoteClass);  // includes typographic quotes
  set("/", kSlashClass);
  set("@", kAtClass);
  set("#", kHashClass);
  set(",", kCommaClass);
  set(":", kColonClass);
  set("*?", kWildcardClass);
  set("%$", kSuffixClass);
  return classes;
}();

constexpr bool IsInClass(char c, uint32_t classes) {
  return kCharacterClasses[static_cast<uint8_t>(c)] & classes;
}
constexpr bool IsBlank(char c) {
  return IsInClass(c, kBlankClass);
}
constexpr bool ContainsClass(std::string_view text, uint32_t classes) {
  for (const char c : text)
    if (IsInClass(c, classes)) return true;
  return false;
}
constexpr bool IsAllBlank(std::string_view text) {
  for (const char c : text)
    if (!IsBlank(c)) return false;
  return true;
}

// Reports whether an engine may split the term into several words. That is possible if the term contains
// anything except letters, digits and wildcards.
constexpr bool CanBeSeveralWords(std::string_view term) {
  for (const char c : term) {
    const bool isPlain = (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9');
    if (!isPlain && !IsInClass(c, kWildcardClass)) return true;
  }
  return false;
}

}  // namespace query
