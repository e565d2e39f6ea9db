/*
 * Divides joined words in three ways: into overlapping ranges for the index, into the words of a
 * spelling with blanks, and into a spelling with one hyphen more or less. IsInNumber decides which
 * punctuation belongs to a number. Split asks it directly, while FindSeparateWords and
 * ToggleHyphen work on the runs from FindRuns, which get the answer through GetKindAt.
 * FindSeparateWords returns views into the caller's characters, so these must outlive the result.
 */
#include "engine/text/word_splitting_at_punctuation.h"

#include <algorithm>

namespace engine {
namespace {

constexpr char kParagraphSign = '\xA7';

bool IsDigit(char c) {
  return c >= '0' && c <= '9';
}

// Reports whether the character at this position belongs to a number, so that it doesn't divide the word.
bool IsInNumber(std::string_view word, size_t position) {
  // The range grows over the digits on both sides of the position. At the first point of
  // "1.000.000", start becomes 0 and end becomes 5, which gives one digit before and three after.
  size_t start = position, end = position + 1;
  while (start > 0 && IsDigit(word[start - 1])) --start;
  while (end < word.size() && IsDigit(word[end])) ++end;
  const size_t digitsBefore = position - start, digitsAfter = end - position - 1;
  if (digitsBefore == 0 || digitsAfter == 0) return false;
  // A blank stands for a missing neighbor, so the tests below need no check of the bounds.
  const char before = start > 0 ? word[start - 1] : ' ', after = end < word.size() ? word[end] : ' ';
  switch (word[position]) {
    case ',':
      return true;
    case '.':  // a date has two points, and a number with several points has three digits after each of them
      // In "12.05.1999", the first point has two digits and another point after it, and the second
      // has four digits after it and a point before them, so both divide the word.
      return digitsAfter == 3 || (before != '.' && after != '.');
    case '/':  // "1/2" and "1/2-inch", but not "PDP-11/70", "1998/99" or "12/5/1999"
      // "PDP-11/70" fails because its digits don't start the word, "1998/99" because of its four
      // digits, and "12/5/1999" because another slash follows.
      return digitsBefore <= 3 && digitsAfter <= 3 && start == 0 && (end == word.size() || after == '-');
    default:
      return false;
  }
}

std::vector<TextRange> Split(std::string_view word, WordRule rule) {
  std::vector<TextRange> parts;
  size_t start = 0;
  for (size_t i = 0; i <= word.size(); ++i) {
    // The end of the word closes the last part like a divider. It must be tested first, because
    // word[i] would be out of bounds there.
    const bool isEnd =
        i == word.size() || (rule == WordRule::kTypographic
                                 ? word[i] == kTypographicApostrophe
                                 : kJoiningCharacters[static_cast<uint8_t>(word[i])] && !IsInNumber(word, i));
    if (!isEnd) continue;
    // Dividers at the edges or next to each other leave empty parts, which are skipped. So "-" has
    // no parts, and "10-" has just "10".
    if (i > start) parts.push_back({start, i - start});
    start = i + 1;
  }
  return parts;
}

enum class CharacterKind { kLetter, kDigit, kParagraphSign, kSeparator };

// Punctuation within a number counts as a digit, and both apostrophes count as letters, so "2.5"
// and "don't" are one run each. The paragraph sign and the apostrophes are joining characters too,
// so they must be handled before the last line.
CharacterKind GetKindAt(std::string_view word, size_t position) {
  const char c = word[position];
  if (IsDigit(c)) return CharacterKind::kDigit;
  if (c == kParagraphSign) return CharacterKind::kParagraphSign;
  if (c == '\'' || c == kTypographicApostrophe || !kJoiningCharacters[static_cast<uint8_t>(c)])
    return CharacterKind::kLetter;
  return IsInNumber(word, position) ? CharacterKind::kDigit : CharacterKind::kSeparator;
}

// Consecutive characters of the same kind.
struct Run {
  CharacterKind kind;
  std::string_view text;
};

std::vector<Run> FindRuns(std::string_view word) {
  std::vector<Run> runs;
  for (size_t start = 0, end = 0; start < word.size(); start = end) {
    const CharacterKind kind = GetKindAt(word, start);
    while (end < word.size() && GetKindAt(word, end) == kind) ++end;
    runs.push_back({kind, word.substr(start, end - start)});
  }
  return runs;
}

// Reports whether there may be a blank between letters and digits, as in "UTF 8" and "5 pm".
bool CanBeSeparate(const Run& first, const Run& second) {
  constexpr std::string_view kEndings[] = {"st", "nd", "rd", "th", "er"};  // as in "1st" and "80er"
  if (first.kind == CharacterKind::kParagraphSign || second.kind == CharacterKind::kParagraphSign)
    return true;
  // One run now consists of letters and the other of digits, because neighboring runs differ in
  // kind and the caller doesn't pass separators.
  const bool startsWithDigits = first.kind == CharacterKind::kDigit;
  const std::string_view letters = startsWithDigits ? second.text : first.text;
  if (letters.size() == 1 || letters.find('\'') != letters.npos) return false;
  // The endings count only after digits: "1st" stays whole, but "th5" can be divided.
  return !startsWithDigits || std::ranges::find(kEndings, letters) == std::end(kEndings);
}

// Where a joined word can be divided.
enum class Divider { kHyphen, kPunctuationNextToLetter, kPunctuation, kChangeOfKind };

// Reports whether this is the number of a section or version, or an IP address, such as "4.2.1". If its parts
// were separate words, it would also find lists such as "4, 2, 1". Dates such as "12.3.1999" have two or four
// digits after the second point.
bool IsSectionNumber(std::string_view word) {
  // Points at the end are ignored, so "4.2.1." is treated like "4.2.1". A word of nothing but
  // points becomes empty, because npos + 1 is 0.
  word = word.substr(0, word.find_last_not_of('.') + 1);
  const auto points = std::ranges::count(word, '.');
  if (points < 2 || word.find_first_not_of("0123456789.") != word.npos) return false;
  const size_t lastDigits = word.size() - word.rfind('.') - 1;
  return points > 2 || (lastDigits != 2 && lastDigits != 4);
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
      // Punctuation between the parts is included. A range as long as the word is left out,
      // because it is the word itself: "PDP-11/70" has three single parts and two pairs, but not
      // the three together.
      if (end - start < word.size()) parts.push_back({start, end - start});
    }
  }
  return parts;
}

