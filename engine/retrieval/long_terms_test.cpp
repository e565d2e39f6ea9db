// Tests searches for long words, values and patterns by comparing the results with the texts.
#include <gtest/gtest.h>

#include <algorithm>
#include <random>

#include "engine/retrieval/query_tree.h"
#include "engine/retrieval/test_infobase.h"
#include "engine/storage/record_sets/test_sets.h"
#include "platform/test_folder.h"
#include "platform/test_seed.h"

namespace retrieval {
namespace {

constexpr STAVID kName{10}, kPrice{11};

// Each test starts with an empty infobase in memory. `Add` numbers the records from 1, so the text
// at index i of a list belongs to record i + 1, which the expected sets rely on.
class LongTermsTest : public platform::TestFolder {
 protected:
  LongTermsTest() {
    infobase_.AddItem(kName, "Name", engine::kFieldClass, engine::kTextType, engine::kIndexValue);
    infobase_.AddItem(kPrice, "Price", engine::kFieldClass, engine::kDoubleType, engine::kIndexValue);
  }
  void Add(const STAVID& field, const std::string& text) {
    // The words after the end tag make sure that the field is not the whole record.
    infobase_.AddRecord({++records_}, MemoryInfobase::MakeBeginTag(field) + text +
                                          MemoryInfobase::MakeEndTag(field) + " and more");
  }
  storage::Set Search(const std::string& query) {
    const auto tree = CreateQueryTree(infobase_, query);
    // This can't be an ASSERT, because those return without a value and this function returns a
    // set.
    EXPECT_EQ(tree->GetError(), "") << query;
    return tree->DoQuery(infobase_, nullptr).hits->GetOrderedSet();
  }

