#include "engine/text/word_splitting_at_punctuation.h"

#include <algorithm>

namespace engine {
namespace {

bool IsDigit(char c) {
  return c >= '0' && c <= '9';
}

// Reports whether the character at this position belongs to a number, so that it doesn't divide the word.
bool IsInNumber(std::string_view word, size_t position) {
  size_t start = position, end = position + 1;
  while (start > 0 && IsDigit(word[start - 1])) --start;
  while (end < word.size() && IsDigit(word[end])) ++end;
  const size_t digitsBefore = position - start, digitsAfter = end - position - 1;
  if (digitsBefore == 0 || digitsAfter == 0) return false;
  const char before = start > 0 ? word[start - 1] : ' ', after = end < word.size() ? word[end] : ' ';
  switch (word[position]) {
    case ',':
      return true;
    case '.':  // a date has two points, and a number with several points has three digits after each of them
      return digitsAfter == 3 || (before != '.' && after != '.');
    case '/':  // "1/2" and "1/2-inch", but not "PDP-11/70", "1998/99" or "12/5/1999"
      return digitsBefore <= 3 && digitsAfter <= 3 && start == 0 && (end == word.size() || after == '-');
    default:
      return false;
  }
}

std::vector<TextRange> Split(std::string_view word, WordRule rule) {
  std::vector<TextRange> parts;
  size_t start = 0;
  for (size_t i = 0; i <= word.size(); ++i) {
    const bool isEnd =
        i == word.size() || (rule == WordRule::kTypographic
                                 ? word[i] == kTypographicApostrophe
                                 : kJoiningCharacters[static_cast<uint8_t>(word[i])] && !IsInNumber(word, i));
    if (!isEnd) continue;
    if (i > start) parts.push_back({start, i - start});
    start = i + 1;
  }
  return parts;
}

}  // namespace

std::vector<TextRange> FindWordParts(std::string_view word, WordRule rule) {
  if (rule == WordRule::kOlder) return {};
  const std::vector<TextRange> single = Split(word, rule);
  const size_t maxCount = rule == WordRule::kTypographic ? 1 : 3;
  std::vector<TextRange> parts;
  for (size_t first = 0; first < single.size(); ++first) {
    for (size_t last = first; last < std::min(first + maxCount, single.size()); ++last) {
      const size_t start = single[first].start, end = single[last].start + single[last].length;
      if (end - start < word.size()) parts.push_back({start, end - start});
    }
  }
  return parts;
}

}  // namespace engine
