/*
 * Checks that two caches compete for one memory limit, and that destroying one of them leaves the
 * terms of the other in place.
 */
#include "engine/retrieval/term_cache.h"

#include <gtest/gtest.h>

#include <optional>

namespace retrieval {
namespace {

TEST(TermCacheTest, AllInfobasesShareTheMemory) {
  storage::PageCache::SetMemoryLimit(20 * storage::kPageSize, false);  // enough for about ten small terms
  TermCache first;
  auto second = std::make_optional<TermCache>();
  int reads = 0;
  const auto read = [&] { return ++reads, std::make_shared<const storage::CSmartSet>(); };
  first.Get("old", read);
  first.Get("old", read);
  EXPECT_EQ(reads, 1);
  // These are about twice as many terms as fit, so the oldest one is removed although it belongs
  // to the other cache.
  for (int i = 0; i < 20; ++i) second->Get("word" + std::to_string(i), read);
  EXPECT_FALSE(first.ContainsTerm("old"));
  EXPECT_TRUE(second->ContainsTerm("word19"));
  first.Get("old", read);
  second.reset();
  EXPECT_TRUE(first.ContainsTerm("old"));
  storage::PageCache::RestoreMemoryLimit();
}

}  // namespace
}  // namespace retrieval
