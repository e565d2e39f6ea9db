// Which characters form words.
#pragma once

#include <algorithm>
#include <array>
#include <bit>
#include <optional>
#include <string_view>

#include "common/bytes.h"

namespace language {

// A character belongs to a word always, never, or between certain neighbours: "3.14", "don't" and "-5" are
// words, the full stop behind a sentence is not.
class WordBreaker {
 public:
  struct Word {
    size_t start = 0, length = 0;
  };

  WordBreaker() = default;
  explicit WordBreaker(common::Bytes table);
  // The same for query texts: the two wildcard tokens are letters and digits at once.
  WordBreaker WithWildcards() const;

  bool IsLetter(uint8_t character) const { return class_[character] & kLetter; }

  // The last word of the text; without length when there is none or its beginning is not known. `complete`:
  // the text begins where it begins.
  Word Last(std::string_view text, bool complete) const;

 private:
  friend class WordIterator;
  enum : uint8_t { kDigit = 1, kLetter = 2 };
  enum : uint8_t { kAlways = 1, kSometimes = 2 };  // one bit each

  bool IsPartOfWord(std::string_view text, size_t position) const {
    return between_[static_cast<uint8_t>(text[position])] >>
               GetNeighborIndex(GetClassAt(text, position - 1), GetClassAt(text, position + 1)) &
           1;
  }
  uint8_t GetClassAt(std::string_view text, size_t position) const {  // nothing stands outside the text
    return position < text.size() ? class_[static_cast<uint8_t>(text[position])] : 0;
  }
  static unsigned GetNeighborIndex(unsigned before, unsigned after) { return before * 4 + after; }

  std::array<uint8_t, 256> class_{};
  std::array<uint16_t, 256> between_{};    // one bit for each pair of neighbouring classes
  std::array<uint8_t, 256> membership_{};  // kAlways or kSometimes, for a quick look
};

// The words of a text one after another. `complete`: the text ends where it ends; otherwise its last
// character can't be judged, and a word that may go on is not given.
class WordIterator {
 public:
  WordIterator(const WordBreaker& breaker, std::string_view text, bool complete)
      : breaker_(breaker),
        text_(text),
        decidedLength_(complete || text.empty() ? text.size() : text.size() - 1),
        complete_(complete) {}

  // False behind the last word. `start` is then where a longer text would have to be looked at again.
  bool Next(WordBreaker::Word* word) {
    const size_t start = Find(end_, true);
    end_ = Find(start, false);
    *word = {start, end_ - start};
    return end_ > start && (end_ < decidedLength_ || complete_);
  }

 private:
  // The next character that belongs to a word, or that does not.
  size_t Find(size_t position, bool inWord) {
    for (; position < decidedLength_; position = block_ + 64) {
      if (position >= block_ + 64 || !bits_) LoadBlock(position);
      if (const uint64_t found = (inWord ? *bits_ : ~*bits_) >> (position - block_))
        return std::min(decidedLength_, position + std::countr_zero(found));
    }
    return decidedLength_;
  }
  void LoadBlock(size_t position);

  const WordBreaker& breaker_;
  const std::string_view text_;
  const size_t decidedLength_;
  const bool complete_;
  size_t end_ = 0;
  size_t block_ = 0;              // 64 characters from here on,
  std::optional<uint64_t> bits_;  // one bit for each: belongs to a word
};

}  // namespace language
