/*
 * Checks the budget formula with fixed numbers, and then fills a real heap to its limit twice.
 */
#include "engine/storage/infobase_file/fast_heap.h"

#include <gtest/gtest.h>

#include <cstring>

#include "common/exception.h"

namespace storage {
namespace {

constexpr uint64_t kMega = 1 << 20;

TEST(FastHeapTest, BudgetLeavesMemoryForOthers) {
  EXPECT_EQ(ComputeHeapBudget(64 * kMega, 16 * kMega, 10 * kMega), 48 * kMega);
  // Only 48 MB are left, less than the cache and 512 KB need, so the reserve shrinks to 15.5 MB.
  EXPECT_EQ(ComputeHeapBudget(64 * kMega, 16 * kMega, 48 * kMega), 48 * kMega + kMega / 2);
  EXPECT_EQ(ComputeHeapBudget(64 * kMega, 100 * kMega, 10 * kMega), 10 * kMega + kMega / 2);
  EXPECT_EQ(ComputeHeapBudget(64 * kMega, 16 * kMega, 64 * kMega), 0u);
}

TEST(FastHeapTest, ThrowsWhenBudgetIsUsedUpUntilReset) {
  CFastHeap heap(CFastHeap::kMinimumHeap);
  for (int round = 0; round < 2; ++round) {
    size_t taken = 0;
    auto fill = [&] {
      // The size is added to taken before the allocation, so taken includes the request that
      // fails.
      for (size_t size = 1;; size = size % 3000 + 7, taken += size) memset(heap.Alloc(size), 1, size);
    };
    EXPECT_THROW(fill(), HeapFullError);
    EXPECT_GT(taken, 400u * 1024);
    EXPECT_LE(taken, 512u * 1024);
    EXPECT_THROW(heap.AllocLarge(kMega), common::CException);
    heap.Reset();
  }
  EXPECT_NE(heap.AllocLarge(300 * 1024), nullptr);
}

}  // namespace
}  // namespace storage
