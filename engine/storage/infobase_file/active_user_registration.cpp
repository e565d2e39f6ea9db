// Registers the users who edit a page file, and checks whether other programs or machines are editing it.
#include <array>
#include <optional>

#include "common/exception.h"
#include "engine/storage/infobase_file/active_user_table_lock.h"
#include "engine/storage/infobase_file/page_file_view.h"
#include "language/enu/strings.h"

namespace storage {

using common::CException;

namespace {

constexpr uint16_t kMaxUsers = kLastUser - kFirstUser + 1;
constexpr uint32_t kMaxRecoveryTime = 1000;  // in milliseconds

}  // namespace

// ---- Other machines. `WriterLease` explains how they take turns in writing.

bool CPageFileView::IsUserAlive(uint16_t user) {
  if (IsInheritedFromParentProcess() || file_.IsLock(kConnectionLocks + user, 1)) return true;
  return file_.IsWrittenByOtherMachine(!file_.IsLock(kConnectionLocks + kFirstUser, kMaxUsers));
}

bool CPageFileView::HasUsersWithoutLock(const ActiveUserTable& users) {
  if (file_.IsLock(kConnectionLocks + kFirstUser, kMaxUsers)) return false;
  for (uint16_t user = kFirstUser; user <= kLastUser; ++user)
    if (users.IsUserRegistered(user)) return true;
  return false;
}

bool CPageFileView::IsEditedElsewhere() {
  if (!file_.GetLease()) return false;
  std::optional<ActiveUserTableLock> users(std::in_place, *this);
  return file_.IsWrittenByOtherMachine(HasUsersWithoutLock(*users)) ||
         (file_.GetLease()->HasHardLinks() && FindUserOfOtherProgram(*users) != 0) ||
         IsMissingItemLocks(users);
}

bool CPageFileView::AreUsersRegistered() {
  std::array<uint8_t, kPageSize> bytes;
  const bool isWhole = ReadUserTable(bytes.data());
  const ActiveUserTable users(bytes.data());
  for (uint16_t user = kFirstUser; user <= kLastUser; ++user)
    if (file_.HoldsLock(kConnectionLocks + user, 1) && !users.IsUserRegistered(user)) return false;
  return isWhole;
}

// Throws if the user is no longer registered, or has a lower state than `minState`. The reason is usually
// that another edition of the infobase, which has the same ID, was copied over the file. If that edition was
// copied while somebody was editing it, a different user may have the same slot. However, the lock number, a
// random number in the file header, is then different, too.
void CPageFileView::CheckIsRegistered(const ActiveUserTable& users, uint16_t user, UserState minState) {
  const bool isSameEdition = !MustFlushToDisk() || GetFileData().GetLockFileId() == lockNumbers_[user];
  if (isSameEdition && users.IsUserRegistered(user) && users.GetState(user) >= minState) return;
  // If another machine has removed this user from the table, because it assumed that the user had crashed,
  // this call throws a more precise error.
  file_.CheckMayWrite();
  CException::Throw(TAV_FAILED, msg::kRemovedOrReplaced, {GetPath()});
}

uint16_t CPageFileView::FindUserOfOtherProgram(const ActiveUserTable& users) {
  for (uint16_t user = kFirstUser; user <= kLastUser; ++user) {
    const uint64_t lock = kConnectionLocks + user;
    if (users.IsUserRegistered(user) && !file_.HoldsLock(lock, 1) && file_.IsLock(lock, 1)) return user;
  }
  return 0;
}

// Reports whether other programs are editing the infobase with a lock file that can't be found. This happens
// if they started before the infobase was renamed. A new lock file would hide their item locks.
//
// While another program undoes the save of a crashed user, it holds the lock of that user, who therefore
// seems to be active. For this reason, this function waits a moment before it returns true.
bool CPageFileView::IsMissingItemLocks(std::optional<ActiveUserTableLock>& users) {
  if (!itemLocks_ || access_ >= kOpenAsSoleWriter) return false;
  for (RetryTimer timer(kMaxRecoveryTime); FindUserOfOtherProgram(*users) != 0 && !itemLocks_->HasLockFile();
       users.emplace(*this)) {
    users.reset();
    if (!timer.WaitForRetry()) return true;
  }
  return false;
}

// Acquires the writer lease, which allows this machine to write. Then reads the user table again, because the
// machine that had the lease before may have changed it. Returns false if another machine is writing.
bool CPageFileView::AcquireWriterLease(ActiveUserTableLock& users, const std::string& userName) {
  WriterLease* const lease = file_.GetLease();
  if (!lease) return true;
  const bool wasAcquired = lease->IsAcquired();
  if (!wasAcquired && file_.AreLocksHidden()) {
    file_.DropStaleCachedContent();
    users.Read();
  }
  const bool hadUsersWithoutLock = HasUsersWithoutLock(users);
  if (const int error = lease->Acquire(userName, hadUsersWithoutLock)) {
    ReopenForUpload();
    if (error == platform::kSharingViolation) return false;
    CException::ThrowSystem(TAV_FAILED, error, msg::kCannotOpenToWrite, {GetPath()});
  }
  if (wasAcquired || !lease->HasLeaseFile()) {
    if (!lease->HasOtherMachineLease()) return true;
    ReleaseWriterLease(users);
    return false;
  }
  try {
    if (FindUserOfOtherProgram(users) == 0 && file_.IsReplaced())
      CException::Throw(TAV_FAILED, msg::kRemovedOrReplaced, {GetPath()});
    file_.DropStaleCachedContent();
    users.Read();
    if (hadUsersWithoutLock || !HasUsersWithoutLock(users)) return true;
  } catch (...) {
    ReleaseWriterLease(users);
    throw;
  }
  // A user on the machine that stores the infobase has started to edit at the same moment. If this machine
  // kept its lease file, that user would no longer be allowed to write.
  lease->Release(true);
  ReopenForUpload();
  return false;
}

void CPageFileView::ReleaseWriterLease(const ActiveUserTable& remainingUsers) noexcept {
  WriterLease* const lease = file_.GetLease();
  if (!lease) return;
  bool isLast = false;
  try {
    // Keep the lease file while there are crashed users in the user table. Without this file, the next
    // program on this machine would mistake them for active users of another machine.
    isLast = lease->HasLeaseFile() && !HasOtherLiveUsers(remainingUsers, 0) &&
             !HasUsersWithoutLock(remainingUsers);
    if (isLast) FlushToDiskIfNeeded();  // the next machine may read the file immediately
  } catch (const CException&) {
    isLast = false;
  }
  lease->Release(isLast);
  ReopenForUpload();
}

// Reopens the file as read-only after this program has stopped editing, if the folder uploads files later.
// Such a folder uploads every file that was open for writing. If others have saved in the meantime, the
// upload would replace their version with an old one.
void CPageFileView::ReopenForUpload() noexcept {
  if (access_ != kOpenForReading || !CanWrite() || !file_.IsUploadedByFolder() ||
      file_.GetLease()->IsAcquired())
    return;
  const std::string path = GetPath();
  // The file must be closed first, because some folders upload nothing while anybody has the file open.
  file_.Close();
  file_.TryOpen(platform::kOpenShared, path);
}

// ---- Registration.

uint16_t CPageFileView::RegisterUser(std::string_view name) {
  FollowRename();
  if (GetFile().IsNoLongerAtPath()) CException::Throw(TAV_FAILED, msg::kRemovedOrReplaced, {GetPath()});
  if (!IsNew()) GetControlFilePaths();
  std::optional<ActiveUserTableLock> locked(std::in_place, *this);
  if (file_.GetLease() && file_.GetLease()->HasHardLinks())
    if (const uint16_t other = FindUserOfOtherProgram(*locked))
      CException::Throw(TAV_FAILED, msg::kEditedUnderOtherName, {GetPath(), locked->GetName(other)});
  if (IsMissingItemLocks(locked))
    CException::Throw(TAV_FAILED, msg::kMissingLockFile, {GetControlFilePaths().lock, GetPath()});
  ActiveUserTableLock& users = *locked;
  if (!AcquireWriterLease(users, std::string(name))) {
    uint16_t editor = kFirstUser;
    while (editor < kLastUser && !users.IsUserRegistered(editor)) ++editor;
    file_.ThrowEditedElsewhere(users.GetName(editor));
  }
  const uint16_t user =
      users.Register(name, [this](uint16_t slot) { return file_.TryLock(kConnectionLocks + slot, 1); });
  if (user == 0) {
    ReleaseWriterLease(users);
    CException::Throw(TAV_FAILED, msg::kTooManyEditors, {GetPath()});
  }
  try {
    users.Write();
    file_.FlushIfLocksHidden();
    if (file_.GetLease() && file_.GetLease()->HasOtherMachineLease()) file_.ThrowEditedElsewhere();
    if (itemLocks_) itemLocks_->Create(name, !HasOtherLiveUsers(users, user));
    lockNumbers_[user] = GetFileData().GetLockFileId();
  } catch (...) {
    try {
      users.Unregister(user);
      users.Write();
    } catch (const CException&) {
      // The user's lock is released below. The next program then assumes that the user has crashed, and frees
      // the slot.
    }
    file_.Unlock(kConnectionLocks + user, 1);
    ReleaseWriterLease(users);
    throw;
  }
  // Discard all reserved IDs. If another edition was copied over the file, other users may get the same IDs.
  // Keep `next` in each reservation, because this program has already used the IDs before it.
  for (Reservation& slot : reservations_) slot.count = slot.step = 0;
  return user;
}

void CPageFileView::UnregisterUser(uint16_t user) {
  // If this machine may no longer write, another one may have assigned the slot to one of its own users. In
  // this case, the user table must not be changed.
  if (!CanWriteNow()) return ReleaseUserLocks(user);
  FollowRename();
  ActiveUserTableLock users(*this);
  users.Unregister(user);
  users.Write();
  file_.Unlock(kConnectionLocks + user, 1);
  DeleteUnusedItemLocks(users);
  ReleaseWriterLease(users);
}

void CPageFileView::ReleaseUserLocks(uint16_t user) noexcept {
  if (IsInheritedFromParentProcess()) return;  // the other process still needs them
  file_.TryUnlock(kConnectionLocks + user, 1);
  file_.ReleaseWriterLease(false);
  AllowOtherWriters();
}

bool CPageFileView::HasOtherLiveUsers(const ActiveUserTable& users, uint16_t excludedUser) {
  for (uint16_t user = kFirstUser; user <= kLastUser; ++user)
    if (user != excludedUser && users.IsUserRegistered(user) && IsUserAlive(user)) return true;
  return false;
}

void CPageFileView::DeleteUnusedItemLocks(const ActiveUserTable& users) noexcept {
  try {
    if (itemLocks_ && !HasOtherLiveUsers(users, 0)) itemLocks_->Delete();
  } catch (const CException&) {
    // The lock file stays. The next user replaces it.
  }
}

int CPageFileView::CountConnections(bool crashedOnly, uint8_t minState) {
  ActiveUserTableLock users(*this);
  int count = 0;
  for (uint16_t user = kFirstUser; user <= kLastUser; ++user)
    count += users.IsUserRegistered(user) && users.GetState(user) >= minState &&
             !(crashedOnly && IsUserAlive(user));
  return count;
}

std::optional<CPageFileView::UserInfo> CPageFileView::GetUserInfo(uint16_t user) {
  if (user < kFirstUser || user > kLastUser) return {};
  ActiveUserTableLock users(*this);
  if (!users.IsUserRegistered(user)) return {};
  return UserInfo{users.GetUndoNumber(user), users.GetName(user), users.GetNext(user), users.GetState(user)};
}

void CPageFileView::SetUserName(uint16_t user, std::string_view name) {
  ActiveUserTableLock users(*this);
  users.SetName(user, name);
  users.Write();
}

}  // namespace storage
