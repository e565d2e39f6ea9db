// An open page file together with its users. All transactions of this process that use the same file share
// one view. Other processes have their own views.
#pragma once

#include <array>
#include <bitset>
#include <cstdint>
#include <functional>
#include <list>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "common/tavid.h"
#include "engine/storage/infobase_file/active_user_table.h"
#include "engine/storage/infobase_file/cached_page_file.h"
#include "engine/storage/infobase_file/lock_and_undo_files.h"
#include "engine/storage/infobase_file/record_and_field_locks.h"
#include "engine/storage/infobase_file/transaction.h"

namespace storage {

class CPageFileTransaction;
class ActiveUserTableLock;

struct ViewOptions {
  const ENCRYPTIONINFO* security = nullptr;
  std::optional<std::string> passPhrase;
  TAVUSERSESSIONRIGHTS* rights = nullptr;  // receives the user's rights
  uint32_t* locale = nullptr;              // receives the locale ID of the file's language
  CanOverwriteFile canOverwrite;
};

enum UNIQUE_ID_SPACE : uint32_t {
  kRecordIds = 1,
  kItemIds = 2,
  kShadowIds = 3,  // a master assigns one of these IDs to each of its shadows
};

// What a shadow (a file with a reader's notes and changes) stores about its master, which is the infobase on
// which the shadow is based.
struct ShadowInfo {
  uint64_t masterReplica = 0;
  // Version of the master when the shadow was created, or when it was last adapted to a new edition of the
  // master. The number is reduced if the shadow is later saved while an older master is in use.
  uint32_t masterVersion = 0;
  std::string masterPath;
  std::string masterTitle;
};

// Called repeatedly while a reader waits for another machine to finish saving, which may take a long time. If
// the function returns false, the reader stops waiting and gets the error TAV_BEING_SAVED. If no function is
// set, the reader waits until the timeout.
using WaitCallback = std::function<bool(const std::string& path)>;
void SetWaitCallback(WaitCallback callback);

// There can be several connections to a view. Each one has an open type, and the file is opened with the
// highest of these types (in the order of `TAV_OPENTYPE`). A view may only be used while holding the engine's
// lock (`engine::GlobalEngineLock`). Errors are thrown as exceptions that contain the complete message.
class CPageFileView : public CachedPageFile {
 public:
  // Creates a file, replacing any existing one. The caller gets a connection with the type kOpenForCreating.
  // The file is deleted together with its view, unless the first save has marked the file as complete
  // (`SetDescOK`).
  static CPageFileView& Create(const std::string& path, PAGEFILE_TYPE type, const std::string& title,
                               const std::string& language, CPageFileView* master = nullptr,
                               const ViewOptions& options = {});
  // Opens a file. If this process already has a view of the file, returns this view. Saves that were
  // interrupted by a crash are undone first. The granted access may be lower than requested.
  static CPageFileView& Connect(const std::string& path, PAGEFILE_TYPE type, TAV_OPENTYPE openType,
                                const ViewOptions& options = {});
  // Returns null if this process doesn't have the file open.
  static CPageFileView* Find(const std::string& path);
  // Ends a connection. Returns true if this was the last connection. The view has then been deleted.
  bool Disconnect(TAV_OPENTYPE openType);
  ~CPageFileView() override;

  TAV_OPENTYPE GetAccess() const { return access_; }
  bool IsShadow() const { return GetType() == kShadowFile; }
  bool IsNew() const { return new_; }  // whether the file has never been saved
  // Reports whether this process was created by `fork` after the file was opened. The two processes then
  // share the locks on the file, and can't tell which users have crashed. As long as the other process is
  // running, this process may therefore only read. To make changes, it must open the file itself.
  bool IsInheritedFromParentProcess() const { return owner_.IsOther(); }
  LanguageInfo* GetLanguageInfo() const { return language_.get(); }
  const TAVUSERSESSIONRIGHTS& GetRights() const { return rights_; }
  CTransaction& GetTransaction() { return *own_; }  // an internal transaction, used to read named values
  // Changes the open type of a connection. `user` is the registered user to whom the connection belongs, or 0
  // if there is none. Returns false and keeps the old type if the file can't be opened in the new way, for
  // example because the new type requires exclusive access, but other users are editing.
  bool ChangeAccess(TAV_OPENTYPE oldAccess, TAV_OPENTYPE newAccess, uint16_t user);

  // ---- Changes by other programs.

