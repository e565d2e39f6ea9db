/*
 * Tests how language modules divide a text into words, and checks their list of common words and
 * their functions for upper and lower case. The helper Words turns the callbacks of ParseText into
 * one string, which tests compare with an expected string or with the words found in another way.
 * Random texts check that parsing in parts, word by word or backward finds the same words as a
 * single pass.
 */
#include <random>
#include <vector>

#include "language/test_language_module.h"
#include "platform/test_seed.h"

namespace language {
namespace {

// Returns all words of a text. "*" marks a stop word, and "=" an alternative spelling of the word before it.
std::string Words(const TestLanguageModule& module, std::string_view text, uint32_t flags,
                  uint32_t* resume = nullptr) {
  struct Collected {
    std::string words;
    // No word has been seen yet. The first word, number 0, thus isn't taken for an alternative
    // spelling, and adding 1 wraps around to 0, the expected count for a text without words.
    uint32_t lastNumber = UINT32_MAX;
  } collected;
  // Has no captures, so that it can be passed as a plain function. The results go through
  // `context` instead.
  auto collect = [](void* context, const char* word, uint32_t length, uint32_t, uint32_t, uint32_t number,
                    uint32_t span, uint32_t wordFlags) -> int32_t {
    auto* collected = static_cast<Collected*>(context);
    EXPECT_EQ(span, 1u);
    if (!collected->words.empty()) collected->words += ' ';
    if (collected->lastNumber == number) collected->words += '=';
    collected->words.append(word, length);
    if (wordFlags & NL_STOPWORD) collected->words += '*';
    collected->lastNumber = number;
    return 0;
  };
  uint32_t count = 0;
  EXPECT_EQ(NL(module, ParseText)(collect, &collected, text.data(), text.size(), flags, resume, &count), 0);
  EXPECT_EQ(count, collected.lastNumber + 1);
  return collected.words;
}

// Without NL_COMPLETE, a word at the end is held back because it could continue: "end." returns
// nothing and resumes at 0, but "end. " returns the word and resumes at 4. In queries, each "ss"
// from the left can also be \xDF. "sssss" has two such pairs and so three alternatives.
TEST(Words, FollowRulesOfLanguage) {
  const TestLanguageModule english("TAVENU4.DLL"), german("tavdeu4");
  const struct {
    const TestLanguageModule& module;
    const char* text;
    uint32_t flags;
    const char* words;
    uint32_t resume;
  } cases[] = {
      {english, "The end. 3.14 isn't 1/2-5", NL_COMPLETE, "The end 3.14 isn't 1/2-5", 25},
      {english, "end.", 0, "", 0},
      {english, "end.", NL_COMPLETE, "end", 4},
      {english, "end. ", 0, "end", 4},
      {english, "x", 0, "", 0},
      {english, "", NL_COMPLETE, "", 0},
      {english,
       "1,000 a,b -5 5- 'a' a' _x_ .5 3. \xA7"
       "5 caf\xE9",
       NL_COMPLETE, "1,000 a b -5 5- a a _x_ .5 3 5 caf\xE9", 40},
      {german,
       "a,b \xA7"
       "5",
       NL_COMPLETE,
       "a,b \xA7"
       "5",
       6},
      {english, "run\x03 \x02s", NL_COMPLETE, "run s", 7},
      {english, "run\x03 \x02s", NL_COMPLETE | NL_QUERY, "run\x03 \x02s", 7},
      {english, "The part of THE", NL_COMPLETE | NL_STOPWORDS, "The* part of* THE*", 15},
      {german,
       "Der Stra\xDF"
       "e",
       NL_COMPLETE | NL_STOPWORDS,
       "Der* Stra\xDF"
       "e",
       10},
      {german,
       "Strasse Stra\xDF"
       "e",
       NL_COMPLETE | NL_QUERY,
       "Strasse =Stra\xDF"
       "e Stra\xDF"
       "e =Strasse",
       14},
      {german, "FUSS", NL_COMPLETE | NL_QUERY, "FUSS =FU\xDF", 4},
      {german, "sssss", NL_COMPLETE | NL_QUERY, "sssss =\xDFsss =ss\xDFs =\xDF\xDFs", 5},
  };
  for (const auto& c : cases) {
    uint32_t resume = 0;
    EXPECT_EQ(Words(c.module, c.text, c.flags, &resume), c.words) << c.text;
    EXPECT_EQ(resume, c.resume) << c.text;
  }
}

TEST(Words, HaveLimitedNumberOfSpellings) {
  const TestLanguageModule german("tavdeu4");
  const std::string words = Words(german, std::string(60, 's'), NL_COMPLETE | NL_QUERY);
  // 60 letters are 30 pairs, which would have more than a billion combinations. The word itself
  // and 255 alternatives make 256 spellings.
  EXPECT_EQ(std::count(words.begin(), words.end(), '='), 255);
}

// The third call is for the alternative spelling of "Fuss", after "ein" and "Fuss" itself. The
// callback's 77 is returned as it is. Only "ein" is counted, and parsing would resume at 4, the
// start of "Fuss", so that this word comes again with all its spellings.
TEST(Words, CallbackCanStopParsing) {
  const TestLanguageModule german("tavdeu4");
  auto stopAtThird = [](void* context, const char*, uint32_t, uint32_t, uint32_t, uint32_t, uint32_t,
                        uint32_t) -> int32_t { return ++*static_cast<int*>(context) == 3 ? 77 : 0; };
  int calls = 0;
  uint32_t resume = 0, count = 0;
  EXPECT_EQ(
      NL(german, ParseText)(stopAtThird, &calls, "ein Fuss da", 11, NL_COMPLETE | NL_QUERY, &resume, &count),
      77);
  EXPECT_EQ(calls, 3);
  EXPECT_EQ(resume, 4u);
  EXPECT_EQ(count, 1u);
}

// The same words must be found if the text is parsed in parts, or if single words are searched in either
// direction.
TEST(Words, AreTheSameInPartsAndInBothDirections) {
  const TestLanguageModule english("tavenu4");
  const uint32_t seed = platform::GetTestSeed();
  SCOPED_TRACE(seed);
  std::mt19937 random(seed);
  constexpr std::string_view kCharacters = "ab15'_-,./ \xE9\x03";
  for (int round = 0; round < 2000; ++round) {
    std::string text;
    for (size_t length = random() % 24; text.size() < length;)
      text += kCharacters[random() % kCharacters.size()];
    const uint32_t flags = random() % 2 ? NL_QUERY : 0;
    const std::string whole = Words(english, text, flags | NL_COMPLETE);

    std::string pieces;
    auto add = [&pieces](const std::string& words) {
      if (!words.empty()) pieces += (pieces.empty() ? "" : " ") + words;
    };
    // Everything before this position is done. A word that touches the end of a part isn't
    // returned, and `resume` stays in front of it, so the next part begins with this word and
    // contains more of it.
    uint32_t at = 0;
    for (size_t end = 0; end < text.size(); end += 1 + random() % 4) {
      uint32_t resume = 0;
      if (end > at) add(Words(english, std::string_view(text).substr(at, end - at), flags, &resume));
      at += resume;
    }
    // The rest is parsed with NL_COMPLETE, because otherwise a word at the end of the text would
    // never be returned.
    add(Words(english, std::string_view(text).substr(at), flags | NL_COMPLETE));
    EXPECT_EQ(pieces, whole) << text;

    std::string forward, backward;
    uint32_t start = 0, length = 0;
    for (size_t from = 0;; from += start + length) {
      NL(english, ParseWord)(text.data() + from, text.size() - from, flags | NL_COMPLETE, &start, &length);
      if (length == 0) break;
      forward += (forward.empty() ? "" : " ") + text.substr(from + start, length);
    }
    // Backward, the pointer is at the last character, and `start` counts the characters between
    // the word and `end`. In "ab, ", `end` is 4, and `start` and `length` are 2, so the word
    // begins at 4 - 2 - 2 = 0. Words come last to first, so each is put in front.
    for (size_t end = text.size();; end -= start + length) {
      NL(english, ParseWord)(text.data() + end - 1, end, flags | NL_COMPLETE | NL_BACKWARD, &start, &length);
      if (length == 0) break;
      backward = text.substr(end - start - length, length) + (backward.empty() ? "" : " ") + backward;
    }
    EXPECT_EQ(forward, whole) << text;
    EXPECT_EQ(backward, whole) << text;
  }
}

// Infobases contain text that was compressed with this list, but not the list itself. If this test fails,
// restore the list. Otherwise, all infobases that have been published so far become unreadable.
TEST(Words, ListOfCommonWordsNeverChanges) {
  const struct {
    const char* module;
    size_t words;
    const char* first;
    uint64_t hash;
  } cases[] = {{"tavenu4", 689, "the", 6721361326955992922u}, {"tavdeu4", 605, "db", 9915278643125437233u}};
  for (const auto& c : cases) {
    const TestLanguageModule module(c.module);
    const char* table = nullptr;
    ASSERT_EQ(NL(module, GetDefaultGoWordsTable)(&table, nullptr, 0), NL_OK);
    EXPECT_STREQ(table, c.first);
    size_t words = 0;
    uint64_t hash = 14695981039346656037u;
    // The words are separated by NULs, and an empty one ends the list. The hash includes the NUL
    // of each word, so it also changes if a letter moves from one word to the next. It depends on
    // the order of the words too.
    for (const char* word = table; *word; word += strlen(word) + 1, ++words)
      for (size_t i = 0; i <= strlen(word); ++i)
        hash = (hash ^ static_cast<uint8_t>(word[i])) * 1099511628211u;
    EXPECT_EQ(words, c.words);
    EXPECT_EQ(hash, c.hash) << c.module;
    NL(module, ReleaseDefaultGoWordsTable)();
  }
}

// Upper and lower case aren't a fixed distance apart: 0xFF becomes 0x9F, and 0x8A becomes 0x9A.
// 0xDF is lowercase but has no uppercase form, so it stays the same. The digit 1 counts as
// lowercase although it isn't a letter.
TEST(Words, CharactersHaveCase) {
  const TestLanguageModule english("tavenu4");
  const struct {
    uint8_t character, lower, upper;
    bool isAlpha, isLower, isUpper;
  } cases[] = {
      {'a', 'a', 'A', true, true, false},    {'Z', 'z', 'Z', true, false, true},
      {'1', '1', '1', false, true, false},   {0xC6, 0xE6, 0xC6, true, false, true},
      {0xDF, 0xDF, 0xDF, true, true, false}, {0xFF, 0xFF, 0x9F, true, true, false},
      {0x8A, 0x9A, 0x8A, true, false, true}, {0xB9, 0xB9, 0xB9, false, false, false},
      {'-', '-', '-', false, false, false},  {0x8E, 0x8E, 0x8E, false, false, false},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(static_cast<int>(c.character));
    EXPECT_EQ(NL(english, ToLower)(c.character), c.lower);
    EXPECT_EQ(NL(english, ToUpper)(c.character), c.upper);
    EXPECT_EQ(NL(english, IsAlpha)(c.character) != 0, c.isAlpha);
    EXPECT_EQ(NL(english, IsLower)(c.character) != 0, c.isLower);
    EXPECT_EQ(NL(english, IsUpper)(c.character) != 0, c.isUpper);
  }
  // An array, because both functions change the text in place. The second one continues with the
  // result of the first.
  char text[] = "\xC9t\xE9 1a";
  NL(english, StrToUpper)(text);
  EXPECT_STREQ(text, "\xC9T\xC9 1A");
  NL(english, StrToLower)(text);
  EXPECT_STREQ(text, "\xE9t\xE9 1a");
}

}  // namespace
}  // namespace language
