/*
 * Checks which names, index words and values a listing delivers, in which order and with which
 * flags, and how it ends when nothing fits or a request is invalid. Names are compared with a
 * simple model over random patterns and starts, words and values with fixed lists. An entry is
 * written as its text, a slash and the sum of its flags: 1 for the start entry, 2 for the first of
 * the list, 4 for the last. The tests share `id`, `version`, `error` and `result`, so a check of
 * `result` must come before the next listing.
 */
#include "engine/model/name_and_search_word_lists.h"

#include <functional>
#include <map>
#include <random>
#include <set>

#include "engine/model/api_call_locking_and_rollback.h"
#include "engine/model/test_definitions.h"
#include "engine/storage/database_items/item_lookup_and_storage.h"
#include "platform/test_seed.h"

namespace engine {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

class ItemListTest : public DefinitionTest {
 protected:
  void SetUp() override {
    DefinitionTest::SetUp();
    tav = CreateSaved("Law.tav");
  }
  // Files the values under the field that `id` holds at that moment, all in one change. The field
  // must therefore be added, or `id` be set, before the call.
  template <class Term, class... Values>
  void Index(const Values&... values) {
    const auto store = [&](CInfobase& infobase) {
      (storage::Store(infobase.GetWorkingTransaction(), Term::KeyForTerm(id, values).item), ...);
    };
    ASSERT_EQ(RunForChanging(tav, &version, error, store), 0) << error;
  }
  std::vector<std::string> Terms(const char* field, const char* pattern = nullptr,
                                 const char* start = nullptr, uint32_t before = 0, bool forward = true) {
    return List(SRV_FIELD_TERMS, pattern, start, before, forward, field);
  }
};

// Reports whether a text in lower case matches a pattern. "?" stands for any character, and "*" for any
// number of characters.
bool Matches(const char* pattern, const char* text) {
  // The star is tried before the test for the end, so that it can also stand for nothing: "ab*"
  // matches "ab". Otherwise it takes one character and stays in the pattern.
  if (*pattern == '*') return Matches(pattern + 1, text) || (*text && Matches(pattern, text + 1));
  if (!*pattern || !*text) return *pattern == *text;
  return (*pattern == '?' || *pattern == *text) && Matches(pattern + 1, text + 1);
}

TEST_F(ItemListTest, ListsMatchingNames) {
  const uint32_t seed = platform::GetTestSeed();
  SCOPED_TRACE(seed);
  std::mt19937 random(seed);
  const auto word = [&](std::string_view letters) {
    std::string text;
    for (size_t i = 1 + random() % 4; i > 0; --i) text += letters[random() % letters.size()];
    return text;
  };
  std::set<std::string> names;
  // Three letters and lengths of 1 to 4 allow 3 + 9 + 27 + 81 = 120 names, so 30 different ones
  // can be found.
  while (names.size() < 30) {
    const std::string name = word("abc");
    if (!names.insert(name).second) continue;
    ASSERT_EQ(Srv_AddItem(tav, SRV_BOOKMARK, name.c_str(), nullptr, &id, &version, error), 0) << error;
    ASSERT_EQ(
        Srv_AddStyle(tav, SRV_CHAR_STYLE, name.c_str(), &format.character, nullptr, &id, &version, error), 0)
        << error;
  }
  // Add items of other kinds to the same trees.
  for (uint32_t kind : {SRV_GROUP, SRV_DESTINATION})
    ASSERT_EQ(Srv_AddItem(tav, kind, "abc", nullptr, &id, &version, error), 0) << error;
  // A listing that did not tell the kinds apart would deliver "abc" once too often.
  ASSERT_EQ(Srv_AddStyle(tav, SRV_LINK_STYLE, "abc", &format.character, nullptr, &id, &version, error), 0);

  for (int round = 0; round < 600; ++round) {
    const std::string pattern = random() % 4 ? word("abc?*") : "";
    const bool forward = random() % 2;
    std::vector<std::string> matching;
    for (const std::string& name : names)
      if (pattern.empty() || Matches(pattern.c_str(), name.c_str())) matching.push_back(name);

    // Choose a start text that matches the pattern. There may or may not be an item with this name.
    std::string from = word("abc");
    if (!matching.empty() && random() % 2) from = matching[random() % matching.size()];
    // A start text outside the pattern fails as invalid data, which this model doesn't cover, so
    // it is dropped and the list runs from its end.
    const bool hasStart = random() % 2 && (pattern.empty() || Matches(pattern.c_str(), from.c_str()));
    // Without an entry of that name, the next higher one is the start in both directions: with
    // "ab" and "b", the text "ac" gives index 1. If nothing matches, size() - 1 wraps to a huge
    // number and the loop below adds nothing. It also adds nothing when the start lies behind the
    // last match.
    const size_t start = hasStart  ? std::ranges::lower_bound(matching, from) - matching.begin()
                         : forward ? 0
                                   : matching.size() - 1;
    const uint32_t before = hasStart ? random() % 4 : 0;
    std::vector<std::string> expected;
    for (size_t i = 0; start < matching.size() && i < matching.size(); ++i) {
      // Adding `before` on the left avoids a subtraction that could wrap below 0: start 1 and
      // before 3 keep index 0, since 0 + 3 is not less than 1. Going backward, the entries before
      // the start are those with higher indexes.
      if (forward ? i + before < start : i > start + before) continue;
      // First and last refer to the order of the list, not of delivery, so the flags stay valid
      // when the result is reversed. A single match at the start gets 1 + 2 + 4 = 7.
      const int flags = (i == start) + 2 * (i == 0) + 4 * (i + 1 == matching.size());
      expected.push_back(matching[i] + '/' + std::to_string(flags));
    }
    if (!forward) std::reverse(expected.begin(), expected.end());
    for (uint32_t kind : {SRV_BOOKMARK, SRV_CHAR_STYLE}) {
      EXPECT_EQ(List(kind, pattern.c_str(), hasStart ? from.c_str() : nullptr, before, forward), expected)
          << pattern << ' ' << (hasStart ? from : "") << ' ' << before << ' ' << forward;
      EXPECT_EQ(result, expected.empty() ? 2 : 0) << error;
    }
  }
}

TEST_F(ItemListTest, ListsWordsOfField) {
  ASSERT_EQ(AddField("Author", 1, 5), 0) << error;
  Index<storage::CBTextTerm>("kafka", "kant", "mann", "zweig");
  EXPECT_THAT(Terms("Author"), ElementsAre("kafka/3", "kant/0", "mann/0", "zweig/4"));
  EXPECT_THAT(Terms("Author", "ka*", nullptr, 0, false), ElementsAre("kant/5", "kafka/2"));
  // No word is "L", so the start is the next one, mann, with one entry before it. A comparison by
  // character codes would put the capital before kafka and start there.
  EXPECT_THAT(Terms("Author", nullptr, "L", 1), ElementsAre("kant/0", "mann/1", "zweig/4"));
  EXPECT_THAT(Terms("Author", "ka*", "m"), IsEmpty());
  ExpectFailure(result, 1, "Invalid data");
  EXPECT_THAT(Terms("Author", "x*"), IsEmpty());
  ExpectFailure(result, 2, "End of data.");
  EXPECT_THAT(Terms("Editor"), IsEmpty());
  ExpectFailure(result, 5, "The Field named 'Editor' could not be found.");
  // If the words of a field are not indexed separately, the words of the whole text are listed.
  ASSERT_EQ(AddField("Note", 1, 0x100), 0) << error;
  EXPECT_THAT(Terms("Note"), IsEmpty());
  // Points `id` at the field of the whole text, so that the next Index call files its word there
  // and not under Note.
  ASSERT_EQ(RunForReading(tav, nullptr, error, [&](CInfobase& infobase) { id = infobase.GetTextField(); }),
            0);
  Index<storage::CBTextTerm>("law");
  EXPECT_THAT(Terms("Note"), ElementsAre("law/7"));
  EXPECT_THAT(List(SRV_WORDS), ElementsAre("law/7"));
}

// A listing must not mix two states of the infobase. The colleague saves 600 more names while the
// 50th entry is being received, and the listing then ends with TAV_CHANGED before entry 51. A new
// listing delivers all 1200 names.
TEST_F(ItemListTest, FailsIfOthersSaveWhileListing) {
  tagSRVTAV* colleague = Open("Law.tav", 2);
  ASSERT_EQ(result, 0) << error;
  const auto addNames = [&](const char* kind) {
    for (int i = 100; i < 700; ++i)
      ASSERT_EQ(Srv_AddItem(colleague, SRV_BOOKMARK, (std::to_string(i) + kind).c_str(), nullptr, &id,
                            &version, error),
                0)
          << error;
    Commit(colleague);
  };
  addNames("a");
  int received = 0;
  // The count goes on through both listings, so it equals 50 only once and the second batch isn't
  // added again.
  std::function<void()> receive = [&] {
    if (++received == 50) addNames("b");
  };
  // Only a lambda without captures converts to a function pointer, so the state travels through
  // `user`.
  const SrvNameProc take = [](void* user, uint32_t, const char*) -> int32_t {
    (*static_cast<std::function<void()>*>(user))();
    return 1;
  };
  EXPECT_EQ(Srv_Iterate(tav, SRV_BOOKMARK, "", "", "", 0, 1, take, &receive, &version, error), TAV_CHANGED);
  EXPECT_EQ(received, 50);
  EXPECT_EQ(Srv_Iterate(tav, SRV_BOOKMARK, "", "", "", 0, 1, take, &receive, &version, error), 0) << error;
  EXPECT_EQ(received, 50 + 1200);
}

TEST_F(ItemListTest, ListsValuesInAscendingOrder) {
  ASSERT_EQ(AddField("Year", 2), 0) << error;
  Index<storage::CBLongTerm>(INT32_MAX, 9, 1984, -5);
  // Numbers ignore the pattern: -5 and 9 are listed despite "1*". The order is by value; as text,
  // 1984 would precede 9.
  EXPECT_THAT(Terms("Year", "1*"), ElementsAre("-5/3", "9/0", "1984/0", "2147483647/4"));
  // The value 10 doesn't exist, so 1984 is the start. Backward, the one entry before it is the
  // higher 2147483647.
  EXPECT_THAT(Terms("Year", nullptr, "10", 1, false), ElementsAre("2147483647/4", "1984/1", "9/0", "-5/2"));
  EXPECT_THAT(Terms("Year", nullptr, nullptr, 0, false).front(), "2147483647/5");
  ASSERT_EQ(AddField("Price", 3), 0) << error;
  Index<storage::CBDoubleTerm>(2.5, -1.25, 1e10);
  EXPECT_THAT(Terms("Price"), testing::SizeIs(3));
  EXPECT_THAT(Terms("Price").front(), testing::StartsWith("-1.25"));

  ASSERT_EQ(AddField("Date", 4), 0) << error;
  Index<storage::CBLongTerm>(PackDate(1999, 5, 3), PackDate(1999, 5, 30), PackDate(1999, 6, 1),
                             PackDate(2001, 5, 7));
  EXPECT_THAT(Terms("Date"), ElementsAre("05-03-1999/3", "05-30-1999/0", "06-01-1999/0", "05-07-2001/4"));
  EXPECT_THAT(Terms("Date", "5/*/1999"), testing::SizeIs(2));
  EXPECT_THAT(Terms("Date", "5/*/*"), testing::SizeIs(3));
  // The start falls on May 30, the first matching date from May 4 on. Three entries before it are
  // asked for, but only May 3 is there, so two are delivered.
  EXPECT_THAT(Terms("Date", "5/*/1999", "5/4/1999", 3), testing::SizeIs(2));
  Terms("Date", "5/*/1999", "6/1/1999");
  ExpectFailure(result, 1, "Invalid data");
}

// Queries and requests for the next part of a list contain the text of a value. This text must therefore lead
// to the same value, even if the format of the field omits a part of it.
TEST_F(ItemListTest, FindsEachValueByItsText) {
  // These values differ in parts that a format may leave out: 1921 and 2021 share their last two
  // digits, and January 27 and 28 differ only in the day.
  const std::vector<int32_t> dates = {PackDate(1921, 1, 27), PackDate(1999, 0, 0), PackDate(2021, 1, 27),
                                      PackDate(2021, 1, 28), PackDate(2021, 5, 0)};
  const std::vector<int32_t> times = {PackTime(0, 5, 0), PackTime(13, 5, 0), PackTime(13, 5, 1)};
  const std::vector<int32_t> numbers = {-1234567, 0, 1234567};
  // With two decimals, 1.5 and 1.504 would both read 1.50. The values near 0.1234567 differ only
  // in the eighth decimal.
  const std::vector<double> decimals = {-2.345, 0.12345671, 0.12345674, 0.12345678, 1.5, 1.504, 1234567.25};
  for (const char* language : {"", "Brixa-Sprachmodul Deutsch.  Version 1.00"}) {
    tagTAVCREATEOPTIONSA options = CreateOptions();
    strcpy(options.language, language);
    tav = CreateSaved(*language ? "Garten.tav" : "Garden.tav", &options);
    // `term` only carries the type that Index needs; its value isn't used.
    const auto check = [&](uint32_t type, auto term, const auto& values, uint32_t pictures) {
      using Term = decltype(term);
      for (uint32_t picture = 0; picture < pictures; ++picture) {
        const std::string field = std::to_string(type) + '/' + std::to_string(picture);
        SCOPED_TRACE(language + field);
        ASSERT_EQ(AddField(field.c_str(), type, 5, picture), 0) << error;
        for (const auto value : values) Index<Term>(value);
        const std::vector<std::string> all = Terms(field.c_str());
        ASSERT_EQ(all.size(), values.size());
        for (size_t i = 0; i < all.size(); ++i) {
          const std::string text = all[i].substr(0, all[i].rfind('/'));
          // Starting at entry i leaves it and those after it: of five dates, the third (i = 2)
          // must give 3. A text that leads to a neighbour changes the count.
          EXPECT_EQ(Terms(field.c_str(), nullptr, text.c_str()).size(), all.size() - i) << text;
        }
      }
    };
    check(kLongType, storage::CBLongTerm(), numbers, 4);
    check(kDoubleType, storage::CBDoubleTerm(), decimals, 14);
    check(kDateType, storage::CBLongTerm(), dates, 10);
    check(kTimeType, storage::CBLongTerm(), times, 8);
  }
}

}  // namespace
}  // namespace engine
