// Users of a page file: who edits it, who may save, and what happens to the work of those who died.
#include <algorithm>

#include "common/exception.h"
#include "engine/storage/pages/locked_users.h"
#include "engine/storage/pages/page_file_view.h"

namespace storage {

using common::CException;

LockedUsers::LockedUsers(CPageFileView& view)
    : UserTable(bytes.data()),
      view_(view),
      lock_(view.GetMainFile(), kUserTablePage * kPageSize, kPageSize,
            view.CanWrite() ? CAFileLock::kExclusive : CAFileLock::kShared) {
  const bool whole = view.ReadUserTable(bytes.data());
  if (!view.CanWrite() || (whole && IsQueueSound())) return;
  RebuildQueue([&view](uint16_t user) { return view.IsUserAlive(user); });
  Write();
}

void LockedUsers::Write() {
  view_.WritePage(kUserTablePage, bytes.data());
}

// ---- Registration.

uint16_t CPageFileView::RegisterUser(std::string_view name) {
  CEZFile& file = GetMainFile();
  LockedUsers users(*this);
  const uint16_t user =
      users.Register(name, [&file](uint16_t slot) { return file.TryLock(kConnectionLocks + slot, 1); });
  if (user == 0) CException::Throw(1, 4178, {GetPath()});
  try {
    users.Write();
    if (itemLocks_) itemLocks_->Create(name, !HasOtherLiveUsers(users, user));
  } catch (...) {
    try {
      users.Unregister(user);
      users.Write();
    } catch (const CException&) {
      // The slot looks dead to the next one who tests it.
    }
    file.Unlock(kConnectionLocks + user, 1);
    throw;
  }
  return user;
}

void CPageFileView::UnregisterUser(uint16_t user) {
  LockedUsers users(*this);
  users.Unregister(user);
  users.Write();
  GetMainFile().Unlock(kConnectionLocks + user, 1);
  DeleteUnusedItemLocks(users);
}

bool CPageFileView::HasOtherLiveUsers(const UserTable& users, uint16_t except) {
  for (uint16_t user = kFirstUser; user <= kLastUser; ++user)
    if (user != except && users.IsTaken(user) && IsUserAlive(user)) return true;
  return false;
}

void CPageFileView::DeleteUnusedItemLocks(const UserTable& users) noexcept {
  try {
    if (itemLocks_ && !HasOtherLiveUsers(users, 0)) itemLocks_->Delete();
  } catch (const CException&) {
    // The next user makes them anew.
  }
}

int CPageFileView::CountConnections(bool deadOnly, uint8_t lowestState) {
  LockedUsers users(*this);
  int count = 0;
  for (uint16_t user = kFirstUser; user <= kLastUser; ++user)
    count += users.IsTaken(user) && users.GetState(user) >= lowestState && !(deadOnly && IsUserAlive(user));
  return count;
}

std::optional<CPageFileView::UserInfo> CPageFileView::GetUserInfo(uint16_t user) {
  if (user < kFirstUser || user > kLastUser) return {};
  LockedUsers users(*this);
  if (!users.IsTaken(user)) return {};
  return UserInfo{users.GetUndoNumber(user), users.GetName(user), users.GetNext(user), users.GetState(user)};
}

void CPageFileView::SetUserName(uint16_t user, std::string_view name) {
  LockedUsers users(*this);
  users.SetName(user, name);
  users.Write();
}

// ---- The dead.

int CPageFileView::TestUserConnections(uint16_t except) {
  for (;;) {
    int alive = 0;
    uint16_t dead = 0;
    {
      LockedUsers users(*this);
      for (uint16_t user = kFirstUser; user <= kLastUser && dead == 0; ++user) {
        if (user == except || !users.IsTaken(user)) continue;
        if (IsUserAlive(user))
          ++alive;
        else if (CanWrite())
          dead = user;
      }
    }
    if (dead == 0) return alive;
    RollbackUser(dead);  // when somebody else was faster, his slot is looked at again
  }
}

bool CPageFileView::TestUserConnection(uint16_t user) {
  if (!CanWrite() || user < kFirstUser || user > kLastUser) return false;
  {
    LockedUsers users(*this);
    if (!users.IsTaken(user) || IsUserAlive(user)) return false;
  }
  return RollbackUser(user);
}

// An opener reads nothing while somebody puts old images back. Afterwards he reads the header again: he may
// have read roots that have been undone since.
void CPageFileView::WaitForRecoveries() {
  for (Patience patience;;) {
    TestUserConnections();
    bool undoing = false;
    {
      LockedUsers users(*this);
      for (uint16_t user = kFirstUser; user <= kLastUser; ++user) {
        if (!users.IsTaken(user)) continue;
        const uint8_t state = users.GetState(user);
        const bool dead = state >= kUserSaving && !IsUserAlive(user);
        if (dead && !CanWrite()) CException::Throw(1, 4103, {GetPath()});
        undoing |= dead || state == kUserUndone;
      }
    }
    if (!undoing) break;
    if (!patience.Wait()) CException::Throw(1, 4103, {GetPath()});
  }
  FlushCache(false);
}

// Takes over the slot of a dead user, puts back what he left half written, and frees the slot. False when
// somebody else did, or does. A failure leaves slot, state and undo file for the next one who tries.
bool CPageFileView::RollbackUser(uint16_t dead) {
  CEZFile& file = GetMainFile();
  uint8_t state, undoNumber;
  {
    LockedUsers users(*this);
    if (!users.IsTaken(dead) || !file.TryLock(kConnectionLocks + dead, 1)) return false;
    state = users.GetState(dead);
    undoNumber = users.GetUndoNumber(dead);
    if (state >= kUserSaving) {
      try {
        users.SetState(dead, kUserUndone);
        users.Write();
      } catch (...) {
        file.Unlock(kConnectionLocks + dead, 1);
        throw;
      }
    }
  }
  CBackupFile backup;
  try {
    if (undoNumber != kNoUndoFile) {
      const std::string mask = GetControlFilePath(GetControlFileMasks().log);
      if (state >= kUserSaving) {
        backup.Open(mask, undoNumber, GetBackupOwner(dead));
        PutBack(backup);
      } else {
        backup.Find(mask, undoNumber, GetBackupOwner(dead));
      }
    }
    ReleaseItemLocksOf(dead, backup);
    LockedUsers users(*this);
    users.Unregister(dead);
    users.Write();
    file.Unlock(kConnectionLocks + dead, 1);
    DeleteUnusedItemLocks(users);
  } catch (...) {
    if (file.Holds(kConnectionLocks + dead, 1)) file.Unlock(kConnectionLocks + dead, 1);
    throw;
  }
  // An undo file is needed until the file says for good that it is not.
  try {
    FlushDurable();
    if (backup.IsOpen()) backup.Delete();
  } catch (const CException&) {
  }
  FlushCache(true);
  return true;
}

// Item locks never stop a recovery. When nobody else is left, their file goes as a whole.
void CPageFileView::ReleaseItemLocksOf(uint16_t dead, CBackupFile& backup) {
  if (!itemLocks_ || !backup.IsOpen()) return;
  {
    LockedUsers users(*this);
    if (!HasOtherLiveUsers(users, dead)) return;
  }
  try {
    std::vector<LoggedItemLock> locks;
    backup.Read(CBackupFile::kFirstRecord, GetFileData().pages, kFirstItemLock, kLastItemLock,
                [&locks](const CBackupFile::Record& record) {
                  locks.push_back({record.kind, record.number, {record.data.begin(), record.data.end()}});
                });
    if (!locks.empty()) itemLocks_->Release(dead, locks);
  } catch (const CException&) {
  }
}

void CPageFileView::AbandonUser(uint16_t user) noexcept {
  GetMainFile().Get().Unlock(kConnectionLocks + user, 1);
  GiveUpSoleWriting();
}

// ---- Edit control.

void CPageFileView::GetEditControl(uint16_t user) {
  std::string holderName;
  for (Patience patience(GetTimeoutMilliseconds(), 3);;) {
    uint16_t dead = 0;
    bool mine;
    {
      LockedUsers users(*this);
      if (!users.IsQueued(user)) {  // not yet, or the queue began anew
        users.Enqueue(user);
        users.SetState(user, kUserQueued);
        users.Write();
      }
      const uint16_t holder = users.FirstInQueue();
      holderName = users.GetName(holder);
      mine = holder == user;
      // Nobody builds on a file that is half written, also when its writer lost his place in the queue.
      for (uint16_t other = kFirstUser; other <= kLastUser; ++other) {
        if (other == user || !users.IsTaken(other)) continue;
        const bool saving = users.GetState(other) >= kUserSaving;
        if (saving) mine = false;
        if ((saving || other == holder) && !IsUserAlive(other)) dead = other;
      }
    }
    if (mine) break;
    try {
      if (dead != 0 && RollbackUser(dead)) continue;
      if (!patience.Wait()) CException::Throw(1, 4106, {holderName, GetPath()});
    } catch (...) {
      ReleaseEditControl(user);
      throw;
    }
  }
  FlushCache(true);
}

void CPageFileView::ReleaseEditControl(uint16_t user) {
  LockedUsers users(*this);
  users.Dequeue(user);
  users.SetState(user, kUserRegistered);
  users.Write();
}

}  // namespace storage
