/*
 * Checks the open set against a simple model, and the set cache against a fixed sequence of calls.
 * The model is a stack of ordered sets whose top is the expected current state. Starting a level
 * copies the top, and a rollback pops it. Seeded random steps apply the same change to both sides,
 * and the seed is traced so that a failure can be repeated.
 */
#include "engine/storage/record_sets/open_set.h"

#include <gtest/gtest.h>
#include <malloc.h>

#include <random>
#include <set>

#include "engine/storage/record_sets/set_cache.h"
#include "engine/storage/record_sets/test_sets.h"

namespace storage {
namespace {

TEST(OpenSet, KeepsChangesOfCommittedLevels) {
  for (uint32_t seed = 0; seed < 500; ++seed) {
    SCOPED_TRACE(seed);
    std::mt19937 random(seed);
    COpenSet open;
    std::vector<std::set<CTumbler>> levels(1);
    for (int step = 0; step < 200; ++step) {
      auto& now = levels.back();
      CTumbler position;
      // Two thirds of the records come from 1 to 30, so that they are often added and removed
      // repeatedly. The others grow with the step, from 30 to 229, which also exercises appending
      // at the end.
      position.Tumble(random() % 3 ? 1 + random() % 30 : step + 30);
      if (random() % 4 == 0) position.Tumble(random() % 3);
      switch (random() % 12) {
        case 0:
          open.StartTransactionLevel(), levels.push_back(std::set(now));
          break;
        case 1:
          if (levels.size() == 1) break;
          open.RollbackTransactionLevel(), levels.pop_back();
          break;
        case 2:
          if (levels.size() == 1) break;
          // Erasing the second set from the top leaves the inner state in place of its parent, as
          // a commit should.
          open.CommitTransactionLevel(), levels.erase(levels.end() - 2);
          break;
        case 3: {
          auto set = open.GetSet();
          Set expected;
          for (const CTumbler& member : now) expected.Add(member);
          ASSERT_EQ(*set, expected);
          // 5000 is above the other records, so if it is new, it would be appended directly if
          // `set` didn't share the object.
          open.Add({5000});  // must not change the set that was returned
          now.insert({5000});
          ASSERT_EQ(*set, expected);
          break;
        }
        case 4:
        case 5:
        case 6:
          open.Remove(position), now.erase(position);
          break;
        default:
          open.Add(position), now.insert(position);
      }
    }
  }
}

// Adds and removes whole texts, forward or backward, with or without gaps between the records.
TEST(OpenSet, KeepsManyChanges) {
  for (uint32_t seed = 0; seed < 8; ++seed) {
    SCOPED_TRACE(seed);
    std::mt19937 random(seed);
    COpenSet open;
    std::vector<std::set<CTumbler>> levels(1);
    // Holding a returned set over several steps makes `open` work while its base is shared.
    std::shared_ptr<const Set> reader;
    for (int step = 0; step < 12; ++step) {
      const bool isAdded = random() % 3 != 0, isDeep = random() % 3 == 0;
      // A run has up to 3999 records, enough to exceed the limit for pending changes while the set
      // is small. Going backward, the lowest record is 20001 - 3 * 3998 = 8007, so the conversion
      // to unsigned can't wrap.
      const int32_t first = 1 + random() % 20000, distance = 1 + random() % 3, count = random() % 4000;
      const int32_t direction = random() % 2 ? 1 : -1;
      for (int32_t i = 0; i < count; ++i) {
        CTumbler position{static_cast<uint32_t>(20000 + first + direction * distance * i)};
        if (isDeep) position.Tumble(i % 7);
        if (isAdded)
          open.Add(position);
        else
          open.Remove(position);
        if (isAdded)
          levels.back().insert(position);
        else
          levels.back().erase(position);
      }
      if (random() % 4 == 0) reader = open.GetSet();
      const uint32_t next = random() % 6;
      if (next == 0) open.StartTransactionLevel(), levels.push_back(std::set(levels.back()));
      if (next == 1 && levels.size() > 1) open.RollbackTransactionLevel(), levels.pop_back();
      if (next == 2 && levels.size() > 1) open.CommitTransactionLevel(), levels.erase(levels.end() - 2);
      // This looks up one record while changes can still be pending, because `Contains` doesn't
      // merge them.
      const CTumbler any{static_cast<uint32_t>(1 + random() % 50000)};
      ASSERT_EQ(open.Contains(any), levels.back().contains(any));
    }
    Set expected;
    for (const CTumbler& member : levels.back()) expected.Add(member);
    ASSERT_EQ(*open.GetSet(), expected);
  }
}

// Going backward, every record after the first precedes the existing members and becomes a pending
// change. The limit of 1 MiB is about 5 bytes per record, less than a map entry needs, so the test
// fails if the changes are never merged.
TEST(OpenSet, NeedsLittleMemoryForManyChanges) {
  COpenSet open;
  const size_t before = mallinfo2().uordblks;
  for (uint32_t record = 200000; record > 0; --record) open.Add({record});
  EXPECT_LT(mallinfo2().uordblks, before + (size_t{1} << 20));
}

TEST(SetCache, RemovesLeastRecentlyUsedSet) {
  using Key = SetKeyOf<3, int>;
  CSetCache cache;
  auto add = [&](int key) {
    // Each set contains the record key + 1, so that a lookup can be matched to its key.
    cache.Add(std::make_unique<Key>(key), std::make_shared<Set>(Set{{uint32_t(key) + 1}}));
  };
  for (int key = 0; key < 20; ++key) add(key);
  ASSERT_TRUE(cache.Find(Key(0)));
  // The lookup has made key 0 recently used, so the 21st set must displace key 1 instead.
  add(20);
  EXPECT_FALSE(cache.Find(Key(1)));
  EXPECT_EQ(cache.Find(Key(0))->GetOrderedSet(), Set{{1}});
  EXPECT_FALSE((cache.Find(SetKeyOf<4, int>(0)))) << "another kind of set";
  // Key 2 is now the least recently used, so it would be the one to disappear if replacing counted
  // as adding.
  cache.Add(std::make_unique<Key>(0), std::make_shared<Set>());
  EXPECT_EQ(cache.Find(Key(0))->GetCount(), 0u);
  EXPECT_TRUE(cache.Find(Key(2))) << "replacing drops nothing";
}

}  // namespace
}  // namespace storage
