// The forms in which dates, times and numbers can be written, and a search for such values in text.
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "common/byte_reader_and_writer.h"
#include "language/collation.h"
#include "language/word_breaker.h"

namespace language {

// Specifies what a piece of text can be, or what is required at a certain position in a form. The lower bits
// have different meanings for dates, times and numbers. Two masks match if they have one of these bits in
// common.
using Mask = uint32_t;
constexpr Mask kCanFollow = 0x40000000;   // can come directly after a complete value
constexpr Mask kCanPrecede = 0x80000000;  // can come directly before a value
constexpr Mask kMeaning = ~(kCanFollow | kCanPrecede);
constexpr bool HaveCommonMeaning(Mask a, Mask b) {
  return (a & b & kMeaning) != 0;
}

struct Keyword {
  std::string text;
  Mask mask;
};

struct Form {
  std::string picture;  // the text that users select for this form, such as "m/d/yy"; empty if the form is
                        // recognized in text, but can't be selected
  std::vector<Mask> elements;
  int32_t example = 0;
};

// A sequence of letters, blanks, digits or wildcards, or any other single character.
struct Run {
  enum Kind { kLetters, kBlanks, kDigits, kWildcards, kOther } kind;
  size_t length;
};

struct Token {
  Mask mask = 0;  // 0 if the token can't be part of a value
  double value = 0;
  size_t length = 0;
  uint32_t decimals = 0;
};

// The position of a value in a text. The length is 0 if there is no value.
struct ValueSpan {
  size_t start = 0, length = 0;
};

struct ValueMatch {
  const Form* form = nullptr;  // null if no value was found
  std::vector<Token> tokens;   // one for each element of the form; a token's mask contains only bits that the
                               // element also has
  size_t start = 0, length = 0;
};

class DateAndNumberPatterns {
 public:
  DateAndNumberPatterns() = default;
  DateAndNumberPatterns(common::Bytes keywords, common::Bytes forms, bool withExamples);

  const Form* GetForm(size_t index) const { return index < forms_.size() ? &forms_[index] : nullptr; }
  const std::vector<Keyword>& Keywords() const { return keywords_; }
  const std::string& FirstKeyword(Mask mask) const;  // empty if there is no matching keyword

  // Returns the combined masks of all keywords with which the text begins, or 0 if there are none. Ignores
  // keywords that are shorter than `firstRunLength`. If the text ends in the middle of a keyword, this
  // keyword is included, too.
  Mask FindKeywords(std::string_view text, size_t firstRunLength, const Collation& collation) const;

  // Reads one token from the beginning of a text, which is never empty.
  using ReadToken = std::function<Token(std::string_view rest)>;
  // Finds the first value in the text. If several forms match, the one with the most elements is used.
  ValueMatch Find(std::string_view text, uint32_t flags, const ReadToken& readToken) const;

 private:
  std::vector<Keyword> keywords_;
  std::vector<Form> forms_;
};

Run GetFirstRun(std::string_view text, const WordBreaker& breaker);
bool IsBlank(uint8_t character);
bool IsDigit(char character);

}  // namespace language
