// A transaction reads and changes the pages of an infobase, or pages that exist only in memory. All higher
// layers access pages through this interface.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "common/progress_callbacks.h"
#include "engine/storage/infobase_file/open_mode.h"
#include "engine/storage/infobase_file/page_handle.h"
#include "engine/storage/infobase_file/transaction_callbacks.h"
#include "engine/storage/infobase_file/vhandle.h"

namespace storage {

class CPageFileView;
class LanguageInfo;
class ShareTime;

// A file stores the addresses of its most important pages and records under fixed numbers, so that they can
// be found again. A YELLOW_NAME stands for a page, and a YELLOW_STREAM for a record (stream). Each component
// uses numbers of its own. 0 is not a valid number. A file has space for the addresses of 42 pages and 12
// streams.
using YELLOW_NAME = uint16_t;
using YELLOW_STREAM = uint16_t;

constexpr size_t kMaxTitle = 127;

// Why a page is opened. kReadOnce is like kRead, but the page is not kept in memory, because it won't be
// needed again soon.
enum class Intent { kRead, kWrite, kReadOnce };

struct PageRun {
  uint32_t first = 0;
  uint32_t count = 0;
};

// Interface for objects that must know when the cached pages of a file are outdated.
class CNotifyOfCacheCleanup {
 public:
  virtual ~CNotifyOfCacheCleanup() = default;
  // Called when a reader found a page that is newer than expected.
  virtual void PageCacheNeedsFlushing(CPageFileView& view) = 0;
  // Called when the cache has been updated to a newer version of the file.
  virtual void PageCacheFlushed() = 0;
  // Called after the connection to the file's folder was lost and the file was opened again. `isOurs` is true
  // if all its locks were kept, so that no other program can have changed the file.
  virtual void OnReconnected(bool /*isOurs*/) {}
};

// Changes are made in nested levels. Each level ends either with `Commit`, which passes its changes to the
// next outer level, or with `Rollback`, which undoes them. If the transaction belongs to a file, only the
// outermost commit writes to the file. Handles of pages that were opened for writing must be released before
// their level ends.
//
// Errors are thrown as common::CException. The code TAV_CHANGED means that another program has saved in the
// meantime, so the entire operation must be started again.
class CTransaction {
 public:
  virtual ~CTransaction();
  CTransaction(const CTransaction&) = delete;
  CTransaction& operator=(const CTransaction&) = delete;

  // ---- Levels. These functions return the number of levels that are still open.
  virtual uint16_t StartSubtransaction() = 0;
  virtual uint16_t Commit(common::CompletionProc progress = nullptr, void* user = nullptr) = 0;
  virtual uint16_t Rollback(bool allLevels = false) = 0;
  // Moves the entire content of this transaction to its master, which is the transaction below it.
  virtual uint16_t CommitToParent(engine::CInfobase* infobase, common::CompletionProc progress,
                                  void* user) = 0;
  // Passes the title to the master. This is a separate step of `CommitToParent`, because the title is stored
  // neither in an item nor in a page.
  virtual void CommitInfobaseTitle() {}

  // The version of the file that this transaction sees. Transactions in memory return their number of open
  // levels.
  virtual uint32_t GetVersion() const = 0;
  virtual uint32_t ResetVersion() = 0;

  // ---- Pages.
  virtual PageHandle GetPage(uint32_t pageNumber, Intent intent) = 0;
  virtual PageHandle NewPage() = 0;              // contains only zeros from byte 8 on
  virtual void DeletePage(PageHandle page) = 0;  // the page must have been opened for writing
  // Allocates adjacent new pages, at least one and at most `maxCount`. They contain only zeros.
  virtual PageRun ReservePages(uint32_t maxCount) = 0;
  virtual void CancelPageReservation(PageRun unused) = 0;
  // Returns the number of open handles for this page, including those of other transactions in this program.
  virtual uint32_t GetPageLockCount(const PageHandle& page) const = 0;

  // ---- Addresses of root pages and streams. The getters return 0 or a null handle if an address was never
  // set.
  virtual uint32_t GetAddress(YELLOW_NAME name) const = 0;
  virtual void SetAddress(YELLOW_NAME name, uint32_t page) = 0;
  virtual VHANDLE GetStream(YELLOW_STREAM name) const = 0;
  virtual void SetStream(YELLOW_STREAM name, VHANDLE stream) = 0;  // a null handle doesn't remove the entry
  virtual std::string GetTitle() const = 0;
  virtual void SetTitle(std::string_view title) = 0;  // stores at most 127 characters

  // ---- The right to make changes.
  virtual TAV_OPENTYPE GetAccess() const = 0;
  virtual bool ChangeAccess(TAV_OPENTYPE access) = 0;
  virtual void GetWriteControl() = 0;  // waits for other users; the first change calls this automatically
  virtual void ReleaseWriteControl() = 0;
  virtual void ChangeUserName(std::string_view name) = 0;
  virtual uint16_t GetUserID() const = 0;  // returns 0 if no user is registered

  // ---- Changes by other programs.
  virtual void FlushCache() = 0;
  virtual void AddCacheNotifyClass(CNotifyOfCacheCleanup*) {}
  virtual void RemoveCacheNotifyClass(CNotifyOfCacheCleanup*) {}

  virtual LanguageInfo* GetLanguageInfo() const = 0;
  virtual int64_t GetMyWordCount() = 0;  // number of words in the index
  virtual void UpdateWordCount(int64_t addedWords) = 0;
  virtual std::string GetFilePath() const { return {}; }

  virtual bool IsMemory() const { return false; }
  virtual bool IsShadow() const { return false; }

  // ---- The transaction below this one. For a shadow, this is the transaction of the master infobase. For
  // work in memory, it is the transaction that will receive the changes.
  CTransaction* GetMaster() const { return master_; }
  void SetMaster(CTransaction* master) { master_ = master; }
  // Sets a task that runs in short time slices while pages are read (`ShareTime`). This applies to this
  // transaction and to all masters below it. Returns the previous task.
  ShareTime* SetTimeObj(ShareTime* timeSharing);
  ShareTime* GetTimeObj() const { return timeObject_; }

  TransactionCallbacks* GetCallbacks() const { return callbacks_.get(); }

 protected:
  explicit CTransaction(CTransaction* master) : master_(master) {}
  void CreateServices();  // must be called by the constructor of the derived class
  void DestroyCallbacks() { callbacks_.reset(); }

 private:
  friend class PageHandle;
  virtual void ReleasePage(const PageHandle& page) noexcept = 0;

  CTransaction* master_;
  ShareTime* timeObject_ = nullptr;
  std::unique_ptr<TransactionCallbacks> callbacks_;
};

inline void PageHandle::Release() {
  if (!bytes_) return;
  transaction_->ReleasePage(*this);
  bytes_ = nullptr;
}

}  // namespace storage
