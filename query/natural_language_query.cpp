#include "query/natural_language_query.h"

#include <algorithm>

#include "platform/code_page.h"
#include "query/engine_query_error_and_comment_parser.h"
#include "query/query_special_characters.h"
#include "query/quoted_literals.h"
#include "query/strings.enu.h"

namespace query {
namespace {

bool IsLetterOrDigit(char c) {
  return platform::IsAlphanumeric(c);
}

bool IsQuote(char c) {
  return IsInClass(c, kQuoteClass);
}

bool IsDigit(char c) {
  return c >= '0' && c <= '9';
}

void SkipBlanks(std::string_view& text) {
  while (!text.empty() && IsBlank(text.front())) text.remove_prefix(1);
}

std::string_view TakeFirst(std::string_view& text, size_t count) {
  const std::string_view taken = text.substr(0, count);
  text.remove_prefix(taken.size());
  return taken;
}

std::string_view TakeWord(std::string_view& text) {
  size_t end = 0;
  for (; end < text.size(); ++end) {
    const char c = text[end];
    const bool isInWord = end > 0 && IsLetterOrDigit(text[end - 1]) && text.substr(end, 2) != "--";
    if (IsBlank(c) || IsQuote(c) || c == '+' || (c == '-' && !isInWord)) break;
  }
  return TakeFirst(text, end);
}

struct Term {
  std::string serverText;  // empty if there is nothing to search for
  bool mayBeSeveral = false;
  std::string preferred;  // records that match this text come first; can be empty
};

Term MakeWord(std::string_view typed) {
  std::string word = RemoveFinalQuestionMarks(typed);
  std::ranges::replace(word, '\x96', '-');  // so that engines treat "1914–1918" as a single word
  if (std::ranges::none_of(word, IsLetterOrDigit) && word.find('*') == word.npos) return {};

  Term term{word.back() == '$' ? "[thesaurus:" : "[stem:"};
  if (IsInClass(word.back(), kSuffixClass)) word.pop_back();
  AppendEscaped(term.serverText, word, "\\[]");
  term.serverText += ']';
  term.mayBeSeveral = CanBeSeveralWords(word);
  return term;
}

Term SideBySide(const std::string& words) {
  return {words.empty() ? words : "[orderedprox,0:" + words + ']'};
}

// How the parts of a joined word must be arranged in the text.
enum class Arrangement {
  kAny,         // the word has only one part, or engines treat it as a single word
  kPreferred,   // records in which the parts are next to each other come first, as for "he/she" and "book(s)"
  kSideBySide,  // the parts must be next to each other, as for "x-ray", "3:16", "AT&T" and "user@host.org"
};

Arrangement FindArrangement(std::string_view word) {
  Arrangement arrangement = Arrangement::kAny;
  for (size_t at = 1; at + 1 < word.size(); ++at) {
    const char before = word[at - 1], sign = word[at], after = word[at + 1];
    if ((!IsLetterOrDigit(before) && before != '\xA7') || !IsLetterOrDigit(after)) continue;
    const auto isOneOf = [sign](std::string_view signs) { return signs.find(sign) != signs.npos; };
    // Engines don't treat the letters Z and z with caron as parts of words.
    if (isOneOf("\x8E\x9E")) arrangement = Arrangement::kSideBySide;
    if (IsLetterOrDigit(sign)) continue;
    const bool areDigits = IsDigit(before) && IsDigit(after),
               areLetters = !IsDigit(before) && !IsDigit(after);
    const bool isPartOfWord = isOneOf(".,_\xA7\xAD") || (isOneOf("'\x92") && areLetters) ||
                              (isOneOf("-\x96") && !areLetters) || (sign == '/' && areDigits);
    if (isPartOfWord || IsInClass(sign, kWildcardClass)) continue;
    if (!isOneOf("-\x96&@") && !(sign == ':' && areDigits)) return Arrangement::kPreferred;
    arrangement = Arrangement::kSideBySide;
  }
  return arrangement;
}

Term MakePhrase(std::string_view phrase) {
  std::string words;
  for (SkipBlanks(phrase); !phrase.empty(); SkipBlanks(phrase)) {
    const auto length = static_cast<size_t>(std::ranges::find_if(phrase, IsBlank) - phrase.begin());
    words += MakeWord(TakeFirst(phrase, length)).serverText;
  }
  return SideBySide(words);
}

// Text such as "Schüler*innen" consists of two words, so a query with a wildcard doesn't find it. Adds a
// phrase without the asterisk as an alternative.
Term AddTextWithAsterisk(Term term, std::string_view typed) {
  std::string words(typed);
  for (size_t at = 1; at + 1 < words.size(); ++at)
    if (words[at] == '*' && IsLetterOrDigit(typed[at - 1]) && IsLetterOrDigit(typed[at + 1])) words[at] = ' ';
  if (words == typed) return term;
  return {"[merge:" + term.serverText + MakePhrase(words).serverText + ']', false, term.preferred};
}

Term TakeSingleWord(std::string_view& text) {
  std::string_view typed = TakeWord(text);
  if (typed.find_first_not_of('\xA7') == typed.npos) {  // as in "§ 12": prefer the section to other numbers
    std::string_view number = text;
    SkipBlanks(number);
    if (number.empty() || !IsDigit(number.front())) return {};
    return {.preferred = MakeWord("\xA7" + std::string(TakeWord(number))).serverText};
  }
  const size_t address = typed.find("://");
  const bool isAddress = address != typed.npos && std::ranges::any_of(typed.substr(address), IsLetterOrDigit);
  if (isAddress) typed.remove_prefix(address + 3);  // the text may contain it without "http" or with "https"
  const Arrangement arrangement = isAddress ? Arrangement::kSideBySide : FindArrangement(typed);
  std::string word(typed);
  if (isAddress) std::ranges::replace(word, '?', ' ');  // in "a.org/b?c=d", it isn't a wildcard
  Term term = MakeWord(word);
  if (arrangement == Arrangement::kSideBySide) term = SideBySide(term.serverText);
  if (arrangement == Arrangement::kPreferred)
    term.preferred = "[scalar,4:" + SideBySide(term.serverText).serverText + ']';
  return AddTextWithAsterisk(std::move(term), typed);
}

// `text` begins after the opening quote.
Term TakePhrase(std::string_view& text) {
  std::string phrase(
      TakeFirst(text, static_cast<size_t>(std::ranges::find_if(text, IsQuote) - text.begin())));
  TakeFirst(text, 1);
  // The sign alone isn't a word, but "§12" also finds "§ 12".
  for (size_t at; (at = phrase.find("\xA7 ")) != phrase.npos;) phrase.erase(at + 1, 1);
  return AddTextWithAsterisk(MakePhrase(phrase), phrase);
}

// Removes the sign before a word and returns "+", "-" or 0 for none. `isAfterBlank` must be true at the
// beginning of the text.
char TakeSign(std::string_view& text, bool isAfterBlank) {
  if (text.front() == '+') return TakeFirst(text, 1).front();
  const size_t hyphens = TakeFirst(text, std::min(text.find_first_not_of('-'), text.size())).size();
  return hyphens == 1 && isAfterBlank ? '-' : '\0';
}

bool ContainsWord(std::string_view words, std::string_view word) {
  for (SkipBlanks(words); !words.empty(); SkipBlanks(words))
    if (platform::EqualNoCase(TakeWord(words), word)) return true;
  return false;
}

// Returns a list of words that say nothing about the topic of a question, such as "how", "can" and "I".
// Documents rarely contain these words, so they would have too much influence on the ranking. Returns an
// empty string if `text` doesn't begin with a question word.
std::string FindIgnoredWords(std::string_view text, const LocalizedKeywords& vocabulary) {
  const std::string_view questionWords = vocabulary.Text(msg::kQuestionWords);
  SkipBlanks(text);
  if (!ContainsWord(questionWords, TakeWord(text))) return {};
  return std::string(questionWords) + ' ' + std::string(vocabulary.Text(msg::kWordsInQuestions));
}

struct Terms {
  std::string domain, sum;
};

Terms TranslateTerms(std::string_view text, std::string_view ignoredWords) {
  Terms terms;
  const char* const begin = text.data();
  for (SkipBlanks(text); !text.empty(); SkipBlanks(text)) {
    std::string_view afterWord = text;
    if (ContainsWord(ignoredWords, TakeWord(afterWord))) {
      text = afterWord;
      continue;
    }
    const char sign = TakeSign(text, text.data() == begin || IsBlank(text.data()[-1]));
    SkipBlanks(text);
    const bool isPhrase = !text.empty() && IsQuote(text.front());
    if (isPhrase) text.remove_prefix(1);
    const Term term = isPhrase ? TakePhrase(text) : TakeSingleWord(text);
    if (sign != '-') {
      if (sign == '+') terms.domain += term.serverText;
      terms.sum += term.serverText + term.preferred;
    } else if (!term.serverText.empty()) {
      terms.domain +=
          term.mayBeSeveral ? "[not:[and:" + term.serverText + "]]" : "[not:" + term.serverText + ']';
    }
  }
  return terms;
}

}  // namespace

std::string RemoveFinalQuestionMarks(std::string_view word) {
  const auto tail = std::find_if(word.rbegin(), word.rend(), IsLetterOrDigit).base();
  std::string text(word.begin(), tail);
  std::remove_copy(tail, word.end(), std::back_inserter(text), '?');
  return text;
}

void TranslateNaturalQuery(std::string& out, std::string_view text, uint32_t maxHits,
                           const LocalizedKeywords& vocabulary) {
  Terms terms = TranslateTerms(text, FindIgnoredWords(text, vocabulary));
  if (terms.sum.empty()) terms = TranslateTerms(text, {});
  out += "[rank," + std::to_string(maxHits) + ':';
  if (!terms.domain.empty()) out += "[domain:[and:" + terms.domain + "]]";
  out += "[sum:" + terms.sum + "]]";
  AppendComment(out, text);
}

}  // namespace query
