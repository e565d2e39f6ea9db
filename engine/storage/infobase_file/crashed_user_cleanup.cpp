// Undoes the interrupted saves of users whose programs have crashed, and removes these users.
#include <sys/stat.h>

#include <algorithm>
#include <chrono>
#include <filesystem>
#include <set>
#include <thread>
#include <tuple>

#include "common/exception.h"
#include "engine/storage/infobase_file/active_user_table_lock.h"
#include "engine/storage/infobase_file/page_file_view.h"
#include "language/enu/strings.h"
#include "platform/path.h"

namespace storage {

namespace fs = std::filesystem;
using common::CException;

namespace {

std::vector<fs::path> ListFolder(const std::string& path) {
  std::vector<fs::path> files;
  std::error_code error;
  for (fs::directory_iterator entry(platform::GetDir(path), error), end; entry != end; entry.increment(error))
    files.push_back(entry->path());
  return files;
}

// Reports whether the undo file may come from a user who has no write access to the infobase. Undoing a save
// with such a file would allow this user to put any content into the infobase. This can be detected only if
// nobody but the owner may write to the infobase. In this case, undo files are accepted only from the owner
// and from root.
bool IsPlanted(const CBackupFile& undo, const std::string& infobase) {
  constexpr uid_t kRoot = 0;
  struct stat file, own;
  return stat(infobase.c_str(), &own) == 0 && !(own.st_mode & (S_IWGRP | S_IWOTH)) &&
         lstat(undo.GetPath().c_str(), &file) == 0 && file.st_uid != own.st_uid && file.st_uid != kRoot;
}

}  // namespace

int CPageFileView::TestUserConnections(uint16_t excludedUser, TAV_OPENTYPE access) {
  const bool onlyReads = std::max(access_, access) == kOpenForReading;
  for (;;) {
    int alive = 0;
    uint16_t crashed = 0;
    {
      ActiveUserTableLock users(*this);
      for (uint16_t user = kFirstUser; user <= kLastUser && crashed == 0; ++user) {
        if (user == excludedUser || !users.IsUserRegistered(user) ||
            (onlyReads && harmlessCrashedUsers_.test(user)))
          continue;
        const bool isInSave = users.GetState(user) >= kUserSaving;
        if (IsUserAlive(user))
          ++alive;
        else if ((isInSave || !onlyReads) && CanUseControlFiles() &&
                 (CanWrite() || (isInSave && TryReopenForWriting())))
          crashed = user;
      }
    }
    if (crashed == 0) return alive;
    // If another program is faster, `RollbackUser` does nothing, and the loop checks the slot again after a
    // pause.
    if (!RollbackUser(crashed, onlyReads)) std::this_thread::sleep_for(std::chrono::milliseconds(5));
  }
}

bool CPageFileView::TestUserConnection(uint16_t user) {
  if (!CanWrite() || !CanUseControlFiles() || user < kFirstUser || user > kLastUser) return false;
  {
    ActiveUserTableLock users(*this);
    if (!users.IsUserRegistered(user) || IsUserAlive(user)) return false;
  }
  return RollbackUser(user);
}

// Waits until no more saves are being undone. This is called while the file is being opened. Then reads the
// header again, because its root pages may belong to a save that has been undone.
void CPageFileView::WaitForRecoveries() {
  for (RetryTimer timer;;) {
    TestUserConnections();
    bool isRecovering = false;
    {
      ActiveUserTableLock users(*this);
      for (uint16_t user = kFirstUser; user <= kLastUser; ++user) {
        if (!users.IsUserRegistered(user) || harmlessCrashedUsers_.test(user)) continue;
        const uint8_t state = users.GetState(user);
        const bool crashed = state >= kUserSaving && !IsUserAlive(user);
        if (crashed && !CanWrite()) {
          if (!IsCompleteWithoutUndo()) CException::Throw(TAV_FAILED, msg::kUsersCrashedSaving, {GetPath()});
          harmlessCrashedUsers_.set(user);
          continue;
        }
        if (crashed) GetControlFilePaths(ControlFilePurpose::kRecovery);
        isRecovering |= crashed || state == kUserUndone;
      }
    }
    if (!isRecovering) break;
    AskWhetherToKeepWaiting();
    if (!timer.WaitForRetry()) CException::Throw(TAV_FAILED, msg::kUsersCrashedSaving, {GetPath()});
  }
  FlushCache(false);
}

// Undoes the save of a crashed user and frees the user's slot. Returns false if another program has done this
// already, or is doing it now. If this function throws, the slot, the user's state and the undo file are
// unchanged, so that it can be tried again.
//
// If `isReadOnly` is true and there is no undo file, the infobase is not changed. It may be a copy that a
// synchronization program has made in the middle of a save. Such a program would transfer the change to other
// computers.
bool CPageFileView::RollbackUser(uint16_t user, bool isReadOnly) {
  CBackupFile backup;
  uint8_t undoNumber;
  bool isInSave, isUndone = false;
  {
    ActiveUserTableLock users(*this);
    if (!AcquireWriterLease(users, users.GetName(user))) return false;
    if (!users.IsUserRegistered(user) || !file_.TryLock(kConnectionLocks + user, 1)) {
      ReleaseWriterLease(users);
      return false;
    }
    undoNumber = users.GetUndoNumber(user);
    isInSave = users.GetState(user) >= kUserSaving && undoNumber != kNoUndoFile;
    try {
      if (isInSave && FindUndoFile(user, undoNumber, backup)) {
        isUndone = true;
        users.SetState(user, kUserUndone);
        users.Write();
      }
    } catch (...) {
      file_.Unlock(kConnectionLocks + user, 1);
      ReleaseWriterLease(users);
      throw;
    }
  }
  try {
    if (isUndone) {
      RestoreFromBackup(backup);
      FinishUndoing(user);
    } else if (undoNumber != kNoUndoFile) {
      const std::string mask = GetControlFilePaths(ControlFilePurpose::kRecovery).undo;
      const CBackupFile::Owner owner = GetBackupOwner(user, mask);
      if (isInSave && !IsCompleteWithoutUndo()) {
        backup.Open(mask, undoNumber, owner);  // throws if the file is missing or belongs to another infobase
        CBackupFile::ThrowBackupMissing(backup.GetPath());
      }
      if (isInSave && isReadOnly) {
        harmlessCrashedUsers_.set(user);
        file_.Unlock(kConnectionLocks + user, 1);
        ReleaseWriterLease(ActiveUserTableLock(*this));
        return true;
      }
      if (backup.Find(mask, undoNumber, owner) && IsPlanted(backup, GetPath())) backup.Close();
    }
    ReleaseUserItemLocks(user, backup);
    ActiveUserTableLock users(*this);
    users.Unregister(user);
    users.Write();
    file_.Unlock(kConnectionLocks + user, 1);
    DeleteUnusedItemLocks(users);
  } catch (...) {
    if (file_.HoldsLock(kConnectionLocks + user, 1)) file_.Unlock(kConnectionLocks + user, 1);
    file_.ReleaseWriterLease(false);
    throw;
  }
  // The undo file may be deleted only after this flush. Otherwise, a power loss could restore a state in
  // which the undo file is still needed.
  try {
    FlushToDiskIfNeeded();
    if (backup.IsOpen() && !IsNeededByCopy(backup, undoNumber, isUndone)) backup.Delete();
    ReleaseWriterLease(ActiveUserTableLock(*this));
  } catch (const CException&) {
    file_.ReleaseWriterLease(false);
  }
  FlushCache(true);
  return true;
}

// Opens the undo file of an interrupted save. Returns false if no undo file belongs to this save.
bool CPageFileView::FindUndoFile(uint16_t user, uint8_t undoNumber, CBackupFile& backup) {
  const std::string mask = GetControlFilePaths(ControlFilePurpose::kRecovery).undo;
  if (FindOwnBackup(user, undoNumber, mask, backup)) return true;
  try {
    backup.Open(mask, undoNumber, GetBackupOwner(user, mask));
  } catch (const CException&) {
    return false;
  }
  return !IsPlanted(backup, GetPath()) && IsBackupOfInterruptedSave(backup);
}

// Marks the save as undone. The order of the writes is the same as at the end of a normal save. The user
// table stays locked, so that no other user can start a save before the second copy of the transaction data
// is written.
void CPageFileView::FinishUndoing(uint16_t user) {
  ActiveUserTableLock users(*this);
  users.SetState(user, kUserQueued);
  users.Write();
  FlushToDiskIfNeeded();
  CopyTransData();
}

// Searches the folder for the undo file of a crashed user. If the infobase was renamed after the crash, the
// undo file still has the old name. An undo file with the new name may belong to an earlier save, and would
// damage the infobase. For this reason, all undo files are checked.
//
// Several undo files can match if the power has failed during a save, and the infobase was then renamed. In
// this case, `RankBackup` determines which one belongs to the last save. The modification times of the files
// are compared only if several files have the same rank. These times can be in the wrong order if the clock
// was set back or the folder was copied.
//
// Each undo file contains a hash of the infobase's name. If another file in the folder has this name now, the
// undo file may have been written for that file. In this case, it is used only if it also contains the ID of
// this file (`ReadInterruptedSave`).
bool CPageFileView::FindOwnBackup(uint16_t user, uint8_t undoNumber, const std::string& mask,
                                  CBackupFile& backup) {
  const fs::path ending = fs::path(mask).extension();  // undo files of lock files have a different extension
  std::set<uint16_t> others;
  for (const fs::path& file : ListFolder(GetPath()))
    if (!GetFile().IsSameFile(file)) others.insert(GetUndoFileMark(file, mask));
  const auto open = [&](const std::string& path, uint8_t number) {
    return backup.Find(path, number, {GetIdentity(), user});
  };
  std::set<std::string> found;
  for (fs::path& file : ListFolder(mask)) {
    if (!open(file.replace_extension(ending), undoNumber)) continue;
    const auto save = ReadInterruptedSave(backup);
    const bool isOurs = save && save->file == InterruptedSave::kThis;
    if (!IsPlanted(backup, GetPath()) && (isOurs || !others.contains(backup.ReadInfobaseMark())) &&
        IsBackupOfInterruptedSave(backup))
      found.insert(backup.GetPath());
    backup.Close();
  }
  if (found.empty()) return false;
  if (found.size() == 1) return open(*found.begin(), 0);  // avoids `RankBackup`, which reads all old pages
  std::tuple best(BackupRank(), fs::file_time_type::min(), std::string());
  for (const std::string& path : found) {
    std::error_code error;
    if (open(path, 0)) best = std::max(best, {RankBackup(backup), fs::last_write_time(path, error), path});
    backup.Close();
  }
  return open(std::get<std::string>(best), 0);
}

// Reports whether another copy of the infobase needs this undo file. This happens if a save was interrupted,
// and the user then renamed or moved the infobase and put a backup in its place. This program now uses the
// backup, but the old pages that the renamed infobase needs exist only in this undo file.
bool CPageFileView::IsNeededByCopy(CBackupFile& backup, uint8_t undoNumber, bool isUndone) noexcept {
  try {
    if (!IsInfobase(GetType())) return false;
    const auto save = ReadInterruptedSave(backup);
    if (!save) return false;
    const bool belongsToCopy =
        save->file == InterruptedSave::kCopy || save->oldVersion > GetTransData().version;
    if (belongsToCopy && !isUndone) return true;
    const std::vector<fs::path> files = ListFolder(GetPath());
    return std::ranges::any_of(files,
                               [&](const fs::path& file) { return IsInterruptedCopy(file, undoNumber); });
  } catch (const CException&) {
    return true;
  }
}

// Releases the item locks of a crashed user if other users are active. Otherwise, this isn't necessary,
// because the entire lock file is deleted later. Errors don't stop the recovery.
void CPageFileView::ReleaseUserItemLocks(uint16_t user, CBackupFile& backup) {
  if (!itemLocks_ || !backup.IsOpen()) return;
  {
    ActiveUserTableLock users(*this);
    if (!HasOtherLiveUsers(users, user)) return;
  }
  try {
    LoggedItemLocks locks;
    backup.Read(
        CBackupFile::kFirstRecord, GetFileData().pageCount, kFirstItemLock, kLastItemLock,
        [&locks](const CBackupFile::Record& record) { locks.Add(record.kind, record.number, record.data); });
    if (!locks.Empty()) itemLocks_->Release(user, locks);
  } catch (const CException&) {
  }
}

CBackupFile::Infobase CPageFileView::MakeBackupInfo() {
  return {GetPath(), [this](uint8_t number) { return ActiveUserTableLock(*this).IsUndoNumberTaken(number); },
          [this] { FlushToDiskIfNeeded(); }, IsEncrypted(),
          [this](CBackupFile& backup, uint8_t number) { return IsNeededByCopy(backup, number); }};
}

// Deletes the undo files and the lock file that crashed users have left behind. This is done when an
// encrypted infobase is edited again, because not everything in these files is encrypted.
void CPageFileView::DeleteOrphanedBackups() noexcept {
  try {
    if (!IsEncrypted() || !CanWrite() || !CanWriteNow()) return;
    const std::string mask = GetControlFilePaths().undo;
    CBackupFile::DeleteOrphans(mask, GetBackupOwner(0, mask), MakeBackupInfo());
    const ActiveUserTableLock users(*this);
    DeleteUnusedItemLocks(users);
  } catch (const CException&) {  // this is tried again when the infobase is next edited
  }
}

}  // namespace storage
