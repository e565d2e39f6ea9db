// One page file as this process has it open: shared by all transactions on it, and with other processes.
#pragma once

#include <array>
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
};

enum UNIQUE_ID_SPACE : uint32_t {
  kRecordIds = 1,
  kItemIds = 2,
  kShadowIds = 3,  // of a master: the replica IDs of its shadows
};

// How a shadow knows its master.
struct ShadowInfo {
  uint64_t masterReplica = 0;
  uint32_t masterVersion = 0;  // when the shadow was made or last reconciled
  std::string masterPath;
  std::string masterTitle;
};

// Asked again and again by whoever waits to read what another machine is saving. Empty: waits as long as
// that is of use.
using MayWait = std::function<bool(const std::string& path)>;
void SetMayWait(MayWait mayWait);

// Every connection has an open type; the file is open with the highest one that any of them needs. Used under
// the engine's server lock. Failures are thrown with their message.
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
  void FlushCache(bool notify);
  // Goes on with the file if its connection broke. False when it is in no folder where that is possible.
  bool Reconnect();
  // All of them, as far as their folders are there.
  static void ReconnectAll();
  void NotifyStampDate();  // a page was newer than its reader
  void AddCacheNotifyClass(CNotifyOfCacheCleanup* object) { listeners_.push_back(object); }
  void RemoveCacheNotifyClass(CNotifyOfCacheCleanup* object);

  // ---- The file's header.
  void SetDescOK();  // a new file is complete, and stays
  struct ControlFileMasks {
    std::string lock, log;
  };
  ControlFileMasks GetControlFileMasks();
  void SetControlFileMasks(const std::string* lock, const std::string* log);  // null: as it is
  void SetLockNumber(uint32_t number);  // of the lock file that is in use from now on
  // Where the masks lead. Throws, and nobody edits the file, when they name what it must not use.
  ControlFileMasks GetControlFilePaths(ControlUse use = ControlUse::kEditing);
  bool MayUseControlFiles();
  // When the file was renamed or moved, or a folder above it, it goes on under its new name. Not when another
  // file has the old one, nor into a trash: then `GetFile` is gone.
  void FollowName();
  uint32_t GetFileSizeInPages() { return GetFileData().pages; }

  // ---- Users. A user is alive as long as the file's handle locks the byte of his slot. Whoever meets a dead
  // one undoes what he left half done, releases his item locks and frees his slot.
  static constexpr uint64_t kConnectionLocks = 3840;  // offset of the byte of slot 0
  uint16_t RegisterUser(std::string_view name);
  void UnregisterUser(uint16_t user);
  int TestUserConnections(uint16_t except = 0);  // the others who live
  bool TestUserConnection(uint16_t user);        // true: was dead and has been undone
  bool IsUserAlive(uint16_t user);
  int CountConnections(bool deadOnly, uint8_t lowestState);
  // Leaves a user to those who find him dead.
  void AbandonUser(uint16_t user) noexcept;
  struct UserInfo {
    uint8_t undoNumber;
    std::string name;
    uint16_t next;  // who waits behind him, 0 or 1: nobody
    uint8_t state;
  };
  std::optional<UserInfo> GetUserInfo(uint16_t user);
  // Throws TAV_BEING_SAVED when another machine is saving, and this program does not want to wait for that.
  void CheckWait();
  void SetUserName(uint16_t user, std::string_view name);

  // The right to save goes from user to user in the order in which they ask for it. Throws
  // msg::kOtherUserIsSaving when it does not come in time.
  void GetEditControl(uint16_t user);
  void ReleaseEditControl(uint16_t user);

  ItemLocks* GetItemLocks() const { return itemLocks_.get(); }

  // ---- IDs that are never given out twice, in this file or in its shadows.
  STAVID GetNextUniqueID(uint32_t space, uint32_t count = 1);  // the first of `count` successive ones
  STAVID PeekNextUniqueID(uint32_t space);
  void SetNextUniqueID(uint32_t space, const STAVID& used);  // neither this one nor any below it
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
  void CreateItemLocksOfEditor();
  void WaitForRecoveries();
  void NotifyFlushCache();

  // A save of a lock file needs to survive a crash of its program, but no power loss.
  bool IsDurable() const { return GetType() != kLockFile; }
  void FlushDurable() {
    if (IsDurable()) Flush();
  }
  bool IsBeingMade() const { return own_ == nullptr; }
  void TakeOverSave(const TransData& written) noexcept;

  // Users.
  bool EnterPlace(LockedUsers& users, const std::string& name);
  void LeavePlace(const UserTable& users) noexcept;
  bool HasUsersWithoutLock(const UserTable& users);
  uint16_t FindOtherProgram(const UserTable& users);
  bool LacksItemLocks(const UserTable& users);
  bool IsEditedElsewhere();
  bool AreUsersThere() override;
  bool RollbackUser(uint16_t dead);
  bool UndoSaveOf(uint16_t dead, uint8_t number, CBackupFile& backup);
  bool FindOwnBackup(uint16_t dead, uint8_t number, const std::string& mask, CBackupFile& backup);
  bool IsNeededByCopy(CBackupFile& backup, uint8_t number, bool isUndone = false) noexcept;
  void ReleaseItemLocksOf(uint16_t dead, CBackupFile& backup);
  bool HasOtherLiveUsers(const UserTable& users, uint16_t except);
  void DeleteUnusedItemLocks(const UserTable& users) noexcept;
  CBackupFile::Infobase DescribeToBackup();
  void DeleteLeftOvers() noexcept;
  // `mask`: where the undo file is.
  CBackupFile::Owner GetBackupOwner(uint16_t user, const std::string& mask) const {
    return {GetIdentity(), user, MarkInUndoFile(GetPath(), mask)};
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
  std::unique_ptr<CTransaction> own_;
};

}  // namespace storage
