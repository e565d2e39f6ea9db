// Finds the parts of a joined word. For example, "O’Neill" and "PDP-10" are single words, but users can also
// find them by searching for "Neill" or "PDP".
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "engine/text/normalized_text.h"

namespace engine {

// The characters that a word can contain in addition to letters and digits, except for soft hyphens.
inline constexpr auto kJoiningCharacters = [] {
  std::array<bool, 256> characters{};
  for (const char c : std::string_view("'\x92,-./_\xA7")) characters[static_cast<uint8_t>(c)] = true;
  return characters;
}();

constexpr bool IsJoined(std::string_view word) {
  bool isJoined = false;
  for (const char c : word) isJoined |= kJoiningCharacters[static_cast<uint8_t>(c)];
  return isJoined;
}

// Returns the parts under which the index contains a word, in addition to the word itself. The parts are in
// the order of their positions. According to the word rule, these are
//
//   kOlder        none
//   kTypographic  the parts between typographic apostrophes
//   kWithParts    the parts between all joining characters, and up to three neighboring parts together, such
//                 as "PDP-11" in "PDP-11/70". Dates are divided, but numbers such as "2.5", "1/2" and
//                 "1.000.000" aren't.
std::vector<TextRange> FindWordParts(std::string_view word, WordRule rule);

// Returns the words that a joined word consists of if it is written with blanks, such as "§" and "823" for
// "§823", "z" and "B" for "z.B", or "UTF" and "8" for "UTF8". Returns nothing for other words. Numbers aren't
// divided, and neither are words such as "A4", "3D", "1990s" and "don't".
//
// The word is divided only at the strongest dividers that it contains: at all hyphens, otherwise at
// punctuation next to letters, at other punctuation, or between letters and digits. The parts can often be
// divided again. For example, "20-30cm" consists of "20" and "30cm", and "30cm" of "30" and "cm".
std::vector<std::string_view> FindSeparateWords(std::string_view word);

// Returns "UTF-8" for "UTF8", and vice versa. Returns an empty string unless there is exactly one place in
// the word where letters and digits are next to each other or separated by a hyphen.
std::string ToggleHyphen(std::string_view word);

}  // namespace engine
