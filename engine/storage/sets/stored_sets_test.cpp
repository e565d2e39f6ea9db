/*
 * Sends a set of three members through an in-memory transaction, loads it with and without its
 * hits, and stores the bare set again.
 */
#include "engine/storage/sets/stored_sets.h"

#include <gtest/gtest.h>

#include "engine/storage/pages/memory_transaction.h"
#include "engine/storage/sets/test_sets.h"

namespace storage {
namespace {

TEST(StoredSets, ComeBackWithTheHitsAskedFor) {
  CMemTransaction transaction;
  transaction.StartSubtransaction();
  CFreqSet frequencies;
  frequencies.Append(2, 3);
  COffsetSet offsets;
  // The members get offsets 1 and 4, 5 and 8, 9 and 12, so the last one of ordinal 2 is 12.
  for (uint32_t first : {1, 5, 9}) offsets.Append(std::vector{first, first + 3});
  CSmartSet set({{1}, {2, 7}, {4}}, {true, true}, frequencies, offsets);

  StoredHits stored = StoreHits(transaction, set);
  CSmartSet read = LoadHits(transaction, stored, {true, true}), plain = LoadHits(transaction, stored, {});
  EXPECT_EQ(read, set);
  EXPECT_EQ(FreqReader(read.Frequencies()).At(2), 2u);
  EXPECT_EQ(OffsetReader(read.Offsets()).At(2).back(), 12u);
  // Equality holds although `plain` has no hits, which is why the hits of `read` are checked
  // separately above.
  EXPECT_EQ(plain, set);
  EXPECT_FALSE(plain.Has().Any());
  FreeHits(transaction, stored);

  stored = StoreHits(transaction, plain);
  EXPECT_TRUE(stored.frequencies.IsNull() && stored.offsets.IsNull());
  // Asking for hits that were never stored gives a set without them.
  EXPECT_FALSE(LoadHits(transaction, stored, {true, true}).Has().Any());
  EXPECT_TRUE(LoadSet(transaction, {}).Empty());
}

}  // namespace
}  // namespace storage
