/*
 * Checks the binding against real language modules, mainly the English and the German one. The
 * tests cover how a module is chosen from a name, a file, the settings and the locale, how
 * wildcards and key ranges match, how typed values are parsed and rendered, and how phrases are
 * split. Most of them run tables of cases through one loop. They need the modules to be
 * registered, because an unregistered file silently leads to the English module.
 */
#include "engine/text/language_specific_parsing_and_sorting.h"

#include <gmock/gmock.h>

#include <fstream>

#include "common/exception.h"
#include "common/locale.h"
#include "common/registry_options.h"
#include "platform/clock.h"
#include "platform/test_folder.h"

namespace engine {
namespace {

constexpr char kModules[] = "Software\\Brixa\\4\\Server\\LanguageModules";
// Must be exactly the name that the module reports about itself, since names are compared in full.
// It is also the expected result wherever the search ends at the fallback.
constexpr char kEnglish[] = "Brixa US English Server Extension Module. Version 1.00";

class LanguageBindingTest : public platform::TestFolder {};

TEST_F(LanguageBindingTest, FindsTheModuleOfAnInfobase) {
  const auto german = LanguageInfo::GetModuleInfoByName("TAVDEU4.DLL");
  ASSERT_TRUE(german);
  EXPECT_EQ(german->locale, 0x0407u);
  EXPECT_EQ(german->codePage, 1252u);
  // The file is a module, but its name isn't the requested one.
  EXPECT_FALSE(LanguageInfo::GetModuleInfoByName("tavdeu4.dll", kEnglish));
  EXPECT_FALSE(LanguageInfo::GetModuleInfoByName("nosuch.dll"));
  EXPECT_FALSE(LanguageInfo::GetModuleInfoByID("Klingon"));

  // An empty `name` lets the search go on to the settings and the locale, while an unknown name
  // goes straight to the English module.
  const struct {
    std::string what, name, file, expected;
  } kCases[] = {
      {"by name", german->name, "", german->name},
      {"by file", "", "TAVDEU4.DLL", german->name},
      {"the name counts more than the file", german->name, "tavenu4.dll", german->name},
      {"unknown", "Klingon", "", kEnglish},
      {"no name", "", "", kEnglish},
      {"never from a folder", "", "./tavdeu4.so", kEnglish},
      {"never a file that is no registered module", "", "evil.dll", kEnglish},
  };
  for (const auto& test : kCases) {
    SCOPED_TRACE(test.what);
    EXPECT_EQ(LanguageInfo(test.name, test.file).GetName(), test.expected);
  }

  // Austria and France have no module, and the British one contains no messages.
  for (const auto& [locale, name] : {std::pair(0x0407, german->name),
                                     {0x0c07, german->name},
                                     {0x0809, "Brixa UK English Server Extension Module. Version 1.00"},
                                     {0x040c, kEnglish}}) {
    // Without a name, a file or a default setting, the message locale decides. 0x0c07 reaches the
    // German module through its fallback, and 0x040c ends at the English one.
    common::SetMessageLocale(locale);
    EXPECT_EQ(LanguageInfo("").GetName(), name);
  }
  // Restores US English, on which the following checks and tests depend.
  common::SetMessageLocale(0x409);

  // Both objects use the English module, but the dictionary is started only for the one that was
  // requested by name.
  EXPECT_TRUE(LanguageInfo(kEnglish).HasDictionary());
  EXPECT_FALSE(LanguageInfo("", "tavenu4.dll").HasDictionary());

  // The default setting takes precedence over the locale, which is still US English here.
  ASSERT_TRUE(common::WriteOption(common::kMachineRoot, kModules, "Default", "tavdeu4.dll"));
  EXPECT_EQ(LanguageInfo("").GetName(), german->name);
  EXPECT_THAT(LanguageInfo::EnumerateLanguageModules(),
              testing::AllOf(testing::Contains(german->name), testing::Not(testing::Contains("Default"))));

  // After a module has been unregistered, its file is ignored.
  ASSERT_TRUE(common::DeleteOption(common::kMachineRoot, kModules, german->name));
  // The default has to go as well. It names the same file, so the search would otherwise find the
  // German module again after rejecting the unregistered file.
  ASSERT_TRUE(common::DeleteOption(common::kMachineRoot, kModules, "Default"));
  EXPECT_EQ(LanguageInfo("", "tavdeu4.dll").GetName(), kEnglish);
}

TEST_F(LanguageBindingTest, MatchesWildcards) {
  const struct {
    const char *pattern, *text;
    bool matches;
  } kCases[] = {
      {"", "", true},           {"", "a", false},
      {"*", "", true},          {"a", "a", true},
      {"?", "", false},         {"a?c", "abc", true},
      {"a?c", "ac", false},     {"ab*", "ab", true},
      {"ab**", "ab", true},     {"r?n*", "running", true},
      {"r?n*", "rn", false},    {"*ing", "singing", true},
      {"*ing", "sings", false}, {"a*b*c", "aXbYbZc", true},
      {"a*b*c", "acb", false},  {"*a?", "aab", true},
  };
  // Each pattern runs twice, as typed and with tokens, and both must give the same result.
  // Translating it back must restore the original text.
  for (const auto& test : kCases) {
    EXPECT_EQ(LanguageInfo::StrMatchWithWildcards(test.pattern, test.text), test.matches)
        << test.pattern << ' ' << test.text;
    std::string tokens = test.pattern;
    LanguageInfo::TranslateWildcardsToTokens(tokens);
    EXPECT_EQ(LanguageInfo::HasWildcardTokens(tokens), LanguageInfo::HasWildcards(test.pattern));
    EXPECT_FALSE(LanguageInfo::HasWildcards(tokens));
    EXPECT_EQ(LanguageInfo::StrMatchWithTokens(tokens, test.text), test.matches);
    LanguageInfo::TranslateTokensToWildcards(tokens);
    EXPECT_EQ(tokens, test.pattern);
  }
}

TEST_F(LanguageBindingTest, MatchesWordsOfTheIndex) {
  const LanguageInfo language(kEnglish);
  const struct {
    const char* pattern;
    bool withCase;
    const char* word;
    bool matches;
    // Only the sign counts. "rum" sorts before all words that start with "run", and "rust" after
    // them. "rang" lies within the range for "r*n" and is rejected only by its text, so its
    // comparison is 0.
    int comparison;
  } kCases[] = {
      {"RUN*", false, "running", true, 0}, {"run*", false, "Run", true, 0},
      {"run*", false, "rum", false, -1},   {"run*", false, "rust", false, 1},
      {"r*n", false, "rang", false, 0},    {"Run*", true, "Running", true, 0},
      {"Run*", true, "running", false, 0}, {"*ng", false, "running", true, 0},
  };
  for (const auto& test : kCases) {
    const MatchPattern pattern = language.CreateMatchPattern(test.pattern, test.withCase, true);
    int comparison = 99;
    EXPECT_EQ(language.StrMatch(language.MakeSortKey(test.word, test.withCase), pattern, &comparison),
              test.matches)
        << test.pattern << ' ' << test.word;
    // Reduces the comparison to -1, 0 or 1, because memcmp may return any number with the right
    // sign.
    EXPECT_EQ(comparison < 0 ? -1 : comparison > 0, test.comparison) << test.pattern << ' ' << test.word;
  }
  int comparison;
  // The 60 letters exceed the 49 characters that are used for the key range, so the wildcard and
  // the "b" count only in the comparison of the texts. That comparison has to tell the two words
  // apart.
  const MatchPattern longOne = language.CreateMatchPattern(std::string(60, 'A') + "*b", false, true);
  EXPECT_TRUE(language.StrMatch(language.MakeSortKey(std::string(70, 'a') + 'b'), longOne, &comparison));
  EXPECT_FALSE(language.StrMatch(language.MakeSortKey(std::string(70, 'a')), longOne, &comparison));

  auto compare = [](std::string_view a, std::string_view b) {
    return LanguageInfo::Compare({reinterpret_cast<const uint8_t*>(a.data()), a.size()},
                                 {reinterpret_cast<const uint8_t*>(b.data()), b.size()});
  };
  EXPECT_LT(compare("ab", "abc"), 0);
  // Bytes are compared without a sign. As a signed character, 0xFF would be -1 and come first.
  EXPECT_GT(compare("\xFF", "a"), 0);
  EXPECT_EQ(compare("ab", "ab"), 0);
}

TEST_F(LanguageBindingTest, ParsesAndFormatsValues) {
  const LanguageInfo language(kEnglish);
  const struct {
    uint16_t type;
    const char* text;
    uint32_t start, length;
    // Null skips the rendering for the case where no number is found. Type 17 has no value either,
    // but it must render as an empty string.
    const char* shown;  // in the first display format
  } kCases[] = {
      {kTextType, " Dog cat", 1, 3, "Dog"},
      {kLongType, "x -12", 2, 3, "-12"},
      {kDoubleType, "1.25 ", 0, 4, "1.25"},
      {kDateType, "March 4, 1999", 0, 13, "3/4/99"},
      {kTimeType, "13:05", 0, 5, "1:05 pm"},
      {kLongType, "none", 4, 0, nullptr},
      {17, "anything", 8, 0, ""},
      {kTextType, "", 0, 0, ""},
  };
  for (const auto& test : kCases) {
    SCOPED_TRACE(test.text);
    FIELDVALUE value;
    // Starting with 99 shows that both results are written even if nothing is found.
    uint32_t start = 99, length = 99;
    language.ParseField(test.type, test.text, NL_COMPLETE | NL_FROM_START, &value, &start, &length);
    EXPECT_EQ(start, test.start);
    EXPECT_EQ(length, test.length);
    if (test.shown) {
      EXPECT_EQ(language.RenderField(test.type, value, 0), test.shown);
    }
  }

  FIELDVALUE value;
  uint32_t start = 0, length = 0;
  // The last word is found in spite of the period behind it. Its key was made with case, and is
  // read back here without it.
  language.ParseField(kTextType, "one two.", NL_COMPLETE | NL_BACKWARD, &value, &start, &length);
  EXPECT_EQ(language.MakeTextFromKey(value.text), "two");

  std::string sample;
  EXPECT_EQ(language.GetFieldPictureString(kDateType, 3, &sample), "m-d-yy");
  const platform::SYSDATE today = platform::GetDate();
  // Only the month is compared, so a change of date between the two calls matters only at the end
  // of a month.
  EXPECT_TRUE(sample.starts_with(std::to_string(today.month) + '-')) << sample;
  EXPECT_EQ(language.GetFieldPictureString(kLongType, 1, &sample), ",");
  EXPECT_EQ(sample, "-1,000");
  // The sample still contains "-1,000" from the previous call, so this also shows that an unknown
  // format clears it.
  EXPECT_EQ(language.GetFieldPictureString(kLongType, 1000, &sample), "");
  EXPECT_EQ(sample, "");
}

TEST_F(LanguageBindingTest, SplitsPhrases) {
  // The German module is requested by file only, so this works only while that file is registered.
  const LanguageInfo english(kEnglish), german("", "tavdeu4.dll");
  EXPECT_EQ(english.ParsePhrase("The  quick, (brown) fox.", 0, 128), "The quick brown fox");
  EXPECT_EQ(english.ParsePhrase("The quick fox", 0, 7), "The qu");
  EXPECT_EQ(english.ParsePhrase("The quick fox", 0, 5), "The");
  // A size of 0 leaves no room at all and must not wrap around to a huge capacity.
  EXPECT_EQ(english.ParsePhrase("The", 0, 0), "");
  // Other spellings of a word are left out.
  EXPECT_EQ(german.ParsePhrase("Lange Strasse hier", NL_QUERY, 128), "Lange Strasse hier");
  // \337 is the sharp s in code page 1252. An octal escape ends after three digits, whereas a
  // hexadecimal one would also take in the "e" that follows. The last word varies slowest, because
  // each new spelling is appended to all earlier phrases in turn.
  EXPECT_THAT(german.GetPhraseSpellings("Gro\337, lange Strasse"),
              testing::ElementsAre("Gro\337 lange Strasse", "Gross lange Strasse", "Gro\337 lange Stra\337e",
                                   "Gross lange Stra\337e"));
  EXPECT_THAT(english.GetPhraseSpellings(" ,"), testing::ElementsAre(""));
}

}  // namespace
}  // namespace engine
