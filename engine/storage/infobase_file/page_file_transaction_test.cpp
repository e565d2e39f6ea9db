/*
 * Runs page file transactions against real files in a test folder and compares the pages with
 * expected values kept in ordinary containers. A test gets a view from `Create` or `Connect`,
 * hands it to a transaction and starts a subtransaction before it changes pages. Nested
 * subtransactions form levels, and the file is saved when the outermost one is committed. Random
 * numbers come from fixed seeds, so a failing sequence can be repeated.
 */
#include "engine/storage/infobase_file/page_file_transaction.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <map>
#include <random>
#include <set>

#include "common/exception.h"
#include "engine/storage/infobase_file/page_file_view.h"
#include "engine/storage/infobase_file/test_values.h"
#include "platform/test_folder.h"
#include "platform/test_process.h"

namespace storage {
namespace {

constexpr YELLOW_NAME kRoot = 1;

// The destructor clears the callbacks factory because it is a global setting and would otherwise
// outlive the test.
class PageFileTransactionTest : public platform::TestFolder {
 protected:
  PageFileTransactionTest() { TestValues::Install(); }
  ~PageFileTransactionTest() override { SetTransactionCallbacksFactory(nullptr); }

  // Creates an infobase and saves it for the first time.
  void Make(const std::string& name) {
    CPageFileView& view = CPageFileView::Create(name, kInfobaseFile, "Title", "ENU");
    // `Connect` refuses a view that is still open for creating. Tests that open the file after
    // `Make` therefore rely on the connection ending together with this transaction.
    CPageFileTransaction first(view, nullptr, {"Maker", kOpenForCreating, false, true});
    first.StartSubtransaction();
    first.SetStream(3, {});
    first.Commit();
  }
};

uint32_t Read(CTransaction& transaction, uint32_t page) {
  return common::LoadLittleEndian<uint32_t>(transaction.GetPage(page, Intent::kRead).Bytes() + 100);
}
// Needs a handle that was requested for writing, or a new page. The value goes to byte 100, where
// `Read` expects it.
void Write(const PageHandle& page, uint32_t value) {
  common::StoreLittleEndian<uint16_t>(page.WritableBytes(), 7);
  common::StoreLittleEndian(page.WritableBytes() + 100, value);
}

TEST_F(PageFileTransactionTest, KeepsNewFileOnlyIfItWasSaved) {
  {
    CPageFileView& view = CPageFileView::Create("a.tav", kInfobaseFile, "Title", "ENU");
    // This fails, because the file is already open.
    EXPECT_THROW(CPageFileView::Create("a.tav", kInfobaseFile, "", ""), common::CException);
    // This was the only connection, so the view deletes itself and must not be used any more.
    // Nothing was saved, so the view is still marked as new and takes its file with it.
    view.Disconnect(kOpenForCreating);
  }
  EXPECT_FALSE(std::filesystem::exists("a.tav"));
  Make("a.tav");
  EXPECT_TRUE(std::filesystem::exists("a.tav"));
  CPageFileView& view = CPageFileView::Connect("a.tav", kInfobaseFile, kOpenForEditing);
  EXPECT_EQ(view.GetTitle(), "Title");
  EXPECT_EQ(view.GetAccess(), kOpenForEditing);
  // `Find` compares files rather than path texts, so another spelling leads to the same view. It
  // now has two connections, and the weaker one doesn't lower the access.
  EXPECT_EQ(&CPageFileView::Connect("./a.tav", kInfobaseFile, kOpenForReading), &view);
  // The connection for editing remains, so the view survives. The next call removes the last one
  // and returns true.
  EXPECT_FALSE(view.Disconnect(kOpenForReading));
  EXPECT_TRUE(view.Disconnect(kOpenForEditing));
  // No control file with the same stem may be left next to the infobase after the last connection
  // has ended.
  for (auto& file : std::filesystem::directory_iterator("."))
    EXPECT_TRUE(file.path().stem() != "a" || file.path().extension() == ".tav") << file;
}

// Reads pages in a file that is larger than the cache. The cache reads several adjacent pages in advance.
// Before this, it may have to write changed pages of the same file to free memory. If it read the file first,
// it would get their outdated content.
TEST_F(PageFileTransactionTest, ReadsLatestPagesOfNewFileLargerThanMemory) {
  PageCache::SetMemoryLimit(0, true);
  CPageFileView& view = CPageFileView::Create("a.tav", kInfobaseFile, "Title", "ENU");
  CPageFileTransaction transaction(view, nullptr, {"Maker", kOpenForCreating, false, true});
  transaction.StartSubtransaction();
  std::vector<std::pair<uint32_t, uint32_t>> pages;
  while (pages.size() < 3000) {
    const PageHandle page = transaction.NewPage();
    Write(page, 0);
    pages.emplace_back(page.PageNumber(), 0);
  }
  std::mt19937 random(1);
  for (int round = 0; round < 10; ++round) {
    for (auto& [page, value] : pages) {
      ASSERT_EQ(Read(transaction, page), value) << round;
      // This is a reference, so the increment below updates the expected value together with the
      // page. The chosen page may come later in the same round, which then checks a very recent
      // change.
      auto& other = pages[random() % pages.size()];
      Write(transaction.GetPage(other.first, Intent::kWrite), ++other.second);
    }
  }
  PageCache::RestoreMemoryLimit();
}

TEST_F(PageFileTransactionTest, NewFileReusesFreedPagesFirst) {
  CPageFileView& view = CPageFileView::Create("a.tav", kInfobaseFile, "", "ENU");
  CPageFileTransaction transaction(view, nullptr, {"Maker", kOpenForCreating, false, true});
  transaction.StartSubtransaction();
  std::vector<uint32_t> pages;
  while (pages.size() < 60) {
    const PageHandle page = transaction.NewPage();
    Write(page, 1);
    pages.push_back(page.PageNumber());
  }
  std::set<uint32_t> free;
  // Frees the pages at indexes 10 to 20 and 22 to 39, 29 in total. The page at index 21 stays in
  // use and separates the two groups.
  for (size_t i = 10; i < 40; i += i == 20 ? 2 : 1) {
    transaction.DeletePage(transaction.GetPage(pages[i], Intent::kWrite));
    free.insert(pages[i]);
  }
  while (!free.empty()) {
    const PageRun run = transaction.ReservePages(8);
    // A run may be shorter than requested, but an empty one would make this loop endless.
    ASSERT_GE(run.count, 1u);
    ASSERT_LE(run.count, 8u);
    for (uint32_t page = run.first; page < run.first + run.count; ++page) {
      // `erase` returns 1 only for a page that was freed and has not been handed out since. This
      // detects both duplicates and pages taken from the end of the file too early.
      ASSERT_EQ(free.erase(page), 1u) << page;
      // The page contained 1 before it was deleted. A reused page must not show its old content.
      ASSERT_EQ(Read(transaction, page), 0u);
      Write(transaction.GetPage(page, Intent::kWrite), 2);
    }
  }
  // All freed pages are in use again, so now the file has to grow.
  EXPECT_GT(transaction.ReservePages(1).first, pages.back());
}

// Random sequences of levels, saves and reopening must have the same effect as a stack of complete copies.
// The file must not contain many more pages than were needed at the same time.
TEST_F(PageFileTransactionTest, CommitsAndRollsBackLevels) {
  for (uint32_t seed = 1; seed <= 10; ++seed) {
    SCOPED_TRACE(seed);
    std::mt19937 random(seed);
    const std::string name = std::to_string(seed) + ".tav";
    Make(name);
    using Content = std::map<uint32_t, uint32_t>;
    // The content after the last complete save. Each round must find exactly this, even if the
    // round before ended without saving.
    Content saved;
    size_t maxPages = 0;
    for (int round = 0; round < 20; ++round) {
      CPageFileView& view =
          CPageFileView::Connect(name, kInfobaseFile, random() % 2 ? kOpenForEditing : kOpenWithoutItemLocks);
      // `Connect` counts the connection under the access that was really granted, so the
      // transaction gets this value instead of the requested one.
      CPageFileTransaction transaction(view, nullptr, {"User", view.GetAccess(), false, true});
      for (auto [page, value] : saved) ASSERT_EQ(Read(transaction, page), value);
      transaction.StartSubtransaction();
      // One complete copy per open subtransaction, with the innermost last. The size must always
      // match the number of levels in the transaction.
      std::vector<Content> levels{saved};
      for (int step = 0; step < 200; ++step) {
        Content& top = levels.back();
        const uint32_t value = random();
        // Must not be called when `top` is empty, because the remainder of a division by zero is
        // undefined.
        auto any = [&] { return std::next(top.begin(), random() % top.size()); };
        switch (random() % 8) {
          case 0:
          case 1: {
            PageHandle page = transaction.NewPage();
            ASSERT_EQ(Read(transaction, page.PageNumber()), 0u);
            // Fails if the transaction hands out a page that is still in use.
            ASSERT_TRUE(top.emplace(page.PageNumber(), value).second);
            Write(page, value);
            break;
          }
          case 2:
          case 3:
            if (!top.empty()) {
              auto page = any();
              Write(transaction.GetPage(page->first, Intent::kWrite), page->second = value);
            }
            break;
          case 4:
            if (!top.empty()) {
              auto page = any();
              // Uses the iterator before `erase` invalidates it.
              transaction.DeletePage(transaction.GetPage(page->first, Intent::kWrite));
              top.erase(page);
            }
            break;
          case 5: {
            // Reserves one to five pages, keeps the first and returns the others. If `value % 5`
            // is 3, four pages are reserved and three are cancelled, starting at `run.first + 1`.
            const PageRun run = transaction.ReservePages(1 + value % 5);
            ASSERT_EQ(run.count, 1 + value % 5);
            Write(transaction.GetPage(run.first, Intent::kWrite), value);
            ASSERT_TRUE(top.emplace(run.first, value).second);
            transaction.CancelPageReservation({run.first + 1, run.count - 1});
            break;
          }
          case 6:
            if (levels.size() < 4) {
              transaction.StartSubtransaction();
              levels.push_back(Content(top));
            }
            break;
          case 7:
            // The outermost level stays open during the steps. It is committed or abandoned only
            // at the end of the round.
            if (levels.size() > 1) {
              Content ended = std::move(levels.back());
              levels.pop_back();
              // An odd value means commit, so the outer level takes over the content of the ended
              // one. After a rollback, the outer copy stays as it was. Both calls return the
              // number of levels that are still open, for example 2 after ending the third.
              if (value % 2) levels.back() = std::move(ended);
              ASSERT_EQ(value % 2 ? transaction.Commit() : transaction.Rollback(), levels.size());
            }
            break;
        }
        // Uses `levels.back()` again, because starting or ending a level may have invalidated
        // `top`.
        maxPages = std::max(maxPages, levels.back().size());
      }
      for (auto [page, value] : levels.back()) ASSERT_EQ(Read(transaction, page), value);
      // Saves in about three of four rounds. Each inner commit replaces the next outer content, so
      // the copy below the last one is dropped. When `Commit` returns 0, only the saved content is
      // left. Otherwise the transaction is destroyed with open levels, and `saved` must still be
      // valid.
      if (random() % 4) {
        while (transaction.Commit() != 0) levels.erase(levels.end() - 2);
        saved = levels.back();
      }
    }
    CPageFileView& view = CPageFileView::Connect(name, kInfobaseFile, kOpenForReading);
    // `maxPages` counts only pages that the test filled, so the limit leaves room for others.
    EXPECT_LE(view.GetFileSizeInPages(), maxPages + 60);
    // Counts pages behind the logical end of the file. With 300 logical pages, 4 + 1 = 5 are
    // allowed. If the file were too short, the unsigned result would wrap to a huge number and
    // fail the check below.
    const uint64_t spare = std::filesystem::file_size(name) / kPageSize - view.GetFileSizeInPages();
    EXPECT_LE(spare, 4 + view.GetFileSizeInPages() / 256);
    view.Disconnect(kOpenForReading);
  }
}

// Changes more pages than fit into memory. Pages of a new file are written to the file before the save. Pages
// of an existing file are moved to the swap file.
TEST_F(PageFileTransactionTest, ChangesMorePagesThanFitIntoMemory) {
  const uint64_t limit = PageCache::GetMemoryLimit();
  PageCache::SetMemoryLimit(300 * kPageSize, true);
  std::mt19937 random(1);
  std::map<uint32_t, uint32_t> expected;
  // Works on `expected`, which both transactions share, so the second one starts with the pages of
  // the first. A failed assertion only leaves this lambda, which is why the callers check for
  // fatal failures.
  auto change = [&](CTransaction& transaction) {
    transaction.StartSubtransaction();
    for (uint32_t step = 0; step < 4000; ++step) {
      const uint32_t value = random();
      auto any = expected.empty() ? expected.end() : std::next(expected.begin(), value % expected.size());
      // The order of the tests matters: 21 creates a page although it is divisible by 7, 14
      // deletes one, and 10 changes one. Creation is more frequent than deletion, so the number of
      // pages grows.
      if (any == expected.end() || value % 3 == 0) {
        const PageHandle page = transaction.NewPage();
        ASSERT_EQ(Read(transaction, page.PageNumber()), 0u);
        Write(page, expected[page.PageNumber()] = value);
      } else if (value % 7 == 0) {
        transaction.DeletePage(transaction.GetPage(any->first, Intent::kWrite));
        expected.erase(any);
      } else {
        ASSERT_EQ(Read(transaction, any->first), any->second);
        Write(transaction.GetPage(any->first, Intent::kWrite), any->second = value);
      }
    }
    transaction.Commit();
  };
  {
    CPageFileView& view = CPageFileView::Create("a.tav", kInfobaseFile, "", "ENU");
    CPageFileTransaction first(view, nullptr, {"Maker", kOpenForCreating, false, true});
    ASSERT_NO_FATAL_FAILURE(change(first));
    // Makes sure that the test really used at least twice the 300 pages that fit into memory.
    EXPECT_GT(expected.size(), 600u);
  }
  {
    CPageFileView& view = CPageFileView::Connect("a.tav", kInfobaseFile, kOpenForEditing);
    CPageFileTransaction transaction(view, nullptr, {"User", kOpenForEditing, false, true});
    ASSERT_NO_FATAL_FAILURE(change(transaction));
    for (auto [page, value] : expected) ASSERT_EQ(Read(transaction, page), value);
  }
  PageCache::SetMemoryLimit(limit, true);
}

TEST_F(PageFileTransactionTest, ReportsProgressOfSave) {
  Make("a.tav");
  CPageFileTransaction transaction(CPageFileView::Connect("a.tav", kInfobaseFile, kOpenForEditing), nullptr,
                                   {"User", kOpenForEditing, false, true});
  transaction.StartSubtransaction();
  for (int i = 0; i < 200; ++i) Write(transaction.NewPage(), 1);
  std::vector<uint32_t> reported;
  // The callback has no captures and gets the vector through the pointer passed as the last
  // argument.
  transaction.Commit(
      [](void* user, uint32_t percent, const char*) {
        static_cast<std::vector<uint32_t>*>(user)->push_back(percent);
        return 1;
      },
      &reported);
  // A percentage may be repeated, but must never decrease.
  EXPECT_TRUE(std::is_sorted(reported.begin(), reported.end()));
  for (uint32_t percent : {1, 2, 41, 80, 81, 85, 95, 99})
    EXPECT_NE(std::find(reported.begin(), reported.end(), percent), reported.end()) << percent;
}

// If another program saves while a transaction is reading, the transaction gets the error TAV_CHANGED. After
// that, it sees the new state.
TEST_F(PageFileTransactionTest, ReadersStartAgainAfterSave) {
  Make("a.tav");
  platform::TestProcess writer({[] {
    CPageFileTransaction transaction(CPageFileView::Connect("a.tav", kInfobaseFile, kOpenForEditing), nullptr,
                                     {"Writer", kOpenForEditing, false, true});
    transaction.StartSubtransaction();
    const uint32_t known = transaction.GetAddress(kRoot);
    // The first run finds no address, creates the page and stores 1. Later runs find the page and
    // store its number plus 1.
    const PageHandle page = known ? transaction.GetPage(known, Intent::kWrite) : transaction.NewPage();
    Write(page, known + 1);
    transaction.SetAddress(kRoot, page.PageNumber());
    transaction.Commit();
    return static_cast<int>(page.PageNumber());
  }});
  const uint32_t page = writer.RunStep(0);
  CPageFileTransaction reader(CPageFileView::Connect("a.tav", kInfobaseFile, kOpenForReading), nullptr,
                              {"Reader", kOpenForReading, false, true});
  EXPECT_EQ(reader.GetUserID(), 0);
  writer.RunStep(0);
  // Returns the code of the exception, or 0 if there was none.
  auto code = [](auto&& run) {
    try {
      run();
    } catch (const common::CException& error) {
      return error.GetCode();
    }
    return 0;
  };
  // The second run of the writer has made the loaded state outdated. The failed read also loads
  // the new state, so the same read succeeds on the next line.
  EXPECT_EQ(code([&] { Read(reader, page); }), 7);
  EXPECT_EQ(Read(reader, page), page + 1);

  // The same error occurs when a change is based on pages that were read before the other save.
  EXPECT_TRUE(reader.ChangeAccess(kOpenForEditing));
  reader.StartSubtransaction();
  Read(reader, page);
  // Saves the same value again. Even so, the reader's state counts as outdated, because the save
  // matters and not the content.
  writer.RunStep(0);
  EXPECT_EQ(code([&] { reader.GetPage(page, Intent::kWrite); }), 7);
  // The failed subtransaction was based on the old state, so it is ended before the change is
  // tried again.
  reader.Rollback();
  reader.StartSubtransaction();
  Write(reader.GetPage(page, Intent::kWrite), 5);
  reader.Commit();
  EXPECT_EQ(Read(reader, page), 5u);
}

}  // namespace
}  // namespace storage
