// A transaction on the pages of an infobase, or of a scratch layer in memory above it. All higher rooms read
// and change pages through this interface.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "common/progress.h"
#include "engine/storage/pages/open_type.h"
#include "engine/storage/pages/page_handle.h"
#include "engine/storage/pages/transaction_services.h"
#include "engine/storage/pages/vhandle.h"

namespace storage {

class CPageFileView;
class LanguageInfo;
class ShareTime;

// The numbers under which root pages and streams are found again. Each owner has numbers of its own;
// 0 is none. A file has room for 42 addresses and 12 streams.
using YELLOW_NAME = uint16_t;
using YELLOW_STREAM = uint16_t;

constexpr size_t kMaxTitle = 127;

enum class Intent { kRead, kWrite, kReadOnce };  // kReadOnce: there is no point in keeping the page in memory

struct PageRun {
  uint32_t first = 0;
  uint32_t count = 0;
};

// Hears that the pages of a file in the shared cache are out of date.
class CNotifyOfCacheCleanup {
 public:
  virtual ~CNotifyOfCacheCleanup() = default;
  virtual void PageCacheNeedsFlushing(CPageFileView& view) = 0;  // a page was newer than its reader
  virtual void PageCacheFlushed() = 0;                           // the cache belongs to a newer save now
  // The file was opened again after the connection to its folder broke. `isOurs`: its locks were kept, so
  // that no other program can have changed it.
  virtual void Reconnected(bool /*isOurs*/) {}
};

// Changes are made in levels: each level ends with `Commit`, which hands its changes to the level below, or
// with `Rollback`, which undoes them. Only the outermost commit of a file's transaction writes the file. The
// handles of pages taken for writing are released before their level ends.
//
// Failures are thrown as common::CException; TAV_CHANGED means that another program has saved and the whole
// operation is to be started again.
class CTransaction {
 public:
  virtual ~CTransaction();
  CTransaction(const CTransaction&) = delete;
  CTransaction& operator=(const CTransaction&) = delete;

  // ---- Levels. Each returns the depth that stands afterwards.
  virtual uint16_t StartSubtransaction() = 0;
  virtual uint16_t Commit(common::CompletionProc progress = nullptr, void* user = nullptr) = 0;
  virtual uint16_t Rollback(bool allLevels = false) = 0;
  // Moves everything that this transaction holds into its master.
  virtual uint16_t CommitToParent(engine::CInfobase* infobase, common::CompletionProc progress,
                                  void* user) = 0;
  // Called by `CommitToParent`, for what is no item or page: the title.
  virtual void CommitTitle() {}

  // The commit that this transaction sees, or the depth of one in memory.
  virtual uint32_t GetVersion() const = 0;
  virtual uint32_t ResetVersion() = 0;

  // ---- Pages.
  virtual PageHandle GetPage(uint32_t pageNumber, Intent intent) = 0;
  virtual PageHandle NewPage() = 0;              // all zero from byte 8 on
  virtual void DeletePage(PageHandle page) = 0;  // one that was taken for writing
  // Takes neighbouring new pages, at most `wanted` and at least one. They are zero when first taken.
  virtual PageRun ReservePages(uint32_t maxCount) = 0;
  virtual void CancelPageReservation(PageRun unused) = 0;
  virtual uint32_t GetPageLockCount(const PageHandle& page) const = 0;  // handles of all holders

  // ---- Named roots: 0 or a null handle when never set.
  virtual uint32_t GetAddress(YELLOW_NAME name) const = 0;
  virtual void SetAddress(YELLOW_NAME name, uint32_t page) = 0;
  virtual VHANDLE GetStream(YELLOW_STREAM name) const = 0;
  virtual void SetStream(YELLOW_STREAM name, VHANDLE stream) = 0;  // a null handle keeps the entry
  virtual std::string GetTitle() const = 0;
  virtual void SetTitle(std::string_view title) = 0;  // at most 127 characters

  // ---- The right to change.
  virtual TAV_OPENTYPE GetAccess() const = 0;
  virtual bool ChangeAccess(TAV_OPENTYPE access) = 0;
  virtual void GetWriteControl() = 0;  // waits for other users; taken by the first change anyway
  virtual void ReleaseWriteControl() = 0;
  virtual void ChangeUserName(std::string_view name) = 0;
  virtual uint16_t GetUserID() const = 0;  // 0: none

  // ---- What others change.
  virtual void FlushCache() = 0;
  virtual void AddCacheNotifyClass(CNotifyOfCacheCleanup*) {}
  virtual void RemoveCacheNotifyClass(CNotifyOfCacheCleanup*) {}

  virtual LanguageInfo* GetLanguageInfo() const = 0;
  virtual int64_t GetMyWordCount() = 0;  // indexed words
  virtual void UpdateWordCount(int64_t delta) = 0;
  virtual std::string GetFilePath() const { return {}; }

  virtual bool IsMemory() const { return false; }
  virtual bool IsShadow() const { return false; }

  // ---- The layer below: the infobase that a shadow changes, or the parent of work in memory.
  CTransaction* GetMaster() const { return master_; }
  void SetMaster(CTransaction* master) { master_ = master; }
  // Work that shares this thread runs while pages are read. Set here and in every master; returns the last
  // one.
  ShareTime* SetTimeObj(ShareTime* object);
  ShareTime* GetTimeObj() const { return timeObject_; }

  TransactionServices* GetServices() const { return services_.get(); }

 protected:
  explicit CTransaction(CTransaction* master) : master_(master) {}
  void AttachServices();  // by the constructor of the finished object
  void DetachServices() { services_.reset(); }

 private:
  friend class PageHandle;
  virtual void ReleasePage(const PageHandle& page) noexcept = 0;

  CTransaction* master_;
  ShareTime* timeObject_ = nullptr;
  std::unique_ptr<TransactionServices> services_;
};

inline void PageHandle::Release() {
  if (!bytes_) return;
  transaction_->ReleasePage(*this);
  bytes_ = nullptr;
}

}  // namespace storage
