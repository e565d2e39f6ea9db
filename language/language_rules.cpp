/*
 * Builds the tables of one language and answers questions that need several of them at once. The
 * constructor fetches each table by name; after that the methods only read, and they compare words
 * through the same collation. Running text and queries have separate word breakers, the second
 * derived from the first, and the flags of a call choose between them. CanPrecedeValue builds on
 * IsCurrency and IsPlace to judge the words in front of a value.
 */
#include "language/language_rules.h"

#include <algorithm>
#include <new>

#include "language/language_table_reading.h"

namespace language {

namespace {

// Longer words are cut to this length by ReadText, not rejected.
constexpr size_t kMaxWordBeforeValue = 49;

// Reads a list of words. An empty word ends the list.
std::vector<std::string> ReadWords(common::Bytes table) {
  std::vector<std::string> words;
  common::ByteReader reader(table);
  // The bytes "a", NUL, "b", NUL, NUL give two words. The moved-from string is assigned anew
  // before it is looked at again.
  for (std::string word; !(word = ReadText(reader, kMaxWordBeforeValue)).empty();)
    words.push_back(std::move(word));
  return words;
}

bool Contains(const std::vector<std::string>& words, std::string_view word, const Collation& collation) {
  return std::ranges::any_of(
      words, [&](const std::string& each) { return collation.EqualIgnoringCase(each, word); });
}

}  // namespace

// Members are initialized in the order of their declaration in the struct, not of this list.
// There, collation must stay before commonWords, and textBreaker before queryBreaker, because the
// later ones are built from the earlier ones.
LanguageRules::LanguageRules(const FindTable& findTable)
    : collation(findTable("SORT_TABLE")),
      textBreaker(findTable("INDEX_TABLE")),
      queryBreaker(textBreaker.WithWildcards()),
      equivalents(findTable("EQUIVALENTS_TABLE")),
      commonWords(findTable("DEFAULT_GOWORDS"), collation),
      currencies(ReadWords(findTable("CURRENCIES"))),
      wordsBeforeValues(ReadWords(findTable("WORDS_BEFORE_VALUES"))),
      dates(findTable("MONTH_NAMES"),
            DateAndNumberPatterns(findTable("DATE_KEYWORDS"), findTable("DATE_PARSE_INFO"), false)),
      times(DateAndNumberPatterns(findTable("TIME_KEYWORDS"), findTable("TIME_PARSE_INFO"), false)),
      wholeNumbers(NumberFormats::kWhole,
                   DateAndNumberPatterns(findTable("NUMBER_KEYWORDS"), findTable("LONG_PARSE_INFO"), true)),
      decimalNumbers(NumberFormats::kDecimal, DateAndNumberPatterns(findTable("NUMBER_KEYWORDS"),
                                                                    findTable("DOUBLE_PARSE_INFO"), true)) {}

int32_t LanguageRules::ParseText(NL_WordProc* proc, void* context, std::string_view text, uint32_t flags,
                                 uint32_t* resumeOffset, uint32_t* wordCount) const {
  // An equivalent spelling is sent with the position and number of the word it stands for, but is
  // looked up among the stop words by itself. The stop word flag is added for this call only.
  auto send = [&](std::string_view word, const WordBreaker::Word& source, uint32_t number) {
    const bool isStopWord = flags & NL_STOPWORDS && commonWords.IsStopWord(word, collation);
    return proc(context, word.data(), static_cast<uint32_t>(word.size()), static_cast<uint32_t>(source.start),
                static_cast<uint32_t>(source.length), number, 1, isStopWord ? flags | NL_STOPWORD : flags);
  };

  uint32_t number = 0;
  int32_t result = 0;
  WordBreaker::Word word;
  for (WordIterator walk(GetWordBreaker(flags), text, flags & NL_COMPLETE); walk.Next(&word);) {
    result = send(text.substr(word.start, word.length), word, number);
    if (result == 0 && flags & NL_QUERY) {
      // If this throws, result is still the 0 from the word itself, so the walk goes on with the
      // next word.
      try {
        result = equivalents.ForEachSpelling(
            text.substr(word.start, word.length),
            [&](std::string_view spelling) { return send(spelling, word, number); });
      } catch (const std::bad_alloc&) {  // ignored, because only alternative spellings are missing; the word
                                         // itself has already been sent
      }
    }
    // A word at which the procedure stops is not counted, and its start becomes the resume offset.
    // Stopping at the third word gives a count of 2.
    if (result != 0) break;
    ++number;
  }
  *resumeOffset = static_cast<uint32_t>(word.start);
  *wordCount = number;
  return result;
}

// Gives the same count as a ParseText with NL_QUERY and NL_COMPLETE that runs to its end, since
// equivalents don't raise the number there either.
size_t LanguageRules::CountWords(std::string_view queryText) const {
  size_t count = 0;
  WordBreaker::Word word;
  for (WordIterator walk(queryBreaker, queryText, true); walk.Next(&word);) ++count;
  return count;
}

bool LanguageRules::CanPrecedeValue(std::string_view text, bool canBePlace) const {
  constexpr char kSeparators[] = " \t\r\n,";
  // A text of separators only becomes empty, which skips the loop and gives true.
  text.remove_prefix(std::min(text.find_first_not_of(kSeparators), text.size()));
  // Remove the last word until a word changes the meaning.
  for (size_t end; (end = text.find_last_not_of(kSeparators) + 1) > 0;) {
    // Must be found before the next line cuts the separators off.
    const bool endsWithComma = text.find(',', end) != text.npos;
    text = text.substr(0, end);
    const size_t start = text.find_last_of(kSeparators) + 1;
    std::string_view word = text.substr(start);
    if (word.ends_with('.')) word.remove_suffix(1);
    // With "about" in the list, "Boston, about" first loses "about". Then "Boston" is unknown, but
    // a comma follows it, so the answer depends on canBePlace and IsPlace. All the text that is
    // left is tested, so a place may have several words.
    if (!IsCurrency(word) && !Contains(wordsBeforeValues, word, collation))
      return canBePlace && endsWithComma && IsPlace(text);
    // Keeps the separators before the removed word, so that the next round can see a comma among
    // them.
    text = text.substr(0, start);
  }
  return true;
}

bool LanguageRules::IsCurrency(std::string_view text) const {
  return Contains(currencies, text, collation);
}

bool LanguageRules::IsPlace(std::string_view text) const {
  // The text must not be empty. The cast keeps characters above 0x7F from becoming negative.
  if (!collation.IsUpper(static_cast<uint8_t>(text[0])) || std::ranges::any_of(text, IsDigit)) return false;
  WordBreaker::Word word;
  // A month disqualifies the text wherever it stands, so that part of a date is not taken for a
  // place.
  for (WordIterator walk(textBreaker, text, true); walk.Next(&word);)
    if (dates.IsMonth(text.substr(word.start, word.length), collation)) return false;
  return true;
}

}  // namespace language
