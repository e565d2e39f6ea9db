// Hits must keep their order while records are changed and saved, until the client requests them again.
#include <algorithm>
#include <random>

#include "engine/retrieval/test_pages.h"
#include "platform/test_seed.h"

namespace retrieval {
namespace {

using Serials = std::vector<uint32_t>;
constexpr char kTextPage[] = "[include:[universe][fulltext][highlight]]";

// Opens two pages for each query: pages[0] shows the text and is used for editing, and pages[1]
// lists the hits.
class KeptOrderTest : public PagesTest {
 protected:
  // What the test expects to be in the infobase. Each edit has to be made here too, because the
  // expected hits are calculated from these records.
  struct Record {
    STAVID id;
    std::string text;
    STAVID level{};
  };

  Serials GetRecords(tagSRVPAGE* page) {
    Serials records;
    for (uint32_t i = 0, count = Count(page).view; i < count; ++i) {
      STAVID id;
      EXPECT_EQ(Srv_GetRecordID(page, i, &id, &version, error), 0) << error;
      records.push_back(id.serial);
    }
    return records;
  }
  Serials Hits() { return GetRecords(pages[1]); }
  // A failed assertion only leaves this function, so callers must wrap it in
  // ASSERT_NO_FATAL_FAILURE to stop as well.
  void SaveAndRefresh() {
    ASSERT_EQ(Srv_Commit(tav, nullptr, nullptr, &version, error), 0) << error;
    ASSERT_EQ(Srv_RefreshInfobase(tav, &version, error), 0) << error;
  }

  // Returns a text of random length with a random number of cats.
  std::string RandomText() {
    std::string text = "x";
    // Adds 1 to 12 words, each of which is a cat in about one of three cases, so some records are
    // no hits at all.
    for (int words = 1 + static_cast<int>(random() % 12); words > 0; --words)
      text += random() % 3 ? " dog" : " cat";
    return text;
  }
  static bool IsHit(const Record& record) { return record.text.find("cat") != std::string::npos; }
  // Removes the serials whose presence in `others` differs from `areThere`, without changing the
  // order of the rest. With 1, 2, 3 and `others` 2, true leaves 2, and false leaves 1, 3.
  static void Keep(Serials& serials, const Serials& others, bool areThere) {
    std::erase_if(serials,
                  [&](uint32_t one) { return (std::ranges::find(others, one) != others.end()) != areThere; });
  }