std::vector<std::string_view> FindSeparateWords(std::string_view word) {
  if (IsSectionNumber(word)) return {};
  const std::vector<Run> runs = FindRuns(word);
  for (const Divider divider :
       {Divider::kHyphen, Divider::kPunctuationNextToLetter, Divider::kPunctuation, Divider::kChangeOfKind}) {
    std::vector<std::string_view> words;
    bool isInWord = false;
    for (size_t i = 0; i < runs.size(); ++i) {
      const auto& [kind, text] = runs[i];
      // In "Nr.143/1956", the slash is between digits and the point isn't. The second pass
      // therefore divides at the point alone, which gives "Nr" and "143/1956".
      const bool isBetweenDigits = i > 0 && i + 1 < runs.size() &&
                                   runs[i - 1].kind == CharacterKind::kDigit &&
                                   runs[i + 1].kind == CharacterKind::kDigit;
      const bool isDivider = kind == CharacterKind::kSeparator &&
                             (divider != Divider::kHyphen || text.find('-') != text.npos) &&
                             (divider != Divider::kPunctuationNextToLetter || !isBetweenDigits);
      // Runs follow each other without gaps, so the view of the current word can simply grow by
      // the length of the run.
      if (isInWord && !isDivider &&
          !(divider == Divider::kChangeOfKind && CanBeSeparate(runs[i - 1], runs[i])))
        words.back() = {words.back().data(), words.back().size() + text.size()};
      else if (!isDivider)
        words.push_back(text);
      isInWord = !isDivider;
    }
    // One word means that this divider has no effect, so the next weaker one is tried. "-5" gives
    // just "5" in each pass and thus ends with an empty result.
    if (words.size() > 1) return words;
  }
  return {};
}

std::string ToggleHyphen(std::string_view word) {
  if (word.find('\'') != word.npos) return {};
  const std::vector<Run> runs = FindRuns(word);
  const auto isLetterNextToDigit = [](const Run& a, const Run& b) {
    return (a.kind == CharacterKind::kLetter && b.kind == CharacterKind::kDigit) ||
           (a.kind == CharacterKind::kDigit && b.kind == CharacterKind::kLetter);
  };
  std::string with, without;
  size_t missingHyphens = 0, hyphens = 0;
  for (size_t i = 0; i < runs.size(); ++i) {
    // A hyphen between two numbers doesn't count, so "20-30cm" has one missing hyphen and becomes
    // "20-30-cm".
    const bool isHyphen =
        i > 0 && i + 1 < runs.size() && runs[i].text == "-" && isLetterNextToDigit(runs[i - 1], runs[i + 1]);
    const bool isMissing = i > 0 && isLetterNextToDigit(runs[i - 1], runs[i]);
    hyphens += isHyphen;
    missingHyphens += isMissing;
    with.append(isMissing ? "-" : "").append(runs[i].text);
    if (!isHyphen) without.append(runs[i].text);
  }
  // Both spellings were built in the same pass, and the counts choose between them. "H2O" has two
  // places for a hyphen, so the choice would be ambiguous.
  if (missingHyphens + hyphens != 1) return {};
  return missingHyphens ? with : without;
}

}  // namespace engine
