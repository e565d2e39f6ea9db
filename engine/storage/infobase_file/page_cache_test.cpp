/*
 * Tests the page cache by allocating pages through owners, pinning them with PageLock and
 * comparing the bytes that come back later. Fill values are derived from a page's index or key, or
 * noted in a map, so a page that was lost or mixed up in the swap file or a saver is noticed. The
 * limits are shared by the whole process, so tests that change them must restore them.
 */
#include "engine/storage/infobase_file/page_cache.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>
#include <map>
#include <random>

#include "engine/storage/infobase_file/page_cache_limits.h"
#include "platform/test_seed.h"

namespace storage {
namespace {

// The temporary lock lives until the end of the statement, so the page stays pinned while memset
// writes to it.
void Fill(PageId page, uint8_t value) {
  memset(PageLock(page).Bytes(), value, kPageSize);
}
bool IsFilled(PageId page, uint8_t value) {
  PageLock lock(page);
  return std::all_of(lock.Bytes(), lock.Bytes() + kPageSize, [&](uint8_t byte) { return byte == value; });
}

class SmallMemory : public testing::Test {
 protected:
  void SetUp() override { PageCache::SetMemoryLimit(64 * kPageSize, true); }
  void TearDown() override { PageCache::RestoreMemoryLimit(); }
};

TEST(PageCacheTest, LockingUnknownPageReturnsNull) {
  PageOwner owner(PageKind::kWork);
  PageId page = owner.Allocate();
  EXPECT_TRUE(IsFilled(page, 0));
  PageCache::Free(page);
  for (PageId id : {0u, 1u, page, 4000000000u}) {
    EXPECT_EQ(PageCache::Lock(id), nullptr) << id;
    EXPECT_EQ(PageCache::GetOwner(id), nullptr) << id;
  }
}

TEST(PageCacheTest, FindsPagesByKey) {
  const uint32_t seed = platform::GetTestSeed();
  SCOPED_TRACE(seed);
  std::mt19937 random(seed);
  PageOwner owner(PageKind::kRead);
  std::map<uint32_t, uint8_t> expected;
  for (int i = 0; i < 50000; ++i) {
    const uint32_t key = 1 + random() % 3000;
    // Six of eight steps add a missing key and one removes a key. Only about one in 800 frees a
    // group, so the table can fill up in between.
    switch (random() % 8) {
      case 0:
        if (PageId page = owner.Find(key)) owner.RemoveKey(page);
        expected.erase(key);
        break;
      case 1:
        if (random() % 100 != 0) break;
        // Only the low byte of the key is passed. For key 300 it is 44, so the pages with keys 44,
        // 300, 556 and so on are freed.
        owner.FreePagesByKey(static_cast<uint8_t>(key));
        std::erase_if(expected, [&](auto& entry) { return entry.first % 256 == key % 256; });
        break;
      default:
        if (owner.Find(key)) break;
        PageLock page(owner.Allocate());
        page.Bytes()[7] = expected[key] = static_cast<uint8_t>(random());
        owner.SetKey(page.Id(), key);
    }
  }
  // The counts agree only if an unlocked page that loses its key is freed as well.
  EXPECT_EQ(owner.GetPageCount(), expected.size());
  for (uint32_t key = 1; key <= 3000; ++key) {
    PageId page = owner.Find(key);
    ASSERT_EQ(page != 0, expected.contains(key)) << key;
    if (page) {
      EXPECT_EQ(PageLock(page).Bytes()[7], expected[key]);
    }
  }
}

TEST(PageCacheTest, KeepsPageWithoutKeyWhileItIsLocked) {
  PageOwner owner(PageKind::kRead);
  PageLock page(owner.Allocate());
  owner.SetKey(page.Id(), 300);
  const PageId id = page.Id();
  owner.FreePagesByKey(300 % 256);
  EXPECT_EQ(owner.Find(300), 0u);
  page.Bytes()[0] = 1;
  // The temporary takes over the lock and is destroyed at the end of the statement. Only then may
  // the page without a key disappear.
  PageLock() = std::move(page);
  EXPECT_EQ(PageCache::GetOwner(id), nullptr);
}

TEST_F(SmallMemory, RestoresPagesFromSwapFile) {
  PageOwner owner(PageKind::kWork);
  PageLock held(owner.Allocate());
  const uint8_t* address = held.Bytes();
  std::vector<PageId> pages;
  // The limit is 64 pages, so most of these must go to the swap file. As 7 is odd, 256 consecutive
  // pages get different fill values.
  for (int i = 0; i < 1000; ++i) {
    pages.push_back(owner.Allocate());
    Fill(pages.back(), static_cast<uint8_t>(i * 7));
  }
  EXPECT_GT(PageCache::GetSwappedBytes(), 900 * kPageSize);
  EXPECT_LE(PageCache::GetMemoryUsed(), std::max(64 * kPageSize, PageCache::GetMinimumCacheBytes()));
  for (int i = 999; i >= 0; --i) ASSERT_TRUE(IsFilled(pages[i], static_cast<uint8_t>(i * 7))) << i;
  // A locked page must keep its address, because its holder uses the raw pointer. This call adds
  // another lock, which Unlock has to balance.
  EXPECT_EQ(PageCache::Lock(held.Id()), address);
  PageCache::Unlock(held.Id());
  PageLock() = std::move(held);
  owner.FreePages();
  EXPECT_EQ(PageCache::GetSwappedBytes(), 0u);
}

TEST(PageCacheTest, SwapsOutPagesOfLargeEdit) {
  const uint64_t before = PageCache::GetMemoryUsed(), most = ReadCacheLimits().maximumWork;
  PageOwner owner(PageKind::kWork);
  std::vector<PageId> pages;
  for (uint64_t i = 0; i < 2 * most; ++i) {
    pages.push_back(owner.Allocate());
    // The position of the 1 depends on the index, so a page that comes back with its neighbour's
    // content fails the check below.
    PageLock(pages.back()).Bytes()[i % kPageSize] = 1;
  }
  EXPECT_LE(PageCache::GetMemoryUsed(), before + most * kPageSize);
  for (uint64_t i = 0; i < pages.size(); ++i) ASSERT_EQ(PageLock(pages[i]).Bytes()[i % kPageSize], 1) << i;
}

// Keeps saved pages in memory. If `fails` is true, saving fails.
struct FakeSaver : PageSaver {
  void SavePage(PageId page, uint32_t key) override {
    if (fails) throw 1;
    PageLock lock(page);
    saved[key].assign(lock.Bytes(), lock.Bytes() + kPageSize);
  }
  std::map<uint32_t, std::vector<uint8_t>> saved;
  bool fails = false;
};

TEST_F(SmallMemory, SavesPagesOfNewFilesBeforeDroppingThem) {
  PageCache::ShrinkToMinimum();
  FakeSaver saver;
  PageOwner owner(PageKind::kSaved, &saver);
  const uint32_t count = static_cast<uint32_t>(PageCache::GetMinimumCacheBytes() / kPageSize + 100);
  auto add = [&](uint32_t key) {
    PageLock page(owner.Allocate());
    page.Bytes()[9] = static_cast<uint8_t>(key);
    owner.SetKey(page.Id(), key);
  };
  for (uint32_t key = 1; key <= count; ++key) add(key);
  // The cache was shrunk to its minimum, so nearly all of the 100 pages beyond it must have been
  // saved.
  EXPECT_GE(saver.saved.size(), 99u);
  for (uint32_t key = 1; key <= count; ++key) {
    PageId page = owner.Find(key);
    ASSERT_NE(page != 0, saver.saved.contains(key)) << key;
    EXPECT_EQ(page ? PageLock(page).Bytes()[9] : saver.saved[key][9], static_cast<uint8_t>(key));
  }
  saver.fails = true;
  const size_t pages = owner.GetPageCount();
  EXPECT_ANY_THROW(add(count + 1));
  saver.fails = false;
  // The page that could not be saved stays in the cache, and the new page is counted too.
  EXPECT_EQ(owner.GetPageCount(), pages + 1) << "a page that could not be saved is lost";
  PageCache::RestoreCacheSize();
}

TEST(PageCacheTest, RestoresImagesLevelByLevel) {
  PageOwner first(PageKind::kWork), second(PageKind::kWork), third(PageKind::kWork);
  PageId page = first.Allocate();
  Fill(page, 1);
  // The old bytes stay with the first owner, and the page passes to the second. After the third
  // Fill, the three levels hold 1, 2 and 3.
  PageCache::SavePageCopy(page, second);
  Fill(page, 2);
  PageCache::SavePageCopy(page, third);
  Fill(page, 3);
  EXPECT_EQ(PageCache::GetOwner(page), &third);

  PageCache::RestorePageCopy(page);
  EXPECT_EQ(PageCache::GetOwner(page), &second);
  EXPECT_TRUE(IsFilled(page, 2));

  PageCache::SavePageCopy(page, third);
  Fill(page, 4);
  PageCache::CommitPageChanges(page, second);  // this is what happens when a level is committed
  EXPECT_EQ(third.GetPageCount(), 0u);
  EXPECT_EQ(second.GetPageCount(), 1u);
  EXPECT_TRUE(IsFilled(page, 4));

  // The commit replaced the 2 of the second level by 4, so a single restore leads straight back to
  // 1.
  PageCache::RestorePageCopy(page);
  EXPECT_TRUE(IsFilled(page, 1));
  EXPECT_FALSE(PageCache::HasPageCopy(page));
  EXPECT_EQ(first.GetPageCount(), 1u);
  EXPECT_EQ(second.GetPageCount(), 0u);
}

TEST(CacheLimitsTest, DependOnMemoryAndSettings) {
  const uint64_t small = 65536;  // number of pages in 256 MB
  // The defaults are 80%, 50%, 1% and 0.5% of the machine's pages, rounded down: 52428.8 becomes
  // 52428.
  PageCacheLimits limits = ComputeCacheLimits(small, {});
  EXPECT_EQ(limits.memory, 52428u);
  EXPECT_EQ(limits.maximumWork, 32768u);
  EXPECT_EQ(limits.minimumRead, 655u);
  EXPECT_EQ(limits.minimumSaved, 327u);
  const uint64_t large = uint64_t{64} << 18;
  EXPECT_EQ(ComputeCacheLimits(large, {}).memory, uint64_t{1} << 18);
  CacheSettings settings;
  settings.maxRAMUsage = large / 2;
  EXPECT_EQ(ComputeCacheLimits(large, settings).memory, large / 2);
  // An old setting that was stored when the limit was higher.
  settings.maxCache = large;
  EXPECT_EQ(ComputeCacheLimits(large, settings).maximumCache, large / 4);
  // Zero counts as a given value, not as a missing one, so the lower bound of 256 pages applies
  // instead of the default.
  settings.maxRAMUsage = 0;
  EXPECT_EQ(ComputeCacheLimits(large, settings).memory, 256u);
}

}  // namespace
}  // namespace storage
