/*
 * Checks the set functions and the sort keys against a small infobase in memory. The fixture fills
 * it with nine records that form a tree, and the expected sets follow from that tree. The
 * functions return new sets, so a result such as `opened` can serve as input for later checks. The
 * sort test adds its own fields and records, with ids from 10 up.
 */
#include "engine/retrieval/search_result_record_sets.h"

#include <gmock/gmock.h>

#include "common/exception.h"
#include "engine/retrieval/hits_after_record_changes.h"
#include "engine/retrieval/record_and_heading_sets.h"
#include "engine/retrieval/sort_keys.h"
#include "engine/retrieval/test_infobase.h"
#include "engine/storage/record_sets/hit_merger.h"
#include "engine/storage/record_sets/test_sets.h"
#include "platform/test_folder.h"

namespace retrieval {
namespace {

using storage::Set;
using testing::ElementsAre;

class PageSetsTest : public platform::TestFolder {
 protected:
  PageSetsTest() {
    // Chapter 1 contains sections 2 (with record 3) and 4 (with record 5). Chapter 6 contains
    // section 7 (with records 8 and 9).
    for (uint32_t i = 1; i <= 9; ++i)  // chapters 1 and 6, sections 2, 4 and 7
      infobase_.AddRecord({i}, "text ",
                          i == 1 || i == 6             ? MemoryInfobase::kChapter
                          : i == 2 || i == 4 || i == 7 ? MemoryInfobase::kSection
                                                       : STAVID{});
  }
  static AnySetPtr Share(Set set) { return std::make_shared<const Set>(std::move(set)); }

