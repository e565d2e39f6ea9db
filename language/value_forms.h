// The forms in which values such as dates are written, and the search for them in a text.
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "common/bytes.h"
#include "language/collation.h"
#include "language/word_breaker.h"

namespace language {

// What a piece of text can be, and what stands at one place of a form. Every kind of value gives the lower
// bits its own meaning. Two masks agree when they share one of them.
using Mask = uint32_t;
constexpr Mask kCanFollow = 0x40000000;   // may stand behind a complete value
constexpr Mask kCanPrecede = 0x80000000;  // a value may begin behind it
constexpr Mask kMeaning = ~(kCanFollow | kCanPrecede);
constexpr bool HaveCommonMeaning(Mask a, Mask b) {
  return (a & b & kMeaning) != 0;
}

struct Keyword {
  std::string text;
  Mask mask;
};

struct Form {
  std::string picture;  // empty when it is read but not offered
  std::vector<Mask> elements;
  int32_t example = 0;
};

// A run of characters of one kind, or a single other character.
struct Run {
  enum Kind { kLetters, kBlanks, kDigits, kWildcards, kOther } kind;
  size_t length;
};

struct Token {
  Mask mask = 0;  // 0: no part of any value
  double value = 0;
  size_t length = 0;
  uint32_t decimals = 0;
};

// Where a value stands in a text; length 0 when there is none.
struct ValueSpan {
  size_t start = 0, length = 0;
};

struct ValueMatch {
  const Form* form = nullptr;  // null: nothing
  std::vector<Token> tokens;   // one for each element, each with no more bits than it
  size_t start = 0, length = 0;
};

class ValueForms {
 public:
  ValueForms() = default;
  ValueForms(common::Bytes keywords, common::Bytes forms, bool withExamples);

  const Form* GetForm(size_t index) const { return index < forms_.size() ? &forms_[index] : nullptr; }
  const std::vector<Keyword>& Keywords() const { return keywords_; }
  const std::string& FirstKeyword(Mask mask) const;  // empty when none agrees

  // What the keywords say of a run at the start of `rest`, 0 when there is none. One that is cut by the
  // text's end counts.
  Mask FindKeywords(std::string_view text, size_t runLength, const Collation& collation) const;

  // Reads one token at the start of a text that is never empty.
  using ReadToken = std::function<Token(std::string_view rest)>;
  // The first value of the text. Of several forms that fit the longest holds.
  ValueMatch Find(std::string_view text, uint32_t flags, const ReadToken& readToken) const;

 private:
  std::vector<Keyword> keywords_;
  std::vector<Form> forms_;
};

Run GetFirstRun(std::string_view text, const WordBreaker& breaker);
bool IsBlank(uint8_t character);
bool IsDigit(char character);

}  // namespace language