  MemoryInfobase infobase_{engine::kIndexWords, "tavdeu4.dll"};
  uint32_t records_ = 0;
};

TEST_F(LongTermsTest, FindsLongValues) {
  const uint32_t seed = platform::GetTestSeed();
  SCOPED_TRACE(seed);
  std::mt19937 random(seed);
  // Joins words that repeat one letter from a to c. About one in nine has 40 to 119 letters, the
  // others have 1 to 9. The last word may exceed `length`.
  const auto write = [&](size_t length) {
    std::string text;
    while (text.size() < length) {
      if (!text.empty()) text += ' ';
      text.append(random() % 9 ? 1 + random() % 9 : 40 + random() % 80,
                  static_cast<char>('a' + random() % 3));
    }
    return text;
  };
  std::vector<std::string> values;
  for (int i = 0; i < 150; ++i) {
    // Many values have the same beginning, and some differ only after the part that is indexed.
    const std::string& other = values.empty() ? write(200) : values[random() % values.size()];
    // Cuts the other value at the first space from a random position on: "aaa bb c" with position
    // 4 becomes "aaa bb". Without such a space, all of it is kept. `other` is a copy, since one
    // branch above creates a temporary, so it survives a reallocation by `push_back`.
    values.push_back(other.substr(0, other.find(' ', random() % 180)) + ' ' + write(1 + random() % 120));
    Add(kName, values.back());
  }
  // Models what the index keeps of a value: 128 characters, without a space at the end. If the
  // 128th is a space, 127 remain.
  const auto indexed = [](std::string text) {
    text.resize(std::min<size_t>(text.size(), 128));
    if (text.ends_with(' ')) text.pop_back();
    return text;
  };
  // Finds the expected records without the index, by testing every value.
  const auto findMatching = [&](auto&& matches) {
    storage::Set found;
    for (uint32_t i = 0; i < values.size(); ++i)
      if (matches(indexed(values[i]))) found.Add({i + 1});
    return found;
  };
  for (uint32_t i = 0; i < values.size(); ++i) {
    const std::string& value = values[i];
    // For a long value, this is one or two characters shorter than its indexed text, but the
    // search must still find the record.
    std::string listed = indexed(value).substr(0, 127);
    if (listed.ends_with(' ')) listed.pop_back();
    for (const std::string& query : {value, listed}) {
      const storage::Set found = Search("[field,Name:" + query + ']');
      ASSERT_TRUE(found.Contains({i + 1})) << query;
      // A query of this length may also find longer values that begin with it. The test allows
      // these hits but doesn't demand them, so it checks for a subset instead of equality.
      const bool mayBeCut = indexed(query).size() == 126 || indexed(query).size() == 127;
      ASSERT_TRUE(IsSubset(found, findMatching([&](const std::string& text) {
                             return text == indexed(query) || (mayBeCut && text.starts_with(indexed(query)));
                           })))
          << query;
    }

    std::string pattern = value;
    for (char& c : pattern)
      if (c != ' ' && random() % 20 == 0) c = '?';
    // Only wildcards in the indexed part count. If the sole question mark is at position 150, it
    // is cut off and this check is skipped.
    const std::string indexedPattern = indexed(pattern);
    if (indexedPattern.find('?') != indexedPattern.npos) {  // otherwise, it may be the beginning of a value
      ASSERT_EQ(Search("[field,Name:" + pattern + ']'), findMatching([&](const std::string& text) {
                  return engine::LanguageInfo::StrMatchWithWildcards(indexedPattern, text);
                }))
          << pattern;
    }
    pattern = indexedPattern;
    const size_t from = random() % pattern.size();
    // Replaces fewer characters than there are up to the end, so the last one always stays behind
    // the asterisk. For "abcdef", position 2 and length 3 give "ab*f". A length of 0 just inserts
    // the asterisk.
    pattern.replace(from, random() % (pattern.size() - from), "*");
    ASSERT_EQ(Search("[field,Name:" + pattern + ']'), findMatching([&](const std::string& text) {
                return engine::LanguageInfo::StrMatchWithWildcards(pattern, text);
              }))
        << pattern;
  }
}

TEST_F(LongTermsTest, FindsValuesInAllSpellings) {
  // \337 is the sharp s in Latin-1. An octal escape ends after three digits, so the "e" behind it
  // stays a letter.
  const std::vector<std::string> spellings = {"Gie\337en an der Stra\337e", "Giessen an der Stra\337e",
                                              "Giessen an der Strasse"};
  for (const std::string& spelling : spellings) Add(kName, spelling);
  // With a single s, this is a different word and must not be found.
  Add(kName, "Giesen an der Strasse");
  for (const std::string& spelling : spellings) {
    EXPECT_EQ(Search("[field,Name:" + spelling + ']'), (storage::Set{{1}, {2}, {3}})) << spelling;
    // Nine characters reach beyond the first word in each spelling: "an" is complete after the
    // sharp s, but cut to "a" after "ss".
    EXPECT_EQ(Search("[field,Name:" + spelling.substr(0, 9) + "*]"), (storage::Set{{1}, {2}, {3}}))
        << spelling;
  }
}

TEST_F(LongTermsTest, FindsLongWords) {
  // `other` has 121 letters, with its only b after 60 a's. The pattern with 55 a's therefore fits
  // only `other`, and `sum` with an asterisk only `sum`.
  const std::string sum(128, 'a'), other = std::string(60, 'a') + 'b' + std::string(60, 'a');
  Add(kPrice, sum);
  Add(kPrice, other);
  EXPECT_EQ(Search(sum), storage::Set{{1}});
  EXPECT_EQ(Search(other), storage::Set{{2}});
  EXPECT_EQ(Search(std::string(55, 'a') + "*b*"), storage::Set{{2}});
  EXPECT_EQ(Search(sum + '*'), storage::Set{{1}});

  // This record contains the word `sum` too, so it may be added only after the searches that
  // expect just record 1.
  Add(kName, sum + " and more");
  EXPECT_EQ(Search("[field,Name:" + sum + " and more]"), storage::Set{{3}});
}

TEST_F(LongTermsTest, FindsDecimalNumbersByTheirText) {
  const uint32_t seed = platform::GetTestSeed();
  SCOPED_TRACE(seed);
  std::mt19937 random(seed);
  std::vector<std::string> texts;
  for (int i = 0; i < 300; ++i) {
    std::string text = random() % 2 ? "-" : "";
    // With 5 digits and `point` 2, the text is "12,345", perhaps with a minus sign. If `point` is
    // 0, there is no comma.
    const size_t digits = 1 + random() % 22, point = random() % digits;
    for (size_t digit = 0; digit < digits; ++digit) {
      if (digit > 0 && digit == point) text += ',';
      text += static_cast<char>('1' + random() % 9);
    }
    Add(kPrice, text);
    texts.push_back(text);
  }
  // Other hits are allowed, because short numbers can occur twice, and a double can't tell all
  // numbers with up to 22 digits apart.
  for (uint32_t i = 0; i < texts.size(); ++i)
    EXPECT_TRUE(Search("[field,Price:" + texts[i] + ']').Contains({i + 1})) << texts[i];
}

}  // namespace
}  // namespace retrieval
