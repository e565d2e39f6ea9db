// Which characters form words.
#pragma once

#include <array>
#include <string_view>

#include "common/bytes.h"

namespace language {

// A character belongs to a word always, never, or between certain neighbours: "3.14", "don't" and "-5" are
// words, the full stop behind a sentence is not.
class WordBreaker {
 public:
  struct Word {
    size_t start = 0, length = 0;  // length 0: no word, or none whose end is known
  };

  WordBreaker() = default;
  explicit WordBreaker(common::Bytes table);
  // The same for query texts: the two wildcard tokens are letters and digits at once.
  WordBreaker WithWildcards() const;

  bool IsLetter(uint8_t character) const { return class_[character] & kLetter; }

  // The first word from `from` on. `complete`: the text ends where it ends; otherwise its last character
  // can't be judged. Without a word `start` is where a longer text would have to be looked at again.
  Word Next(std::string_view text, size_t from, bool complete) const {
    const size_t judged = complete || text.empty() ? text.size() : text.size() - 1;
    size_t start = from;
    while (start < judged && !Belongs(text, start)) ++start;
    size_t end = start;
    while (end < judged && Belongs(text, end)) ++end;
    return {start, end < judged || complete ? end - start : 0};
  }
  // The last word of the text. `complete`: the text begins where it begins.
  Word Last(std::string_view text, bool complete) const;

 private:
  enum : uint8_t { kDigit = 1, kLetter = 2 };
  static constexpr uint16_t kAlways = 0xFFFF;

  bool Belongs(std::string_view text, size_t at) const {
    const uint16_t between = between_[static_cast<uint8_t>(text[at])];
    if (between == 0 || between == kAlways) return between != 0;
    return between >> Neighbours(ClassAt(text, at - 1), ClassAt(text, at + 1)) & 1;
  }
  uint8_t ClassAt(std::string_view text, size_t at) const {  // nothing stands outside the text
    return at < text.size() ? class_[static_cast<uint8_t>(text[at])] : 0;
  }
  static unsigned Neighbours(unsigned before, unsigned after) { return before * 4 + after; }

  std::array<uint8_t, 256> class_{};
  std::array<uint16_t, 256> between_{};  // one bit for each pair of neighbouring classes
};

}  // namespace language
