// One open page file with its users. All transactions of this process on the file share its view; other
// processes have views of their own.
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
#include "engine/storage/pages/cached_page_file.h"
#include "engine/storage/pages/control_files.h"
#include "engine/storage/pages/item_locks.h"
#include "engine/storage/pages/transaction.h"
#include "engine/storage/pages/user_table.h"

namespace storage {

class CPageFileTransaction;
class LockedUsers;

struct ViewOptions {
  const ENCRYPTIONINFO* security = nullptr;
  std::optional<std::string> passPhrase;
  TAVUSERSESSIONRIGHTS* rights = nullptr;  // filled in
  uint32_t* locale = nullptr;              // filled in
  CanOverwriteFile canOverwrite;
};

enum UNIQUE_ID_SPACE : uint32_t {
  kRecordIds = 1,
  kItemIds = 2,
  kShadowIds = 3,  // of a master: the replica IDs of its shadows
};

// How a shadow knows its master.
struct ShadowInfo {
  uint64_t masterReplica = 0;
  uint32_t masterVersion = 0;  // when made or last reconciled; lower after a save above an older one
  std::string masterPath;
  std::string masterTitle;
};

// Called again and again while a reader waits for the save of another machine, which can take long. False
// ends the wait with TAV_BEING_SAVED. Without such a function the reader waits until the time is up.
using WaitCallback = std::function<bool(const std::string& path)>;
void SetWaitCallback(WaitCallback callback);

// Every connection to a view has an open type, and the file is open with the highest of them. A view is used
// under the engine's server lock. Failures are thrown with their message.
class CPageFileView : public CachedPageFile {
 public:
  // Makes a new file; an existing one is replaced. The caller has a connection for creating. The file is
  // deleted with its view unless `SetDescOK` has run, which the first save does.
  static CPageFileView& Create(const std::string& path, PAGEFILE_TYPE type, const std::string& title,
                               const std::string& language, CPageFileView* master = nullptr,
                               const ViewOptions& options = {});
  // Opens a file, or shares the view that there is. What users who died left half done is undone first. The
  // access that was granted may be lower than what was asked for.
  static CPageFileView& Connect(const std::string& path, PAGEFILE_TYPE type, TAV_OPENTYPE openType,
                                const ViewOptions& options = {});
  static CPageFileView* Find(const std::string& path);  // null: not open here
  // Ends a connection. True when it was the last one: the view is gone.
  bool Disconnect(TAV_OPENTYPE openType);
  ~CPageFileView() override;

  TAV_OPENTYPE GetAccess() const { return access_; }
  bool IsShadow() const { return GetType() == kShadowFile; }
  bool IsNew() const { return new_; }  // not saved yet
  LanguageInfo* GetLanguageInfo() const { return language_.get(); }
  const TAVUSERSESSIONRIGHTS& GetRights() const { return rights_; }
  CTransaction& GetTransaction() { return *own_; }  // for reading named values
  // Changes a connection, for a registered user or none (0). False, and nothing has changed, when others need
  // the file as it is.
  bool ChangeAccess(TAV_OPENTYPE from, TAV_OPENTYPE to, uint16_t user);

  // ---- What others change.
  // Reads the transaction data again, and drops the pages that have changed. `notify` tells all transactions.
  void FlushCache(bool notifyTransactions);
  // Opens the file again if the connection to its folder broke. False when the file is in no folder whose
  // connection can break.
  bool Reconnect();
  static void ReconnectAll();  // all views whose folders can be reached
  void NotifyStampDate();      // tells all transactions that a page was newer than its reader
  void AddCacheNotifyClass(CNotifyOfCacheCleanup* object);
  void RemoveCacheNotifyClass(CNotifyOfCacheCleanup* object);

  // ---- The file's header.
  void SetDescOK();  // a new file is complete, and stays
  struct ControlFileMasks {
    std::string lock, undo;
  };
  ControlFileMasks GetControlFileMasks();
  void SetControlFileMasks(const std::string* lock, const std::string* undo);  // null: as it is
  void SetLockNumber(uint32_t number);  // of the lock file that is in use from now on
  // The paths to which the masks lead. Throws when a mask leads where the infobase may have no files: then it
  // can't be edited.
  ControlFileMasks GetControlFilePaths(ControlFilePurpose purpose = ControlFilePurpose::kEditing);
  bool CanUseControlFiles();
  // Takes over the file's new name when it, or a folder above it, was renamed or moved. Not when another file
  // has the old name, or the new place is a trash: `GetFile().IsGone()` then stays true.
  void FollowRename();
  uint32_t GetFileSizeInPages() { return GetFileData().pageCount; }