  MemoryInfobase infobase_;
};

TEST_F(PageSetsTest, AddsAndRemovesRecordsAndBranches) {
  const AnySetPtr contents = Share({{1}, {6}});
  uint32_t added = 0;
  const AnySetPtr opened = ChildrenAdd(infobase_, contents, {1}, false, nullptr, added);
  EXPECT_EQ(opened->GetOrderedSet(), (Set{{1}, {2}, {4}, {6}}));
  EXPECT_EQ(added, 2u);
  const Set hits{{5}, {9}};
  // The empty heading stands for the root. Record 5 brings in headings 1 and 4, and record 9
  // brings in 6 and 7. Section 2 is left out because its branch ends at record 3.
  EXPECT_EQ(ChildrenAdd(infobase_, contents, {}, true, &hits, added)->GetOrderedSet(),
            (Set{{1}, {4}, {6}, {7}}));
  EXPECT_EQ(ChildrenRemove(infobase_, opened, {1})->GetOrderedSet(), contents->GetOrderedSet());

  EXPECT_EQ(BranchInfo(infobase_, *contents, 0, nullptr), BranchKind::kClosed);
  EXPECT_EQ(BranchInfo(infobase_, *opened, 0, nullptr), BranchKind::kOpen);
  // Section 2 contains record 3, but no headings.
  EXPECT_EQ(BranchInfo(infobase_, *opened, 1, nullptr), BranchKind::kNoChildren);
  EXPECT_THROW(BranchInfo(infobase_, *opened, 4, nullptr), common::CException);
  EXPECT_EQ(CountBranchHits(infobase_, {1}, hits), 1u);

  EXPECT_EQ(AddSet(contents, opened, 1, 1)->GetOrderedSet(), (Set{{1}, {2}, {6}}));
  EXPECT_EQ(RemoveSet(opened, opened, 2, 9)->GetOrderedSet(), (Set{{1}, {2}}));

  // The sections that contain hits become the ranges 4 to 5 and 7 to 9. `GetOrderedSet` returns
  // only their starts.
  const AnySetPtr ranges = PartitionRangeSet(infobase_, MemoryInfobase::kSection, hits);
  EXPECT_EQ(ranges->GetOrderedSet(), (Set{{4}, {7}}));
  EXPECT_EQ(CreatePartitionSet(infobase_, ranges)->GetOrderedSet(), (Set{{4}, {5}, {7}, {8}, {9}}));
  EXPECT_THROW(ChildrenRemove(infobase_, ranges, {1}), common::CException);
  EXPECT_EQ(RemoveRecord(infobase_, ranges, {7})->GetOrderedSet(), (Set{{4}}));

  infobase_.visibleRecords = {{1}, {2}, {3}};
  EXPECT_EQ(LevelsSet(infobase_, 2), (Set{{1}, {2}}));
  // A depth beyond the lowest level is allowed. Record 9 isn't visible, so it doesn't bring in 6
  // and 7.
  EXPECT_EQ(LevelsSetwFilter(infobase_, 9, {{3}, {9}}), (Set{{1}, {2}}));
}

TEST_F(PageSetsTest, KeepsHitPositionsWhenRecordsChange) {
  storage::SmartSetWriter out({.offsets = true});
  for (uint32_t record = 1; record <= 5; ++record) {
    const uint32_t offsets[] = {record * 10};
    out.Append(storage::PackedPosition(storage::CTumbler{record}), 1, offsets);
  }
  const AnySetPtr found = std::make_shared<const storage::CSmartSet>(out.Finish());
  const AnySetPtr left = RemoveRecord(infobase_, RemoveRecord(infobase_, found, {2}), {4});
  EXPECT_EQ(left->GetOrderedSet(), (Set{{1}, {3}, {5}}));
  // Record 5 has moved from index 4 to index 2, and its offset must move with it.
  EXPECT_THAT(HitsAfterRecordChanges::GetHitOffsets(*left, {5}), ElementsAre(50));

  const std::shared_ptr<HitsAfterRecordChanges> changed = HitsAfterRecordChanges::CreateFrom(left);
  // `left` no longer lists record 2, but its offsets must still be available when the record comes
  // back.
  changed->Add({2});
  EXPECT_THAT(HitsAfterRecordChanges::GetHitOffsets(*changed, {2}), ElementsAre(20));
}

TEST_F(PageSetsTest, SortsByFieldValues) {
  infobase_.AddItem({10}, "Name", engine::kFieldClass, engine::kTextType, engine::kIndexWords);
  infobase_.AddItem({11}, "Price", engine::kFieldClass, engine::kDoubleType, engine::kIndexValue);
  const auto add = [&](uint32_t record, const std::string& name, const std::string& price) {
    const auto in = [](const STAVID& field, const std::string& text) {
      return text.empty() ? ""
                          : MemoryInfobase::MakeBeginTag(field) + text + MemoryInfobase::MakeEndTag(field);
    };
    infobase_.AddRecord({record}, "x " + in({10}, name) + in({11}, price));
  };
  add(11, "Anna Berg", "EUR 2.5");
  add(12, "Bert Adam", "about -3 or 100");
  add(13, "Cora Berg", "10");
  add(14, "", "-40");
  add(15, "Cora Berg", "");
  const auto sort = [&](const std::vector<SortField>& fields) {
    SortParseInfo reader(infobase_.GetParserContext(), fields);
    std::vector<std::pair<std::string, uint32_t>> keys;
    for (uint32_t i = 11; i <= 15; ++i) {
      reader.Read(infobase_.ReadText({i}));
      keys.emplace_back(reader.TakeKey(), i);
    }
    std::sort(keys.begin(), keys.end());
    std::vector<uint32_t> order;
    for (const auto& [key, record] : keys) order.push_back(record);
    return order;
  };
  const SortField lastName{.field = {10}, .wordNumber = 2};
  SortField price{.field = {11}, .type = engine::kDoubleType};
  // The first number in the text counts, so "about -3 or 100" sorts as -3. Record 15 has no price
  // and comes last.
  EXPECT_THAT(sort({price}), ElementsAre(14, 12, 11, 13, 15));
  price.isAscending = false;
  // Descending order reverses only the values. A record without one still comes last.
  EXPECT_THAT(sort({price}), ElementsAre(13, 11, 12, 14, 15));
  // Adam comes before the three Bergs, which are ordered by their prices: 10, 2.5 and none.
  EXPECT_THAT(sort({lastName, price}), ElementsAre(12, 13, 11, 15, 14));
  add(11, "The Oak", ""), add(12, "The Ash Tree", ""), add(13, "The Ash", ""), add(15, "Then", "");
  // A name that ends earlier comes first, as with Ash and Ash Tree, and the word The comes before
  // Then. Record 14 still has no name.
  EXPECT_THAT(sort({{.field = {10}}}), ElementsAre(13, 12, 11, 15, 14));
}

}  // namespace
}  // namespace retrieval