  // Reads the transaction data in the file's header again, and removes outdated pages from the cache. If
  // `notifyTransactions` is true, also notifies all transactions on this view.
  void FlushCache(bool notifyTransactions);
  // Opens the file again if the connection to its folder was lost. Returns true if the file is in a network
  // folder, even if the connection still works, or if it was opened again after its drive had been removed
  // and plugged in again. Otherwise, and for new files, returns false.
  bool Reconnect();
  static void ReconnectAll();  // reconnects all views whose folders can be reached
  void NotifyStampDate();      // notifies all transactions that a page was newer than expected
  void AddCacheNotifyClass(CNotifyOfCacheCleanup* object);
  void RemoveCacheNotifyClass(CNotifyOfCacheCleanup* object);

  // ---- The file's header.
  void SetDescOK();  // marks a new file as complete, so that it is not deleted
  struct ControlFileMasks {
    std::string lock, undo;
  };
  ControlFileMasks GetControlFileMasks();
  void SetControlFileMasks(const std::string* lockFileMask,
                           const std::string* undoFileMask);  // null keeps the old mask
  // Stores the random number that identifies the new lock file (`FileData::GetLockFileId`).
  void SetLockFileId(uint32_t number);
  // Returns the complete paths of the lock file and the undo files. They are derived from path patterns in
  // the file, called masks. Throws if a mask leads to a folder where the infobase may not have such files.
  // Such an infobase can't be edited.
  ControlFileMasks GetControlFilePaths(ControlFilePurpose purpose = ControlFilePurpose::kEditing);
  bool CanUseControlFiles();
  // If the file, or a folder above it, was renamed or moved, continues with the new path. Keeps the old path
  // if another file now has this name, or if the file was moved to the trash. In these cases,
  // `GetFile().IsNoLongerAtPath()` still returns true.
  void FollowRename();
  uint32_t GetFileSizeInPages() { return GetFileData().pageCount; }

  // ---- Users. Each user who edits the file has a slot in the user table, and locks one byte of the file
  // that belongs to this slot. The system releases the lock when the user's program ends. If the slot is
  // still in use then, the program has crashed. The next program that notices a crashed user undoes the
  // user's interrupted save. It also frees the item locks and the slot of the user, unless it only reads the
  // file. In that case, the next program that edits the file does this.

  // Offset of the byte that belongs to slot 0. The bytes of the other slots follow it.
  static constexpr uint64_t kConnectionLocks = 3840;
  uint16_t RegisterUser(std::string_view name);
  void UnregisterUser(uint16_t user);
  // Undoes the saves of crashed users, removes these users, and returns the number of active users.
  // `excludedUser` is neither checked nor counted.
  //
  // `access` is the open type that this program will use next. If the program only reads the file, it undoes
  // interrupted saves, but leaves the crashed users in the table. The reason is that the file may be a copy,
  // in which all users seem to have crashed. If the copy is synchronized with other computers, every change
  // would be transferred to the original.
  int TestUserConnections(uint16_t excludedUser = 0, TAV_OPENTYPE access = kOpenForReading);
  bool TestUserConnection(uint16_t user);  // if the user has crashed, removes the user and returns true
  bool IsUserAlive(uint16_t user);
  int CountConnections(bool crashedOnly, uint8_t minState);
  // Releases the user's lock, but leaves the slot in the user table unchanged. To other programs, the user
  // seems to have crashed.
  void ReleaseUserLocks(uint16_t user) noexcept;
  struct UserInfo {
    uint8_t undoNumber;
    std::string name;
    uint16_t nextInQueue;  // the next user who is waiting to save; 0 or 1 if there is none
    uint8_t state;
  };
  std::optional<UserInfo> GetUserInfo(uint16_t user);
  // Throws TAV_BEING_SAVED if another machine is saving and the function passed to `SetWaitCallback` returns
  // false.
  void AskWhetherToKeepWaiting();
  void SetUserName(uint16_t user, std::string_view name);

  // Edit control is the right to save. Only one user at a time has it. Users get it in the order in which
  // they requested it. If a user doesn't get it before the timeout, `GetEditControl` throws
  // msg::kOtherUserIsSaving.
  void GetEditControl(uint16_t user);
  void ReleaseEditControl(uint16_t user);

  ItemLocks* GetItemLocks() const { return itemLocks_.get(); }

  // ---- Unique IDs. An ID is never assigned twice, neither in this file nor in its shadows.
  STAVID GetNextUniqueID(uint32_t idSpace,
                         uint32_t idCount = 1);  // returns the first of `idCount` consecutive IDs
  STAVID PeekNextUniqueID(uint32_t idSpace);
  // Prevents the use of this ID and all lower ones.
  void SetNextUniqueID(uint32_t idSpace, const STAVID& lastUsedId);
  void CancelUniqueIDReservations();
  std::optional<ShadowInfo> GetShadowInfo() { return GetShadowInfo(*own_); }
  // These functions read and change what a shadow stores about its master. Changes are saved when the
  // transaction is committed.
  static std::optional<ShadowInfo> GetShadowInfo(CTransaction& transaction);
  static void UpdateShadowInfo(CTransaction& transaction, const ShadowInfo& info);

