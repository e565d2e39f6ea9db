// The transaction with which one user reads and changes a page file.
#pragma once

#include <algorithm>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "engine/storage/infobase_file/backup_file.h"
#include "engine/storage/infobase_file/page_allocator.h"
#include "engine/storage/infobase_file/page_file_view.h"
#include "engine/storage/infobase_file/record_and_field_locks.h"
#include "engine/storage/infobase_file/transaction.h"

namespace storage {

// Pages are read from a cache that all transactions of this process share (`CachedPageFile`). Before a page
// is changed for the first time, the transaction creates a private copy of the page, and writes the old
// content to the user's undo file.
//
// Only the outermost commit changes the file itself. The order in which it writes guarantees that the file is
// either in the old or in the new state after any crash (page_file_saving.cpp). If this commit throws, the
// changes are lost and the file is in the old state. The user keeps the item locks until the next outermost
// level ends. If even the old state could not be restored, the transaction can no longer be used: `HasFailed`
// returns true, and every later call throws.
//
// In a new file that has never been saved, inner levels can't be rolled back, and pages may be written to the
// file at any time. If the file can't be completed, it is deleted.
class CPageFileTransaction : public CTransaction, private CNotifyOfCacheCleanup, private PageSaver {
 public:
  struct Options {
    std::string userName;
    TAV_OPENTYPE openType = kOpenForEditing;
    bool internal = false;  // for reading only; no user is registered
    // If true, the destructor also ends a connection to the view: it calls `CPageFileView::Disconnect` with
    // the open type of the transaction.
    bool disconnect = false;
  };
  CPageFileTransaction(CPageFileView& view, CTransaction* master, const Options& options);
  ~CPageFileTransaction() override;

  uint16_t StartSubtransaction() override;
  uint16_t Commit(common::CompletionProc progress = nullptr, void* user = nullptr) override;
  uint16_t Rollback(bool allLevels = false) override;
  uint16_t CommitToParent(engine::CInfobase* infobase, common::CompletionProc progress, void* user) override;

  uint32_t GetVersion() const override { return version_; }
  uint32_t ResetVersion() override { return version_ = view_.GetVersion(); }
  // Returns the version number that the next save will have, unless somebody else saves first. Data that is
  // stored until then is marked with this number.
  uint32_t GetNextVersion() const { return std::max(view_.GetVersion() + 1, minNextVersion_); }
  void SetMinNextVersion(uint32_t version) { minNextVersion_ = version; }
  // Sets the version of a new file. Call this after the first page has been changed.
  void SetVersion(uint32_t version) { version_ = minNextVersion_ = version; }

  PageHandle GetPage(uint32_t pageNumber, Intent intent) override;
  PageHandle NewPage() override;
  void DeletePage(PageHandle page) override;
  PageRun ReservePages(uint32_t maxCount) override;
  void CancelPageReservation(PageRun unused) override;
  uint32_t GetPageLockCount(const PageHandle& page) const override;

  uint32_t GetAddress(YELLOW_NAME name) const override { return GetRoots().GetAddress(name); }
  void SetAddress(YELLOW_NAME name, uint32_t page) override;
  VHANDLE GetStream(YELLOW_STREAM name) const override { return GetRoots().GetStream(name); }
  void SetStream(YELLOW_STREAM name, VHANDLE stream) override;
  std::string GetTitle() const override;
  void SetTitle(std::string_view title) override;

  TAV_OPENTYPE GetAccess() const override { return openType_; }
  bool ChangeAccess(TAV_OPENTYPE access) override;
  void GetWriteControl() override;
  // Releases the right to save. Does nothing if there are unsaved changes: the right is then released at the
  // end of the outermost level.
  void ReleaseWriteControl() override;
  bool HasFailed() const { return hasFailed_ || view_.IsInheritedFromParentProcess(); }
  void ChangeUserName(std::string_view name) override;
  uint16_t GetUserID() const override { return user_; }

  void FlushCache() override;
  void AddCacheNotifyClass(CNotifyOfCacheCleanup* object) override { view_.AddCacheNotifyClass(object); }
  void RemoveCacheNotifyClass(CNotifyOfCacheCleanup* object) override {
    view_.RemoveCacheNotifyClass(object);
  }