  // ---- Users. Each has a slot in the user table, and keeps one byte of the file locked for it. When his
  // program ends, the lock is gone: the user is *dead*. The next program that notices undoes the save that he
  // left half done. His item locks and his slot are freed then too, or by the next one who edits.
  static constexpr uint64_t kConnectionLocks = 3840;  // offset of the byte of slot 0
  uint16_t RegisterUser(std::string_view name);
  void UnregisterUser(uint16_t user);
  // Undoes and removes the dead, and returns how many others live. Who only reads, and will (`access`),
  // undoes nothing but broken saves: in a copy of the file all its users look dead, and where a program keeps
  // such copies alike on several computers, it would carry any change back.
  int TestUserConnections(uint16_t excludedUser = 0, TAV_OPENTYPE access = kOpenForReading);
  bool TestUserConnection(uint16_t user);  // true: was dead and has been undone
  bool IsUserAlive(uint16_t user);
  int CountConnections(bool deadOnly, uint8_t minState);
  // Gives up the user's lock and leaves his slot as it is: to all others he looks dead from now on.
  void AbandonUser(uint16_t user) noexcept;
  struct UserInfo {
    uint8_t undoNumber;
    std::string name;
    uint16_t nextInQueue;  // who waits behind him, 0 or 1: nobody
    uint8_t state;
  };
  std::optional<UserInfo> GetUserInfo(uint16_t user);
  // Throws TAV_BEING_SAVED when another machine is saving and the function given to `SetMayWait` ends the
  // wait.
  void CheckWaitNotCanceled();
  void SetUserName(uint16_t user, std::string_view name);

  // Edit control is the right to save. One user at a time has it, in the order in which they asked. Throws
  // msg::kOtherUserIsSaving when the user's turn does not come in time.
  void GetEditControl(uint16_t user);
  void ReleaseEditControl(uint16_t user);

  ItemLocks* GetItemLocks() const { return itemLocks_.get(); }

  // ---- IDs that are never given out twice, in this file or in its shadows.
  STAVID GetNextUniqueID(uint32_t space, uint32_t count = 1);  // the first of `count` successive ones
  STAVID PeekNextUniqueID(uint32_t space);
  void SetNextUniqueID(uint32_t space, const STAVID& lastUsedId);  // neither this one nor any below it
  void CancelUniqueIDReservations();
  std::optional<ShadowInfo> GetShadowInfo() { return GetShadowInfo(*own_); }
  // As a transaction on this file has it, and through one that then saves it.
  static std::optional<ShadowInfo> GetShadowInfo(CTransaction& transaction);
  static void UpdateShadowInfo(CTransaction& transaction, const ShadowInfo& info);

 private:
  friend class CPageFileTransaction;
  friend class LockedUsers;
  class IdTable;

  CPageFileView() = default;
  void Open(const std::string& path, PAGEFILE_TYPE type, TAV_OPENTYPE openType, const ViewOptions& options);
  void OpenNew(const std::string& path, PAGEFILE_TYPE type, const std::string& title,
               const std::string& language, CPageFileView* master, const ViewOptions& options);
  void Connect(TAV_OPENTYPE openType);
  bool SetAccess(TAV_OPENTYPE access, uint16_t user);
  void CreateItemLocksForEditor();
  void WaitForRecoveries();
  void NotifyFlushCache();

  // A lock file is of no use after a power loss, since all its users are dead then. So its saves flush
  // nothing.
  bool IsDurable() const { return GetType() != kLockFile; }
  void FlushDurable() {
    if (IsDurable()) Flush();
  }
  bool IsBeingCreated() const { return own_ == nullptr; }
  void ApplySavedState(const TransData& state) noexcept;

  // Users.
  bool AcquireLease(LockedUsers& users, const std::string& name);
  void ReleaseLease(const UserTable& users) noexcept;
  void EndWriting() noexcept;
  bool HasUsersWithoutLock(const UserTable& users);
  uint16_t FindUserOfOtherProgram(const UserTable& users);
  bool LacksItemLocks(std::optional<LockedUsers>& users);
  bool IsEditedElsewhere();
  bool AreUsersRegistered() override;
  void CheckIsRegistered(const UserTable& users, uint16_t user, UserState minState = kUserFree);
  bool RollbackUser(uint16_t user, bool isReadOnly = false);
  bool FindUndoFile(uint16_t user, uint8_t undoNumber, CBackupFile& backup);
  void EndUndoing(uint16_t user);  // after `PutBack`: his undo file is no longer needed
  bool FindOwnBackup(uint16_t user, uint8_t undoNumber, const std::string& mask, CBackupFile& backup);
  bool IsNeededByCopy(CBackupFile& backup, uint8_t undoNumber, bool isUndone = false) noexcept;
  void ReleaseUserItemLocks(uint16_t user, CBackupFile& backup);
  bool HasOtherLiveUsers(const UserTable& users, uint16_t excludedUser);
  void DeleteUnusedItemLocks(const UserTable& users) noexcept;
  CBackupFile::Infobase MakeBackupInfo();
  void DeleteOrphanedBackups() noexcept;
  // `mask`: where the undo file is.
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
  Reservation* FindReservation(uint32_t space);
  Reservation& ReserveUniqueIDs(uint32_t space, uint32_t count);
  void RenewReplicaID(uint32_t space, uint32_t firstSerial);
  STAVID MakeId(uint32_t serial) const;
  void CopyShadowInfo(CTransaction& shadow, CPageFileView& master);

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
  // For each user of this program, the lock number (`FileData`) without which the user can't save.
  std::array<uint32_t, kLastUser + 1> lockNumbers_{};
  std::bitset<kLastUser + 1>
      deadWithoutChanges_;  // died before their save had changed a page, and stay there
  std::unique_ptr<CTransaction> own_;
};

}  // namespace storage
