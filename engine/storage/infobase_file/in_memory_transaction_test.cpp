/*
 * Tests the nested levels of `CMemTransaction`, its checks of page numbers and its title. The main
 * test applies random steps both to a transaction and to a stack of `Content` objects, where
 * starting a level copies everything, and compares the two regularly. The other tests cover pages
 * that don't belong to the transaction, and titles that reach the master only on request.
 */
#include "engine/storage/infobase_file/in_memory_transaction.h"

#include <gtest/gtest.h>

#include <map>
#include <random>

#include "common/byte_reader_and_writer.h"
#include "common/exception.h"

namespace storage {
namespace {

// The expected state of one level: the number stored at byte 100 of each page, and the addresses
// that were set. An address that is absent here must read as 0.
struct Content {
  std::map<uint32_t, uint32_t> pages;
  std::map<YELLOW_NAME, uint32_t> addresses;
};

uint32_t Read(CTransaction& transaction, uint32_t page) {
  return common::LoadLittleEndian<uint32_t>(transaction.GetPage(page, Intent::kRead).Bytes() + 100);
}

void ExpectSame(CMemTransaction& transaction, const Content& expected) {
  for (auto [page, value] : expected.pages) ASSERT_EQ(Read(transaction, page), value) << "page " << page;
  // These are all the names that the random steps can set, since 1 + value % 4 is between 1 and 4.
  for (YELLOW_NAME name = 1; name < 5; ++name) {
    auto found = expected.addresses.find(name);
    ASSERT_EQ(transaction.GetAddress(name), found == expected.addresses.end() ? 0 : found->second);
  }
}

// Nested levels of changes must have the same effect as a stack of complete copies.
TEST(MemoryTransaction, CommitsAndRollsBackLevels) {
  // The seeds are fixed, so a failure can be repeated. The trace names the seed.
  for (uint32_t seed = 1; seed <= 20; ++seed) {
    SCOPED_TRACE(seed);
    std::mt19937 random(seed);
    CMemTransaction transaction;
    std::vector<Content> levels{{}};
    transaction.StartSubtransaction();
    for (int step = 0; step < 2000; ++step) {
      Content& top = levels.back();
      auto anyPage = [&] { return std::next(top.pages.begin(), random() % top.pages.size()); };
      const uint32_t value = random();
      // Of the 12 cases, three create a page, four change one and two delete one. As creating is
      // more frequent than deleting, pages accumulate.
      switch (random() % 12) {
        case 0:
        case 1:
        case 2: {
          PageHandle page = transaction.NewPage();
          // `NewPage` may reuse a deleted page that still has its old content, so this checks that
          // it was cleared.
          ASSERT_EQ(common::LoadLittleEndian<uint32_t>(page.Bytes() + 100), 0u);
          ASSERT_FALSE(top.pages.contains(page.PageNumber()));
          common::StoreLittleEndian(page.WritableBytes() + 100, value);
          top.pages[page.PageNumber()] = value;
          break;
        }
        case 3:
        case 4:
        case 5:
        case 6:
          if (!top.pages.empty()) {
            auto page = anyPage();
            common::StoreLittleEndian(transaction.GetPage(page->first, Intent::kWrite).WritableBytes() + 100,
                                      value);
            page->second = value;
          }
          break;
        case 7:
        case 8:
          if (!top.pages.empty()) {
            auto page = anyPage();
            // `DeletePage` releases the handle passed to it before it looks at the lock count. A
            // handle kept here would prevent the page from being freed at once.
            transaction.DeletePage(transaction.GetPage(page->first, Intent::kWrite));
            top.pages.erase(page);
          }
          break;
        case 9:
          transaction.SetAddress(1 + value % 4, value);
          top.addresses[1 + value % 4] = value;
          break;
        case 10:
          if (levels.size() < 6) {
            ASSERT_EQ(transaction.StartSubtransaction(), levels.size() + 1);
            // `top` may be invalid once the vector has grown, so the check after the switch uses
            // `levels.back()`.
            levels.push_back(Content(top));
          }
          break;
        case 11:
          if (levels.size() > 1) {
            Content ended = std::move(levels.back());
            levels.pop_back();
            if (value % 2) {
              ASSERT_EQ(transaction.Commit(), levels.size());
              // The ended level began as a full copy of the one below, so after a commit it
              // replaces that one entirely. After a rollback it is simply dropped.
              levels.back() = std::move(ended);
            } else {
              ASSERT_EQ(transaction.Rollback(), levels.size());
            }
          }
          break;
      }
      if (step % 50 == 0) ExpectSame(transaction, levels.back());
    }
    ExpectSame(transaction, levels.back());
  }
}

TEST(MemoryTransaction, RejectsForeignAndDeletedPages) {
  CMemTransaction mine, other;
  mine.StartSubtransaction();
  other.StartSubtransaction();
  const uint32_t foreign = other.NewPage().PageNumber();
  const uint32_t deleted = mine.NewPage().PageNumber();
  // The page was created in this same level and has no saved copy, so it is freed immediately
  // instead of being kept for reuse.
  mine.DeletePage(mine.GetPage(deleted, Intent::kWrite));
  for (uint32_t page : {0u, 1u, foreign, deleted, 0xFFFFFFFFu})
    EXPECT_THROW(mine.GetPage(page, Intent::kRead), common::CException) << page;
}

TEST(MemoryTransaction, UsesTitleOfMasterUntilItIsChanged) {
  // `work` is declared last and therefore destroyed first, while its master still exists.
  CMemTransaction master, work(&master);
  master.StartSubtransaction();
  master.SetTitle("Old");
  work.StartSubtransaction();
  work.StartSubtransaction();
  EXPECT_EQ(work.GetTitle(), "Old");
  work.SetTitle(std::string(200, 'x'));
  // This moves the title to the outer level of `work`, but not yet to the master.
  work.Commit();
  EXPECT_EQ(work.GetTitle(), std::string(127, 'x'));
  EXPECT_EQ(master.GetTitle(), "Old");
  work.CommitInfobaseTitle();
  EXPECT_EQ(master.GetTitle(), std::string(127, 'x'));
}

}  // namespace
}  // namespace storage