  LanguageInfo* GetLanguageInfo() const override { return view_.GetLanguageInfo(); }
  int64_t GetMyWordCount() override;
  void UpdateWordCount(int64_t delta) override;
  std::string GetFilePath() const override { return view_.GetPath(); }
  bool IsShadow() const override { return view_.IsShadow(); }

  CPageFileView& GetView() const { return view_; }
  // Lists these item locks, which the user has just taken, in the user's undo file. They are released when
  // the current level is rolled back, or when the outermost level ends. If this program crashes, another
  // program finds them in the undo file and releases them.
  void BackUpItemLocks(const LoggedItemLocks& locks);

 private:
  struct Level;
  class Report;

  void ReleasePage(const PageHandle& page) noexcept override;
  void PageCacheNeedsFlushing(CPageFileView&) override {}
  void PageCacheFlushed() override;
  void OnReconnected(bool isOurs) override;
  void SavePage(PageId page, uint32_t pageNumber) override;

  // Pages. If several levels contain a private copy of the same page, the innermost one is used.
  Level& GetTopLevel();
  PageId FindPrivateCopy(uint32_t pageNumber) const;
  PageLock GetPrivateCopy(uint32_t pageNumber);
  PageId AllocatePrivateCopy(uint32_t pageNumber);
  PageLock ReadSharedPage(uint32_t pageNumber);
  PageHandle MakeHandle(uint32_t pageNumber, PageLock page, bool writable);
  const RootPageTable& GetRoots() const;

  // Levels.
  uint16_t GetDepth() const { return static_cast<uint16_t>(levels_.size() + levelsWithoutRollback_); }
  void CheckHasNotFailed() const;
  bool HasUnsavedChanges() const;
  void PrepareToWrite();
  void SetWriteControl(bool hasWriteControl) noexcept;
  void EndInnerLevel(bool commit);
  void DropAllLevels() noexcept;

  // Saving.
  void Save(const Report& report);
  void SaveChanges(const Report& report);
  void SaveNewFile(const Report& report);
  bool ChangesOnePageOfLockFile();
  void LogLockFile();
  TransData PrepareFileState();
  void MarkSaving(bool& isMarked);
  void CheckIsRegistered(const ActiveUserTableLock& users);
  void SetUserState(UserState userState);
  std::vector<uint32_t> WritePages(TransData& state, const Report& report);
  void FinishSaving(const TransData& state, std::vector<uint32_t> freedPages) noexcept;
  void UndoSave() noexcept;
  void DropChanges() noexcept;
  void MarkFailed() noexcept;
  void UnregisterUser() noexcept;
  void OpenBackup();
  void CreateBackup();
  void DeleteBackup(std::unique_ptr<CBackupFile> unneededBackup) noexcept;
  void FlushBackup();
  void ReleaseItemLocks(size_t firstLock) noexcept;
  void KeepOnlyItemLocks() noexcept;
  void EndEditing() noexcept;

  CPageFileView& view_;
  std::string userName_;
  TAV_OPENTYPE openType_;
  const bool internal_;
  const bool disconnect_;
  uint16_t user_ = 0;
  uint32_t version_ = 0;
  uint32_t minNextVersion_ = 0;
  bool hasWriteControl_ = false;
  bool hasFailed_ = false;  // the last save could neither be completed nor undone
  // Number of open levels that can't be rolled back. These are the levels of internal transactions and the
  // inner levels in a new file.
  uint16_t levelsWithoutRollback_ = 0;
  std::vector<std::unique_ptr<Level>> levels_;
  PageAllocator space_;
  std::unique_ptr<CBackupFile> backup_;
  uint8_t undoNumber_ = kNoUndoFile;  // number of `backup_`
  bool isBackupNamePermanent_ = false;
  bool needsNewBackup_ = false;  // a save has failed; the next one needs a new undo file
  LoggedItemLocks itemLocks_;
  std::optional<int64_t> wordCount_;
};

}  // namespace storage
