/*
 * Tests how words in "stem" and "thesaurus" are replaced, at two levels. The fixture writes a tiny
 * dictionary and runs QueryWordExpander on it directly, so that the exact result can be compared.
 * The last test calls the exported functions of a module instead. There the dictionary is state
 * that the module keeps between calls, so the order of the checks matters.
 */
#include "language/dictionary/query_word_expander.h"

#include <gtest/gtest.h>

#include <fstream>

#include "language/test_language_module.h"
#include "platform/test_folder.h"

namespace language {
namespace {

class QueryFilterTest : public platform::TestFolder {
 protected:
  QueryFilterTest() : dictionary_(folder_) {
    std::ofstream(folder_ + "/ZRMAIN.AFF") << "SET UTF-8\n";
    std::ofstream(folder_ + "/ZRMAIN.LEX") << "1\nrun\n";
    // The second field is the root, and it is empty if the word is a root itself. "ran" leads to
    // "run", whose forms add "runs".
    std::ofstream(folder_ + "/ZRSTEM.LEX") << "e-mail\t\te-mails\temail\nran\trun\nrun\t\tran\truns\n";
    // "--" contains no word, so ExpandWord leaves it out.
    std::ofstream(folder_ + "/ZRTHES.LEX") << "run\tjog\tgo [fast]\t--\n";
  }

  std::string Filter(const std::string& query) {
    // Each query needs a new object, because Run doesn't reset the result or the copied length.
    QueryWordExpander filter(language_, dictionary_);
    if (filter.Run(query)) return filter.GetResult();
    return std::to_string(filter.GetErrorMessageId()) + " at " + std::to_string(filter.GetErrorStart());
  }

  TestLanguageModule module_{"tavenu4"};
  // The function reads from module_, which must therefore be declared before language_.
  LanguageRules language_{[this](const char* name) {
    size_t size = 0;
    const auto find =
        reinterpret_cast<platform::FindResourceProc>(module_.Find<void()>(platform::kFindResource));
    const uint8_t* bytes = find(name, 0, &size);
    return common::Bytes(bytes, size);
  }};
  Dictionary dictionary_;
};

TEST_F(QueryFilterTest, ReplacesWordsOnlyInItsOwnOperators) {
  const std::string ran = "[or,stem:ran run runs ]", run = "[or,stem:run ran runs ]";
  const std::string longWord(128, 'a');  // longer than the words in a dictionary can be
  // In "x-run", the dictionary has no form for the whole, so both parts are expanded. The wildcard
  // in "e-mail*" also prevents the lookup as one word.
  const std::pair<std::string, std::string> cases[] = {
      {"[field, Title : cat  dog][comment,3:[[[]", "[field, Title : cat  dog][comment,3:[[[]"},
      {"[stem:ran]", ran},
      {"[stem:" + longWord + ']', "[or,stem:" + longWord + " ]"},
      {"[and: [stem: ran, run ] x]", "[and:  " + ran + run + " x]"},
      {"[STEM:ru* \\?]", "ru* "},
      {"[stem:e-mail*]", "[or,stem:e ]mail* "},
      {"[stem:an e-mail, x-run]",
       "[or,stem:an ][or,stem:[approxphrase:e-mail][approxphrase:e-mails]email ][or,stem:x ]" + run},
      {"[thesaurus:run]", "[or,thesaurus:run ran runs jog [approxphrase:go \\[fast\\]]]"},
      {"[rank,5:[domain:[stem:ran]][sum:[stem:ran]]]",
       "[rank,5:[domain:" + ran + "][sum:[merge,stem:ran run runs ]]]"},
      {"[thesaurus:[>:5]a[stem:ran]b]", "[>:5][or,thesaurus:a ]" + ran + "[or,thesaurus:b ]"},
      {"", ""},
      {"[foo:x]", "7047 at 0"},
      {"[stem:x", "7009 at 7"},
      {"x]", "7010 at 1"},
  };
  ASSERT_EQ(dictionary_.Start(""), NL_OK);
  for (const auto& [query, filtered] : cases) EXPECT_EQ(Filter(query), filtered) << query;
}

TEST_F(QueryFilterTest, RequiresDictionaryOnlyForItsOwnOperators) {
  EXPECT_EQ(Filter("[and:a b]"), "[and:a b]");
  // The error is reported at the text, behind the six characters of "[stem:".
  EXPECT_EQ(Filter("[stem:ran]"), "7049 at 6");
}

// Calls the exported functions of a module, which has its dictionary files next to it.
TEST(DictionaryModule, WorksWithAndWithoutDictionary) {
  const TestLanguageModule module("tavenu4");
  const auto list = [&](const char* word) {
    std::string all;
    NL(module, GetAssociations)
    (word, &all, [](void* all, const char* text, uint32_t) {
      static_cast<std::string*>(all)->append(text).append(" ");
      // Returning 0 ends the list. "mice mouse " has 11 characters, so one more word is accepted.
      return static_cast<std::string*>(all)->size() < 12 ? 1 : 0;
    });
    return all;
  };
  const auto filter = [&](const char* query) {
    char error[512] = "";
    char* filtered = nullptr;
    const int32_t result = NL(module, GetFilteredQuery)(query, &filtered, error, sizeof error);
    const std::string text = filtered ? filtered : error;
    EXPECT_EQ(result, filtered ? NL_OK : NL_FILTER_FAILED);
    // The text has been copied before this call. After a failure, the pointer passed here is null.
    NL(module, FreeFilteredQuery)(filtered);
    return text;
  };
  EXPECT_EQ(NL(module, CheckWord)("zzz"), 1);
  EXPECT_EQ(NL(module, AddWord)("zzz"), NL_DICTIONARY_NOT_READY);
  EXPECT_EQ(list("mice"), "mice ");
  EXPECT_EQ(filter("[stem:mice]"),
            "Unable to open the dictionary to stem a word in the query.  Make sure zrmain.lex is installed.");

  char error[512] = "";
  ASSERT_EQ(NL(module, InitDictionary)("", error, sizeof error), NL_OK) << error;
  // The failed call must leave the first dictionary loaded: "zzz" is still unknown below, while
  // without a dictionary it was accepted.
  EXPECT_EQ(NL(module, InitDictionary)("/none/there", error, sizeof error), NL_DICTIONARY_NOT_READY);
  EXPECT_STREQ(error, "The dictionary failed to initialize.");
  EXPECT_EQ(NL(module, CheckWord)("zzz"), 0);
  EXPECT_EQ(NL(module, CheckWord)("mice"), 1);
  EXPECT_EQ(list("mice"), "mice mouse moused ");  // this is all, because the callback ends the list
  EXPECT_TRUE(filter("[stem:mice]").starts_with("[or,stem:mice mouse "));
  NL(module, TerminateDictionary)();
  EXPECT_EQ(list("mice"), "mice ");

  const std::pair<const char*, uint32_t> options[] = {{"Thes", 10}, {"stem", 10}, {"and", 7}, {"", 7}};
  // The option starts at 0, so the 7 shows that the function also sets it when it returns 0.
  for (const auto& [name, expected] : options) {
    uint32_t value = 0, option = 0;
    EXPECT_EQ(NL(module, GetMapOptions)(name, 5, &value, &option), expected == 10);
    EXPECT_EQ(option, expected) << name;
    EXPECT_EQ(value, 5u);
  }
}

}  // namespace
}  // namespace language
