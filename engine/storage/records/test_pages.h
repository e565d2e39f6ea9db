// A transaction in memory for tests, which keeps track of all existing pages.
#pragma once

#include <gtest/gtest.h>

#include <set>

#include "engine/storage/infobase_file/in_memory_transaction.h"
#include "engine/storage/records/btree_checker.h"

namespace storage {

class TestPages : public CMemTransaction {
 public:
  // If `creating` is true, records are stored as in a file that is being created.
  explicit TestPages(bool creating = false) : creating_(creating) { StartSubtransaction(); }

  PageHandle NewPage() override {
    PageHandle page = CMemTransaction::NewPage();
    live_.insert(page.PageNumber());
    return page;
  }
  void DeletePage(PageHandle page) override {
    live_.erase(page.PageNumber());
    CMemTransaction::DeletePage(std::move(page));
  }
  PageRun ReservePages(uint32_t maxCount) override {
    PageRun run = CMemTransaction::ReservePages(maxCount);
    for (uint32_t i = 0; i < run.count; ++i) live_.insert(run.first + i);
    return run;
  }
  void CancelPageReservation(PageRun run) override {
    CMemTransaction::CancelPageReservation(run);
    for (uint32_t i = 0; i < run.count; ++i) live_.erase(run.first + i);
  }
  bool IsMemory() const override { return !creating_; }
  std::string GetFilePath() const override { return "laws.nfo"; }

  const std::set<uint32_t>& GetLivePages() const { return live_; }

  // Expects that the checker has found no problems, and that it has seen all existing pages.
  void ExpectValid(const BtreeChecker& checker) const {
    EXPECT_EQ(checker.Problems(), std::vector<std::string>());
    std::set<uint32_t> seen;
    for (const auto& [page, kind] : checker.Pages()) seen.insert(page);
    EXPECT_EQ(seen, live_);
  }

 private:
  bool creating_;
  std::set<uint32_t> live_;
};

}  // namespace storage
