/*
 * Tests that the records of an item are stored, replaced, freed and copied together with it. The
 * items live in transactions in memory that know their existing pages. After a change, the checker
 * is shown the tree and the records that should be left, so both a leaked record and one freed too
 * early are noticed.
 */
#include "engine/storage/records/typed_btree.h"

#include <gtest/gtest.h>

#include "engine/storage/records/test_pages.h"

namespace storage {
namespace {

struct Thing {
  uint32_t number = 0;
  VHANDLE text;
  uint32_t partition = 0;
  VHANDLE object;
  std::variant<uint32_t, std::vector<uint8_t>, VHANDLE> value;
};
using E = Elements<Thing>;
constexpr Element kThings[] = {E::Key<&Thing::number>, E::Stream<&Thing::text, 0>,
                               E::Field<&Thing::partition>, E::StreamOfField<&Thing::object>,
                               E::Field<&Thing::value>};
constexpr BITEMDESCRIPTOR kThingTree{3, kThings};

using Content = std::vector<uint8_t>;
constexpr VSTREAM_PARTITION kText = VSTREAM_PARTITION::kRecordText, kStyle = VSTREAM_PARTITION::kStyle,
                            kRegistry = VSTREAM_PARTITION::kRegistry;

// Stores only the three records. The item itself is not in a tree until the caller puts it there.
Thing MakeThing(CTransaction& pages) {
  return {.number = 5,
          .text = CVRTLSession(pages, kText).Alloc(Content(5000, 't')),
          .partition = 9,
          .object = CVRTLSession(pages, kStyle).Alloc(Content(50, 'o')),
          .value = CVRTLSession(pages, kRegistry).Alloc(Content(600, 'v'))};
}

// Expects that the pages contain only this item and its records.
void ExpectContainsOnly(TestPages& pages, const Thing& thing) {
  BtreeChecker checker(pages);
  checker.CheckTree(TypedBtree<Thing>(pages, kThingTree).GetTree());
  checker.CheckRecord(kText, thing.text);
  checker.CheckRecord(kStyle, thing.object);
  // A number or bytes in `value` refer to no record. An empty Thing therefore stands for no
  // records at all, as its handles are null too.
  if (auto* value = std::get_if<VHANDLE>(&thing.value)) checker.CheckRecord(kRegistry, *value);
  checker.CheckRecordStore();
  pages.ExpectValid(checker);
}

TEST(TypedBtree, DeletesRecordsThatAnItemNoLongerRefersTo) {
  TestPages pages;
  TypedBtree<Thing> things(pages, kThingTree);
  Thing thing = MakeThing(pages);
  EXPECT_TRUE(things.Add(thing));
  EXPECT_FALSE(things.Add(thing));
  ExpectContainsOnly(pages, thing);

  thing.text = CVRTLSession(pages, kText).Alloc(Content(70, 'n'));
  // The entry now refers to a new text and to no value record, so the update must free both old
  // ones. `object` keeps its handle and must survive.
  thing.value = 7u;
  EXPECT_EQ(things.Update(EntryStatus::Live, thing, OldRecords::kFree), EntryStatus::Live);
  ExpectContainsOnly(pages, thing);

  // A deletion marker has only the key, so all records of the old entry are freed, although
  // `thing` still holds their handles.
  EXPECT_EQ(things.Update(EntryStatus::HidesNext, thing, OldRecords::kFree), EntryStatus::Live);
  ExpectContainsOnly(pages, {});
  EXPECT_EQ(things.LogicalRetrieve(thing), EntryStatus::HidesNext);
  EXPECT_TRUE(thing.text.IsNull());
  EXPECT_TRUE(things.Remove(thing, OldRecords::kFree));
  EXPECT_FALSE(things.Remove(thing, OldRecords::kFree));
  ExpectContainsOnly(pages, {});
}

TEST(TypedBtree, CopiesAnItemWithItsRecords) {
  TestPages source, target;
  Thing thing = MakeThing(source);
  TypedBtree<Thing> copies(target, kThingTree);
  copies.CopyDeepFrom(EntryStatus::Live, thing, source);
  // The second copy gets new handles and replaces the first, whose records must be freed. `thing`
  // is passed by value and still refers to the source.
  copies.CopyDeepFrom(EntryStatus::Live, thing, source);
  Thing copy{.number = 5};
  EXPECT_EQ(copies.LogicalRetrieve(copy), EntryStatus::Live);
  ExpectContainsOnly(target, copy);
  EXPECT_EQ(CVRTLSession(target, kText).Read(copy.text), Content(5000, 't'));
  EXPECT_EQ(CVRTLSession(target, kRegistry).Read(std::get<VHANDLE>(copy.value)), Content(600, 'v'));
}

}  // namespace
}  // namespace storage