 private:
  friend class CPageFileTransaction;
  friend class ActiveUserTableLock;
  class IdTable;

  CPageFileView() = default;
  void Open(const std::string& path, PAGEFILE_TYPE type, TAV_OPENTYPE openType, const ViewOptions& options);
  void OpenNew(const std::string& path, PAGEFILE_TYPE type, const std::string& title,
               const std::string& language, CPageFileView* master, const ViewOptions& options);
  void Connect(TAV_OPENTYPE openType);
  bool SetAccess(TAV_OPENTYPE access, uint16_t user);
  void CreateItemLocksForEditor();
  void WaitForRecoveries();
  void NotifyOfCacheFlush();

  // After a power loss, lock files are no longer needed, because none of their users is still active.
  // Therefore, saving a lock file doesn't flush anything.
  bool MustFlushToDisk() const { return GetType() != kLockFile; }
  void FlushToDiskIfNeeded() {
    if (MustFlushToDisk()) Flush();
  }
  bool IsBeingCreated() const { return own_ == nullptr; }
  void ApplySavedFileState(const TransData& state) noexcept;

  // Users.
  bool AcquireWriterLease(ActiveUserTableLock& users, const std::string& userName);
  void ReleaseWriterLease(const ActiveUserTable& remainingUsers) noexcept;
  void ReopenForUpload() noexcept;
  bool HasUsersWithoutLock(const ActiveUserTable& users);
  uint16_t FindUserOfOtherProgram(const ActiveUserTable& users);
  bool IsMissingItemLocks(std::optional<ActiveUserTableLock>& users);
  bool IsEditedElsewhere();
  bool AreUsersRegistered() override;
  void CheckIsRegistered(const ActiveUserTable& users, uint16_t user, UserState minState = kUserFree);
  bool RollbackUser(uint16_t user, bool isReadOnly = false);
  bool FindUndoFile(uint16_t user, uint8_t undoNumber, CBackupFile& backup);
  // Marks the user's save as undone, after `RestoreFromBackup` has restored the old state. The undo file is
  // then no longer needed.
  void FinishUndoing(uint16_t user);
  bool FindOwnBackup(uint16_t user, uint8_t undoNumber, const std::string& mask, CBackupFile& backup);
  bool IsNeededByCopy(CBackupFile& backup, uint8_t undoNumber, bool isUndone = false) noexcept;
  void ReleaseUserItemLocks(uint16_t user, CBackupFile& backup);
  bool HasOtherLiveUsers(const ActiveUserTable& users, uint16_t excludedUser);
  void DeleteUnusedItemLocks(const ActiveUserTable& users) noexcept;
  CBackupFile::Infobase MakeBackupInfo();
  void DeleteOrphanedBackups() noexcept;
  // `mask` is the path of the undo files with question marks in place of the number.
  CBackupFile::Owner GetBackupOwner(uint16_t user, const std::string& mask) const {
    return {GetIdentity(), user, GetUndoFileMark(GetPath(), mask)};
  }

  // IDs.
  struct Reservation {
    uint32_t space = 0;
    uint32_t next = 0;
    uint32_t count = 0;
    uint32_t step = 0;
  };
  Reservation* FindIdReservation(uint32_t idSpace);
  Reservation& ReserveUniqueIDs(uint32_t idSpace, uint32_t idCount);
  void RenewReplicaID(uint32_t idSpace, uint32_t firstSerial);
  STAVID MakeId(uint32_t serial) const;
  void CopyShadowInfo(CTransaction& shadow, CPageFileView& master);

  FileOwnerProcess owner_;
  std::array<uint16_t, 5> connections_{};
  TAV_OPENTYPE access_ = kOpenForReading;
  bool new_ = false;
  TAVUSERSESSIONRIGHTS rights_;
  uint32_t locale_ = 0;
  std::shared_ptr<LanguageInfo> language_;
  std::unique_ptr<ItemLocks> itemLocks_;
  std::list<CNotifyOfCacheCleanup*> listeners_;
  uint32_t notifiedVersion_ = 0;
  std::array<Reservation, 32> reservations_{};
  // For each user of this program: the lock number (`FileData::GetLockFileId`) at the time when the user
  // registered. If the file has a different number now, another edition was copied over it, and the user
  // can't save.
  std::array<uint32_t, kLastUser + 1> lockNumbers_{};
  // Crashed users whose interrupted save has left the file consistent. They stay in the user table while this
  // program only reads.
  std::bitset<kLastUser + 1> harmlessCrashedUsers_;
  std::unique_ptr<CTransaction> own_;
};

}  // namespace storage
