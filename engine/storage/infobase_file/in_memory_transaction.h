// A transaction whose pages exist only in memory. It is used for temporary data, or for unsaved changes to
// another transaction, its master.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "engine/storage/infobase_file/page_cache.h"
#include "engine/storage/infobase_file/transaction.h"

namespace storage {

// Changes are made in nested levels, each of which can be rolled back. A deleted page can be reused for a new
// page in the same level, because a rollback also restores its old content. The transaction has the same
// language as its master, and also the same title until a different one is set.
class CMemTransaction : public CTransaction {
 public:
  explicit CMemTransaction(CTransaction* master = nullptr);
  ~CMemTransaction() override;

  uint16_t StartSubtransaction() override;
  uint16_t Commit(common::CompletionProc progress = nullptr, void* user = nullptr) override;
  uint16_t Rollback(bool allLevels = false) override;
  uint16_t CommitToParent(engine::CInfobase* infobase, common::CompletionProc progress, void* user) override;
  void CommitInfobaseTitle() override;

  uint32_t GetVersion() const override;  // the number of open levels
  uint32_t ResetVersion() override { return GetVersion(); }

  PageHandle GetPage(uint32_t pageNumber, Intent intent) override;
  PageHandle NewPage() override;
  void DeletePage(PageHandle page) override;
  PageRun ReservePages(uint32_t maxCount) override;
  void CancelPageReservation(PageRun unused) override;
  uint32_t GetPageLockCount(const PageHandle& page) const override;

  uint32_t GetAddress(YELLOW_NAME name) const override;
  void SetAddress(YELLOW_NAME name, uint32_t page) override;
  VHANDLE GetStream(YELLOW_STREAM name) const override;
  void SetStream(YELLOW_STREAM name, VHANDLE stream) override;
  std::string GetTitle() const override;
  void SetTitle(std::string_view title) override;

  TAV_OPENTYPE GetAccess() const override { return kOpenForCreating; }
  bool ChangeAccess(TAV_OPENTYPE) override { return true; }
  void GetWriteControl() override {}
  void ReleaseWriteControl() override {}
  void ChangeUserName(std::string_view) override {}
  uint16_t GetUserID() const override { return 0; }

  void FlushCache() override;
  LanguageInfo* GetLanguageInfo() const override;
  int64_t GetMyWordCount() override { return wordCount_; }
  void UpdateWordCount(int64_t delta) override { wordCount_ += delta; }
  bool IsMemory() const override { return true; }

 private:
  struct Level;

  void ReleasePage(const PageHandle& page) noexcept override;
  Level& GetTopLevel() const;
  bool IsPageOfThisTransaction(PageId page) const;
  const std::string* FindUnsavedTitle() const;
  PageHandle MakeHandle(PageId page, bool writable);

  std::vector<std::unique_ptr<Level>> levels_;
  int64_t wordCount_ = 0;
};

}  // namespace storage
