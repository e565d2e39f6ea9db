/*
 * Checks that record sets and their hits survive storing, loading and changing in an in-memory
 * transaction. Loaded sets are compared with sets that were built directly in memory. Comparing
 * two sets covers only their members, so the tests compare the encoded frequencies and word
 * positions separately. Random changes are mirrored in a std::map, from which the wanted set is
 * built anew after each step, and a page counter shows how much an update reads.
 */
#include "engine/storage/record_sets/record_set_storage.h"

#include <gtest/gtest.h>

#include <array>
#include <map>
#include <random>

#include "engine/storage/infobase_file/in_memory_transaction.h"
#include "engine/storage/record_sets/test_sets.h"
#include "platform/test_seed.h"

namespace storage {
namespace {

TEST(StoredSets, ReturnRequestedHits) {
  CMemTransaction transaction;
  transaction.StartSubtransaction();
  CFreqSet frequencies;
  // Three members with the frequency 2, which fits the two positions that each of them gets below.
  frequencies.Append(2, 3);
  COffsetSet offsets;
  // Gives the lists {1, 4}, {5, 8} and {9, 12}, so the last position of the member with ordinal 2
  // is 12.
  for (uint32_t first : {1, 5, 9}) offsets.Append(std::vector{first, first + 3});
  CSmartSet set({{1}, {2, 7}, {4}}, {true, true}, frequencies, offsets);

  StoredHits stored = StoreHits(transaction, set);
  CSmartSet read = LoadHits(transaction, stored, {true, true}), plain = LoadHits(transaction, stored, {});
  EXPECT_EQ(read, set);
  EXPECT_EQ(FreqReader(read.Frequencies()).GetFrequency(2), 2u);
  EXPECT_EQ(OffsetReader(read.Offsets()).GetOffsets(2).back(), 12u);
  // The sets are equal although `plain` was loaded without hits, which is why the next line checks
  // the hit data itself.
  EXPECT_EQ(plain, set);
  EXPECT_FALSE(plain.GetHitData().HasAny());
  FreeHits(transaction, stored);

  stored = StoreHits(transaction, plain);
  EXPECT_TRUE(stored.frequencies.IsNull() && stored.offsets.IsNull());
  EXPECT_FALSE(LoadHits(transaction, stored, {true, true}).GetHitData().HasAny());
  EXPECT_TRUE(LoadSet(transaction, {}).Empty());
}

// Adds, removes and changes random members of stored sets. The result must be the same as if the whole set
// had been stored again.
TEST(StoredSets, CanBeChangedInPlace) {
  const uint32_t seed = platform::GetTestSeed();
  SCOPED_TRACE(seed);
  std::mt19937 random(seed);
  for (int round = 0; round < 60; ++round) {
    const bool isDeep = round % 2;
    // A small range gives dense sets with many neighbours, a large one gives members that are far
    // apart.
    const uint32_t records = std::array{300, 3000, 100000, 10000000}[random() % 4];
    const uint32_t deepOneIn = std::array{3, 200}[random() % 2], moreOneIn = std::array{3, 30}[random() % 2];
    // Odd rounds append further parts at random, with a chance of one in 3 or one in 200 for each.
    // In every seventh round, all positions lie below {5}.
    const auto pick = [&] {
      CTumbler position{1 + static_cast<uint32_t>(random() % records)};
      if (round % 7 == 0) position = {5, position[0]};
      while (isDeep && random() % deepOneIn == 0) position.Tumble(static_cast<uint32_t>(random() % 4));
      return position;
    };
    std::map<CTumbler, std::vector<uint32_t>> expected;
    // Positions in a list ascend strictly, because each is at least 1 more than the one before.
    // Every fifth round has lists of nine or more.
    const auto pickHits = [&] {
      std::vector<uint32_t> offsets{static_cast<uint32_t>(1 + random() % 200)};
      while (random() % moreOneIn == 0 || (round % 5 == 0 && offsets.size() < 9))
        offsets.push_back(static_cast<uint32_t>(offsets.back() + 1 + random() % 99));
      return offsets;
    };
    for (size_t i = random() % (round % 3 ? 400 : 4000); i > 0; --i) expected[pick()] = pickHits();
    // Ensures at least one record, since the picks below take a remainder by `expected.size()`.
    expected[pick()] = pickHits();

    // Builds the set from `expected`, whose order is already ascending. With a selection, it takes
    // only those selected records that still exist, so records that were just removed are left
    // out.
    const auto make = [&](const std::map<CTumbler, bool>* selection = nullptr) {
      Set members;
      SetWriter writer(members);
      CFreqSet frequencies;
      COffsetSet offsets;
      for (const auto& [position, places] : expected) {
        if (selection && !selection->contains(position)) continue;
        writer.Append(position);
        frequencies.Append(static_cast<uint32_t>(places.size()));
        offsets.Append(places);
      }
      return CSmartSet(members, {true, true}, frequencies, offsets);
    };
    CMemTransaction transaction;
    transaction.StartSubtransaction();
    StoredHits stored = StoreHits(transaction, make());
    for (int step = 0; step < 40; ++step) {
      std::map<CTumbler, bool> changed;  // true for records that are in the set now
      // Runs once more than the number drawn, so at least once: after the pass with 0, `i` wraps
      // around, `i + 1` becomes 0 and the loop ends.
      for (size_t i = random() % std::array{2, 9, 60}[random() % 3]; i + 1 > 0; --i) {
        CTumbler position = pick();
        // Half of the changes hit an existing record; in a large range, random positions would
        // hardly ever meet one.
        if (random() % 2) position = std::next(expected.begin(), random() % expected.size())->first;
        changed[position] = random() % 2;
        // Sometimes changes a position directly below this one too, so that neighbours of
        // different depth change together.
        if (position.Parts().size() < 9 && random() % 3 == 0) {
          position.Tumble(1);
          changed[position] = random() % 2;
        }
      }
      const auto before = expected;
      // Lists every changed position as removed, even if it wasn't stored. Those that stay or are
      // new come back with fresh hits through `make(&changed)`.
      Set records;
      for (const auto& [position, is] : changed) {
        records.Add(position);
        expected.erase(position);
        if (is) expected[position] = pickHits();
      }
      const std::optional<int64_t> difference =
          UpdateStoredHits(transaction, stored, records, make(&changed));
      if (difference) {
        ASSERT_FALSE(expected.empty());
        ASSERT_EQ(difference, static_cast<int64_t>(expected.size()) - static_cast<int64_t>(before.size()));
      } else {
        expected = before;  // nothing was changed, because the whole set must be stored again
      }
      const CSmartSet read = LoadHits(transaction, stored, {true, true});
      const CSmartSet wanted = make();
      ASSERT_EQ(static_cast<const Set&>(read), wanted);
      ASSERT_EQ(read.Frequencies().Encode(), wanted.Frequencies().Encode());
      ASSERT_EQ(read.Offsets().Encode(), wanted.Offsets().Encode());

      // Mixes existing records with random positions, and may be empty, so that loading with a
      // selection also meets records that aren't stored.
      Set selection;
      for (size_t i = random() % 20; i > 0; --i)
        selection.Add(random() % 2 ? pick() : std::next(expected.begin(), random() % expected.size())->first);
      const CSmartSet some = LoadHits(transaction, stored, {true, true}, selection),
                      both = Intersect(wanted, selection);
      ASSERT_EQ(static_cast<const Set&>(some), both);
      ASSERT_EQ(some.Frequencies().Encode(), both.Frequencies().Encode());
      ASSERT_EQ(some.Offsets().Encode(), both.Offsets().Encode());
    }
  }
}

// To change a word in a large book, its stored records must be read, but only once.
TEST(StoredSets, AreReadOnlyOnceForChange) {
  struct CountingPages : CMemTransaction {
    PageHandle GetPage(uint32_t number, Intent intent) override {
      ++taken;
      return CMemTransaction::GetPage(number, intent);
    }
    int taken = 0;
  } pages;
  pages.StartSubtransaction();
  // The members are the even numbers up to 800000. No two are adjacent and the frequencies
  // alternate between 2 and 1, so the stored data can't shrink to a few long runs.
  constexpr uint32_t kMembers = 400000;
  Set members;
  SetWriter writer(members);
  CFreqSet frequencies;
  COffsetSet offsets;
  for (uint32_t i = 1; i <= kMembers; ++i) {
    writer.Append(CTumbler{i * 2});
    frequencies.Append(1 + i % 2);
    offsets.Append(std::vector{i % 500});
  }
  StoredHits stored = StoreHits(pages, CSmartSet(members, {true, true}, frequencies, offsets));
  pages.taken = 0;
  LoadHits(pages, stored, {true, true});
  // Takes the number of pages for one full load and sets the counter back to 0 for the update.
  const int all = std::exchange(pages.taken, 0);
  // Removes 799990, which is close to the end, so nearly all members come before the changed
  // place.
  EXPECT_EQ(UpdateStoredHits(pages, stored, {{kMembers * 2 - 10}}, {}), -1);
  // The 30 extra pages leave room for writing the change, while a second pass over the data would
  // exceed the limit.
  EXPECT_LT(pages.taken, all + 30);
}

// Tests long sets of different density, in which many members can be skipped at a time.
TEST(StoredSets, ReturnSharedMembers) {
  std::mt19937 random(1);
  CMemTransaction transaction;
  transaction.StartSubtransaction();
  for (const uint32_t share : {2, 8, 40, 300}) {
    Set members, selection;
    SetWriter member(members), wanted(selection);
    CFreqSet frequencies;
    COffsetSet offsets;
    for (uint32_t i = 1; i < 300000; ++i) {
      const CTumbler record{i};
      if (random() % share == 0) {
        member.Append(record);
        frequencies.Append(1 + random() % 3);
        offsets.Append(std::vector{i % 500});
      }
      // Selects about one in 9 records below 100000 and one in 5000 after that, so both short
      // steps and long skips between shared members occur.
      if (random() % (i < 100000 ? 9 : 5000) == 0) wanted.Append(record);
    }
    const CSmartSet all(members, {true, true}, frequencies, offsets);
    const CSmartSet some = LoadHits(transaction, StoreHits(transaction, all), {true, true}, selection);
    const CSmartSet both = Intersect(all, selection);
    ASSERT_EQ(static_cast<const Set&>(some), both) << share;
    ASSERT_EQ(some.Frequencies().Encode(), both.Frequencies().Encode());
    ASSERT_EQ(some.Offsets().Encode(), both.Offsets().Encode());
  }
}

}  // namespace
}  // namespace storage
