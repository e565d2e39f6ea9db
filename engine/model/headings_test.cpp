// Compares the hierarchy of headings with one that the test computes from a list of all headings.
#include "engine/model/headings.h"

#include <map>
#include <random>

#include "engine/model/table_of_contents.h"
#include "engine/model/test_records.h"
#include "engine/storage/record_sets/test_sets.h"
#include "platform/test_seed.h"

namespace engine {
namespace {

using storage::CBHeading;
using storage::CTumbler;

// Applies random insertions, rewrites, deletions and saves to an infobase and keeps a plain list
// of records beside it. After each step, `Check` derives each heading's parent, branch end and
// children from that list by brute force, and expects the same from the stored headings,
// `Headings` and `GetHeadingsBelow`. This works only while `records` has the same order and depths
// as the infobase, so each change must be made in both.
class HeadingsTest : public RecordsTest {
 protected:
  struct Record {
    STAVID id;
    size_t depth;  // 1 to 3 for a heading, 4 for ordinary text
  };

  void SetUp() override {
    RecordsTest::SetUp();
    tav = Create("Law.tav");
    ASSERT_EQ(result, 0) << error;
    for (const char* name : {"Title", "Chapter", "Section"}) levels.push_back(AddLevel(tav, name));
    // Depth 4 gets an empty ID, so `levels[depth - 1]` also works for ordinary text.
    levels.push_back({});
  }

  void Insert(size_t at, size_t depth) {
    const STAVID after = at == 0 ? STAVID{} : records[at - 1].id;
    const std::string text = "\7Heading " + std::to_string(records.size()) + "\7 text";
    const STAVID id = Write(tav, after, text, levels[depth - 1]);
    ASSERT_EQ(result, 0) << error;
    records.insert(records.begin() + static_cast<ptrdiff_t>(at), {id, depth});
  }

  void Check() {
    // Fetched anew in each call, because reopening replaces `tav`.
    CInfobase& infobase = *tav->infobase;
    Headings& headings = infobase.Get<Headings>();
    std::vector<std::pair<CTumbler, size_t>> all;
    for (const Record& record : records)
      if (record.depth < 4) all.emplace_back(GetPosition(tav, record.id), record.depth);
    std::vector<CBHeading> stored;
    for (const CBHeading& heading : storage::AllItems<CBHeading>(infobase.GetWorkingTransaction()))
      stored.push_back(heading);
    ASSERT_EQ(stored.size(), all.size());
    std::map<CTumbler, storage::Set> children;
    std::vector<CTumbler> ends;
    for (size_t i = 0; i < all.size(); ++i) {
      CTumbler parent, end = CTumbler::AfterAllRecords();
      // The last match wins, so the parent is the nearest earlier heading with a smaller depth.
      // For depths 1, 2, 3, 2, the last heading gets the first as its parent. Without a match, the
      // parent stays empty, which is also the key for top-level headings.
      for (size_t j = 0; j < i; ++j)
        if (all[j].second < all[i].second) parent = all[j].first;
      // Runs backwards, so the nearest later heading of the same or a smaller depth remains. For
      // depths 1, 2, 3, 2, the branches of the second and third headings both end at the fourth.
      for (size_t j = all.size(); --j > i;)
        if (all[j].second <= all[i].second) end = all[j].first;
      ASSERT_EQ(stored[i].position, all[i].first);
      ASSERT_EQ(headings.GetParentHeading(stored[i]), parent) << "heading " << i;
      ASSERT_EQ(headings.GetBranchEnd(stored[i]), end) << "heading " << i;
      // The stored fields are compared only directly after a save; after other steps, only the
      // answers of `Headings` count.
      if (isSaved) {
        ASSERT_EQ(stored[i].parent, parent) << "heading " << i;
        ASSERT_EQ(stored[i].end, end) << "heading " << i;
      }
      children[parent].Add(all[i].first);
      ends.push_back(end);
    }

    ASSERT_EQ(GetHeadingsBelow(infobase, {}, ChildDepth::kChildren), children[{}]);
    if (records.empty()) return;
    const storage::Set within{GetPosition(tav, records[records.size() / 3].id)};
    for (size_t i = 0; i < all.size(); ++i) {
      const CTumbler& parent = all[i].first;
      ASSERT_EQ(GetHeadingsBelow(infobase, parent, ChildDepth::kChildren), children[parent])
          << "heading " << i;
      storage::Set below;
      // Expects those headings in the branch whose own branch contains the record chosen above.
      for (size_t j = i + 1; j < all.size() && all[j].first < ends[i]; ++j)
        if (within.GetCount(all[j].first, ends[j]) != 0) below.Add(all[j].first);
      ASSERT_EQ(GetHeadingsBelow(infobase, parent, ChildDepth::kAll, &within), below) << "heading " << i;
    }
  }

  tagSRVTAV* tav = nullptr;
  std::vector<STAVID> levels;
  std::vector<Record> records;
  bool isSaved = false;
};

TEST_F(HeadingsTest, MatchHierarchyComputedFromScratch) {
  const uint32_t seed = platform::GetTestSeed();
  SCOPED_TRACE(seed);
  std::mt19937 random(seed);
  const auto below = [&random](size_t count) { return random() % count; };
  // A failed `ASSERT` in a helper only leaves that helper, so the loop must test for it.
  for (int step = 0; step < 400 && !HasFatalFailure(); ++step) {
    isSaved = false;
    const size_t action = below(20);
    // An empty list forces an insertion, because `below(0)` would divide by zero.
    if (records.empty() || action < 8) {
      Insert(below(records.size() + 1), 1 + below(4));
    } else if (action < 13) {
      Record& record = records[below(records.size())];
      record.depth = 1 + below(4);
      Rewrite(tav, record.id, "\7Other\7", levels[record.depth - 1]);
      ASSERT_EQ(result, 0) << error;
    } else if (action < 17) {
      const auto gone = records.begin() + static_cast<ptrdiff_t>(below(records.size()));
      Destroy(tav, gone->id);
      ASSERT_EQ(result, 0) << error;
      records.erase(gone);
    } else {
      Commit(tav);
      isSaved = true;
      ASSERT_EQ(Confirm(tav), "");
      if (action == 19) {
        Srv_CloseInfobase(tav);
        tav = Open("Law.tav", 2);
        ASSERT_EQ(result, 0) << error;
      }
    }
    Check();
  }
}

}  // namespace
}  // namespace engine
