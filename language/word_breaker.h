// Finds the words in a text.
#pragma once

#include <algorithm>
#include <array>
#include <bit>
#include <optional>
#include <string_view>

#include "common/byte_reader_and_writer.h"

namespace language {

// Determines which characters are part of words. Some always are, some never, and some only between certain
// characters. For example, "3.14", "don't" and "-5" are words, but the period after a sentence isn't part of
// one.
class WordBreaker {
 public:
  struct Word {
    size_t start = 0, length = 0;
  };

  WordBreaker() = default;
  explicit WordBreaker(common::Bytes table);
  // Returns a copy for queries, in which the codes for the wildcards ? and * count as letters and digits.
  WordBreaker WithWildcards() const;

  bool IsLetter(uint8_t character) const { return class_[character] & kLetter; }

  // Returns the last word of the text. Its length is 0 if there is no word, or if the word may begin before
  // the text. Set `isTextComplete` if there is nothing before the text.
  Word Last(std::string_view text, bool isTextComplete) const;

 private:
  friend class WordIterator;
  enum : uint8_t { kDigit = 1, kLetter = 2 };
  enum : uint8_t { kAlways = 1, kSometimes = 2 };  // LoadBlock relies on these values

  bool IsPartOfWord(std::string_view text, size_t position) const {
    return between_[static_cast<uint8_t>(text[position])] >>
               GetNeighborIndex(GetClassAt(text, position - 1), GetClassAt(text, position + 1)) &
           1;
  }
  // Characters outside the text have no class.
  uint8_t GetClassAt(std::string_view text, size_t position) const {
    return position < text.size() ? class_[static_cast<uint8_t>(text[position])] : 0;
  }
  static unsigned GetNeighborIndex(unsigned before, unsigned after) { return before * 4 + after; }

  std::array<uint8_t, 256> class_{};
  // For each character: one bit for each combination of the classes before and after it.
  std::array<uint16_t, 256> between_{};
  // kAlways, kSometimes or 0 (never). Only characters with kSometimes have to be looked up in `between_`.
  std::array<uint8_t, 256> membership_{};
};

// Returns the words of a text, one after another. Set `complete` if there is nothing after the text.
// Otherwise, it is unknown whether the last character is part of a word, and a word that may continue isn't
// returned.
class WordIterator {
 public:
  WordIterator(const WordBreaker& breaker, std::string_view text, bool complete)
      : breaker_(breaker),
        text_(text),
        decidedLength_(complete || text.empty() ? text.size() : text.size() - 1),
        complete_(complete) {}

  // Finds the next word. Returns false if there is none. `word->start` is then the position from which the
  // text must be parsed again when more of it is available.
  bool Next(WordBreaker::Word* word) {
    const size_t start = Find(end_, true);
    end_ = Find(start, false);
    *word = {start, end_ - start};
    return end_ > start && (end_ < decidedLength_ || complete_);
  }

 private:
  // Returns the position of the next character that is part of a word or, if `inWord` is false, of the next
  // one that isn't.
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
  size_t block_ = 0;              // position of the current block, which has 64 characters
  std::optional<uint64_t> bits_;  // for each character of the block, whether it is part of a word
};

}  // namespace language