  std::mt19937 random;
};

TEST_F(KeptOrderTest, HitsKeepTheirOrderWhileRecordsAreEdited) {
  const uint32_t seed = platform::GetTestSeed();
  // Shows the seed with each failure, so that the same edits can be repeated.
  SCOPED_TRACE(seed);
  random.seed(seed);
  const STAVID chapter = AddLevel(tav, "Chapter");
  AddField("Name", 1, 5);
  std::vector<Record> records;
  for (int i = 0; i < 24; ++i) {
    // Records 0, 6, 12 and 18 become chapters, each followed by five ordinary records.
    const STAVID level = i % 6 == 0 ? chapter : STAVID{};
    const std::string text = RandomText();
    records.push_back({Append(text, level), text, level});
  }
  Commit(tav);
  const struct {
    const char *query, *page;
    bool isByChapter = false;
  } kCases[] = {{"[rank,50:[sum:cat]]", "[sort:[relevance]][include:[hitrecords]]"},
                {"[rank,5:[sum:cat]]", "[sort:[relevance]][include:[hitrecords]]"},
                {"cat", "[sort:[fieldsort,Name]][include:[hitrecords]]"},
                {"[partition,Chapter][rank,2:[sum:cat]]", "[sort:[relevance]][include:[hitrecords]]", true}};
  for (const auto& [query, page, isByChapter] : kCases) {
    SCOPED_TRACE(query);
    tagSRVBINDER* binder = OpenBinder(query, {kTextPage, page});
    ASSERT_EQ(result, 0) << error;
    for (int round = 0; round < 25; ++round) {
      const Serials before = Hits();
      Serials changed;
      for (int edits = 1 + static_cast<int>(random() % 3); edits > 0; --edits) {
        const size_t at = random() % records.size();
        tagSRVRECORD* record;
        // One of four edits adds a record. A quarter of the others delete one, unless it is a
        // chapter or no more than 12 records are left. All remaining edits replace a text.
        if (random() % 4 == 0) {
          const std::string text = RandomText();
          ASSERT_EQ(
              Srv_CreateRecord(tav, pages[0], &records[at].id, nullptr, nullptr, &record, &version, error), 0)
              << error;
          // The infobase places the new record directly after records[at], so it must get the same
          // place here.
          records.insert(records.begin() + static_cast<ptrdiff_t>(at) + 1,
                         {WriteAndClose(record, text), text});
          changed.push_back(records[at + 1].id.serial);
        } else if (random() % 4 == 0 && IsNone(records[at].level) && records.size() > 12) {
          ASSERT_EQ(Srv_DestroyRecord(tav, pages[0], &records[at].id, &version, error), 0) << error;
          records.erase(records.begin() + static_cast<ptrdiff_t>(at));
        } else {
          ASSERT_EQ(Srv_OpenRecord(tav, pages[0], &records[at].id, &record, &version, error), 0) << error;
          WriteAndClose(record, records[at].text = RandomText(), records[at].level);
          changed.push_back(records[at].id.serial);
        }
      }
      ASSERT_NO_FATAL_FAILURE(SaveAndRefresh());

      Serials still, kept = before, now = Hits();
      for (const Record& record : records)
        if (IsHit(record)) still.push_back(record.id.serial);
      // Leaves the earlier hits that still contain a cat, in their old order. If the hits were 4,
      // 7, 9, and 7 loses its cats while 12 gets one, `kept` is 4, 9, and `now` should be 4, 9,
      // 12.
      Keep(kept, still, true);
      Serials first = now, others = now;
      Keep(first, kept, true);
      Keep(others, kept, false);
      // Both lists have to contain the same serials in the same order, so this finds hits that
      // have moved as well as hits that got lost.
      ASSERT_EQ(first, kept) << "round " << round;
      // For the query by chapter, only the order of the earlier hits among themselves is checked,
      // not where new ones appear.
      if (isByChapter) continue;
      // `now` can't be shorter than `kept` here, because `first` is a part of it and has just been
      // found equal to `kept`.
      ASSERT_TRUE(std::equal(kept.begin(), kept.end(), now.begin())) << "new ones come behind";
      // A hit that wasn't there before must come from a record that was added or rewritten in this
      // round.
      Keep(others, changed, false);
      ASSERT_EQ(others, Serials{}) << "nobody has changed these";
    }
    Srv_DestroyBinder(binder);
  }
}

// Deletes the first three records and creates them again with their old IDs. The list of hits,
// their number and the marks in the text must then be as before, although nothing is saved in
// between.
TEST_F(KeptOrderTest, RestoredHitsReturnToTheirPositions) {
  std::vector<STAVID> ids;
  for (const char* text : {"cat dog", "cat cat", "a cat and a dog", "cat", "dog"})
    ids.push_back(Append(text));
  Commit(tav);
  for (const char* query : {"[rank,9:[sum:cat]]", "cat", "[orderedprox,0:cat dog]"}) {
    for (const char* page : {"[sort:[relevance]][include:[hitrecords]]", "[include:[hitrecords][kwic,2]]"}) {
      SCOPED_TRACE(std::string(query) + page);
      tagSRVBINDER* binder = OpenBinder(query, {kTextPage, page});
      const Serials before = Hits();
      const std::vector<std::string> texts = Read(pages[0]);
      // The second time, the records that are deleted are ones that have been restored already.
      for (int times = 0; times < 2; ++times) {
        for (size_t i = 0; i < 3; ++i)
          ASSERT_EQ(Srv_DestroyRecord(tav, pages[0], &ids[i], &version, error), 0) << error;
        // The first record is created after none, and each of the others after the one before it,
        // which brings back the original order.
        STAVID after{};
        for (size_t i = 0; i < 3; ++i) {
          tagSRVRECORD* record;
          ASSERT_EQ(Srv_CreateRecord(tav, pages[0], &after, &ids[i], nullptr, &record, &version, error), 0)
              << error;
          // These must be the texts that the records had at first, or the comparison with `texts`
          // would fail.
          WriteAndClose(record, std::array{"cat dog", "cat cat", "a cat and a dog"}[i]);
          after = ids[i];
        }
        EXPECT_EQ(Hits(), before);
        EXPECT_EQ(Count(pages[0]).hits, before.size());
        EXPECT_EQ(Read(pages[0]), texts) << "the marks";
      }
      Srv_DestroyBinder(binder);
    }
  }
}

TEST_F(KeptOrderTest, SortsAgainWhenTheTextPageIsRequestedAgain) {
  const STAVID one = Append("cat cat cat"), two = Append("a cat");
  tagSRVBINDER* binder =
      OpenBinder("[rank,9:[sum:cat]]", {kTextPage, "[sort:[relevance]][include:[hitrecords]]"});
  ASSERT_EQ(Hits(), (Serials{one.serial, two.serial}));
  tagSRVRECORD* record;
  ASSERT_EQ(Srv_OpenRecord(tav, pages[0], &one, &record, &version, error), 0) << error;
  // Leaves a single cat in a long text, so a new ranking would put this record behind the other
  // one.
  WriteAndClose(record, "a cat, and then so very many other words that it says next to nothing about one");
  // Forget earlier events, so that the one expected below must come from saving and refreshing.
  events.clear();
  ASSERT_NO_FATAL_FAILURE(SaveAndRefresh());
  EXPECT_EQ(Hits(), (Serials{one.serial, two.serial}));
  EXPECT_THAT(events, testing::Contains(Event{pages[1], TAV_PAGE_REBUILT, 0, 1}));
  // The order of the pages matters. Requesting the list of hits again must not sort it, and only
  // requesting the text page does, after which the old order can't be tested any more.
  for (tagSRVPAGE* page : {pages[1], pages[0]}) {
    ASSERT_EQ(Srv_ChangePage(page, page == pages[0] ? kTextPage : "[sort:[relevance]][include:[hitrecords]]",
                             &version, error),
              0)
        << error;
    ASSERT_EQ(Srv_RefreshInfobase(tav, &version, error), 0) << error;
    EXPECT_EQ(Hits(),
              page == pages[0] ? (Serials{two.serial, one.serial}) : (Serials{one.serial, two.serial}));
  }
  Srv_DestroyBinder(binder);
}

// Neither of the first two records contains both words, so they can only be found if the text
// before the heading is searched as one partition.
TEST_F(KeptOrderTest, FindsTextBeforeTheFirstHeading) {
  const STAVID chapter = AddLevel(tav, "Chapter");
  Append("second");
  Append("preface");
  Append("\7One\7", chapter);
  Append("other");
  tagSRVBINDER* binder =
      OpenBinder("[partition,Chapter][and:second preface]", {kTextPage, "[include:[partition][hitrecords]]"});
  EXPECT_EQ(Hits().size(), 2u);
  EXPECT_EQ(Count(pages[1]).partitionHits, 1u);
  EXPECT_EQ(Count(pages[1]).partition, 0u) << "counting begins with the first heading";
  Srv_DestroyBinder(binder);
}

}  // namespace
}  // namespace retrieval
