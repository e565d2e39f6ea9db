// A language has a table of keywords and a table of forms. Both begin with the number of their entries (16
// bits). A keyword consists of a text that ends with a NUL, and a mask (32 bits). A form consists of its
// picture (a text such as "m/d/yy" that ends with a NUL), the masks of its elements, a mask of 0 and, for
// numbers, an example (32 bits). A form without elements ends the table.
#include "language/date_and_number_patterns.h"

#include <algorithm>
#include <deque>

#include "language/language_table_reading.h"

namespace language {

namespace {

constexpr size_t kMaxKeyword = 49, kMaxPicture = 199, kMaxElements = 20;

enum class State : uint8_t { kNeedsMore, kMatches, kFails };

// Returns whether a form matches the text up to the token at `tokenIndex`, doesn't match it, or needs more
// tokens.
State MatchToken(const Form& form, size_t tokenIndex, Mask token, bool textEnds) {
  const size_t elements = form.elements.size();
  if (tokenIndex >= elements) return token & kCanFollow ? State::kMatches : State::kFails;
  if (!HaveCommonMeaning(form.elements[tokenIndex], token)) return State::kFails;
  if (!textEnds) return State::kNeedsMore;
  return tokenIndex + 1 == elements ? State::kMatches : State::kFails;
}

}  // namespace

DateAndNumberPatterns::DateAndNumberPatterns(common::Bytes keywords, common::Bytes forms, bool withExamples) {
  common::ByteReader keywordReader(keywords);
  for (uint16_t count = keywordReader.ReadU16(); count > 0; --count) {
    std::string text = ReadText(keywordReader, kMaxKeyword);
    keywords_.push_back({std::move(text), keywordReader.ReadU32()});
  }
  if (!keywordReader.AtEnd()) throw common::DamagedBytes();
  common::ByteReader reader(forms);
  for (uint16_t count = reader.ReadU16(); count > 0; --count) {
    Form form;
    form.picture = ReadText(reader, kMaxPicture);
    while (const Mask element = reader.ReadU32())
      if (form.elements.size() < kMaxElements) form.elements.push_back(element);
    if (form.elements.empty()) return;
    if (withExamples) form.example = static_cast<int32_t>(reader.ReadU32());
    forms_.push_back(std::move(form));
  }
  // If there is more data, the number of entries is wrong, and forms would be missing.
  if (!reader.AtEnd()) throw common::DamagedBytes();
}

const std::string& DateAndNumberPatterns::FirstKeyword(Mask mask) const {
  static const std::string* const kNone = new std::string;
  const auto found = std::find_if(keywords_.begin(), keywords_.end(), [mask](const Keyword& keyword) {
    return HaveCommonMeaning(keyword.mask, mask);
  });
  return found == keywords_.end() ? *kNone : found->text;
}

Mask DateAndNumberPatterns::FindKeywords(std::string_view text, size_t firstRunLength,
                                         const Collation& collation) const {
  Mask mask = 0;
  for (const Keyword& keyword : keywords_) {
    if (keyword.text.size() < firstRunLength) continue;
    const size_t length = std::min(keyword.text.size(), text.size());
    if (collation.EqualIgnoringCase(text.substr(0, length), std::string_view(keyword.text).substr(0, length)))
      mask |= keyword.mask;
  }
  return mask;
}

ValueMatch DateAndNumberPatterns::Find(std::string_view text, uint32_t flags,
                                       const ReadToken& readToken) const {
  const bool complete = flags & NL_COMPLETE;
  bool canBegin = flags & NL_FROM_START;
  std::deque<Token> tokens;  // tokens that have been read and may still be part of a value
  size_t skipped = 0, readTo = 0, tokenIndex = 0;
  std::vector<State> states(forms_.size(), State::kNeedsMore);

  while (tokenIndex < tokens.size() || readTo < text.size()) {
    if (tokenIndex == tokens.size()) {
      tokens.push_back(readToken(text.substr(readTo)));
      readTo += tokens.back().length;
    }
    const bool textEnds = complete && readTo == text.size() && tokenIndex + 1 == tokens.size();
    const Form* best = nullptr;
    bool open = false;
    for (size_t i = 0; i < forms_.size(); ++i) {
      if (states[i] == State::kNeedsMore)
        states[i] = MatchToken(forms_[i], tokenIndex, tokens[tokenIndex].mask, textEnds);
      open |= states[i] == State::kNeedsMore;
      if (states[i] == State::kMatches && (!best || forms_[i].elements.size() > best->elements.size()))
        best = &forms_[i];
    }
    ++tokenIndex;
    if (open) continue;

    if (canBegin && best) {
      ValueMatch found{best, {tokens.begin(), tokens.begin() + best->elements.size()}, skipped, 0};
      for (size_t i = 0; i < found.tokens.size(); ++i) {
        found.tokens[i].mask &= best->elements[i];
        found.length += found.tokens[i].length;
      }
      return found;
    }

    // No form matches. Search again after the next blank or bracket.
    for (canBegin = false; !tokens.empty() && !canBegin; tokens.pop_front()) {
      canBegin = tokens.front().mask & kCanPrecede;
      skipped += tokens.front().length;
    }
    tokenIndex = 0;
    std::fill(states.begin(), states.end(), State::kNeedsMore);
  }
  return {nullptr, {}, complete ? skipped : 0, 0};
}

bool IsBlank(uint8_t character) {
  return character == ' ' || (character >= 9 && character <= 13);
}
bool IsDigit(char character) {
  return character >= '0' && character <= '9';
}

Run GetFirstRun(std::string_view text, const WordBreaker& breaker) {
  auto kindOf = [&breaker](char character) {
    const uint8_t code = static_cast<uint8_t>(character);
    if (IsDigit(character)) return Run::kDigits;
    if (code == NL_ANY_RUN) return Run::kWildcards;
    if (IsBlank(code)) return Run::kBlanks;
    return breaker.IsLetter(code) ? Run::kLetters : Run::kOther;
  };
  const Run::Kind kind = kindOf(text[0]);
  size_t length = 1;
  while (kind != Run::kOther && length < text.size() && kindOf(text[length]) == kind) ++length;
  return {kind, length};
}

}  // namespace language
