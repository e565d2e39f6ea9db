// Saves the changes of a transaction. The order of writes and flushes ensures that after any crash, the file
// is either in the old or in the new state:
//
//   1  Write the old title and transaction data to the undo file, which already contains the old images of
//      the changed pages. Flush the undo file and its name in the folder.
//   2  Overwrite the second copy of the transaction data with the first one, and set the user's state in the
//      user table to kUserSaving. Flush the infobase. If the two copies were different before, write and
//      flush the user table once more at the start of this step. Otherwise, a power loss could combine the
//      new second copy with the state kUserSaving that an earlier save has left on the disk.
//   3  Write the changed pages.
//   4  Write the title and the first copy of the transaction data. Flush the infobase.
//   5  Set the user's state to kUserQueued. Flush the infobase. From now on, the save is valid.
//   6  Write the second copy of the transaction data. Add the freed pages to the chain of free pages.
//   7  Release edit control (the right to save) and the user's locks on items, and remove the number of the
//      undo file from the user table. Delete the undo file, which has not been needed since step 5.
//
// If one of the first five steps fails, `UndoSave` restores the old pages, and edit control is released. The
// item locks are kept. The next save needs a new undo file (`needsNewBackup_`), because after a failed flush,
// the content of the old one is uncertain. The old undo file is deleted only after the infobase was flushed
// with the number of the new one.
//
// If a program finds a crashed user with the state kUserSaving, it restores the old pages. As long as a user
// has this state, the second copy of the transaction data must not change, because it shows which undo file
// belongs to the save. Every flush is necessary. Before you remove one or change the order, consider all
// possible crashes, including those during a recovery.
#include <algorithm>
#include <array>
#include <set>

#include "common/exception.h"
#include "engine/storage/infobase_file/active_user_table_lock.h"
#include "engine/storage/infobase_file/nested_transaction_state.h"
#include "engine/storage/infobase_file/page_file_transaction.h"
#include "language/enu/strings.h"

namespace storage {

using common::CException;

namespace {

constexpr char kLastSaveValue[] = "__pflu";

}  // namespace

// Prepares the transaction data that the save will write. Doesn't change the file.
TransData CPageFileTransaction::PrepareFileState() {
  TransData state = view_.GetSavedState();
  state.version = GetNextVersion();
  if (GetCallbacks() && view_.MustFlushToDisk()) {
    const std::string text =
        "\r\n" + userName_ + "(" + std::to_string(user_) + "):" + std::to_string(state.version) + "\r\n";
    GetCallbacks()->SaveValue(kLastSaveValue,
                              {reinterpret_cast<const uint8_t*>(text.c_str()), text.size() + 1});
  }
  state.roots = GetTopLevel().roots;
  if (!state.HasRoomForRoots())
    throw CException(TAV_FAILED, "An infobase has no room for so many root pages.");
  view_.CancelUniqueIDReservations();
  return state;
}

void CPageFileTransaction::Save(const Report& report) {
  try {
    if (GetCallbacks()) GetCallbacks()->Commit();
    report(1);
    const bool isChanged = !levels_.empty() && GetTopLevel().changed;
    if (isChanged && view_.IsNew())
      SaveNewFile(report);
    else if (isChanged)
      SaveChanges(report);
  } catch (...) {
    if (view_.IsNew()) MarkFailed();
    if (!hasFailed_) DropChanges();
    throw;
  }
  DropAllLevels();
  EndEditing();
}

// A new file needs no undo file. If its first save fails, the entire file is deleted.
void CPageFileTransaction::SaveNewFile(const Report& report) {
  if (!view_.IsBeingCreated()) {
    if (FinishNewFileProc finish = GetFinishNewFileProc()) finish(*this);
    GetTopLevel().roots.streams.try_emplace(kUniverseStream);
  }
  TransData state = PrepareFileState();
  space_.Store();
  report(2);
  std::vector<uint32_t> freed = WritePages(state, report);
  state.stamps.fill(static_cast<uint16_t>(state.version));
  if (GetTopLevel().title) view_.SetTitle(*GetTopLevel().title);
  view_.SetTransData(state);
  if (!view_.IsBeingCreated()) {
    view_.FlushToDiskIfNeeded();
    if (view_.MustFlushToDisk()) view_.file_.FlushDirectory();
    view_.SetDescOK();
  }
  FinishSaving(state, std::move(freed));
}

// Reports whether a lock file can be saved without an undo file, because only one page has changed. A lock
// file must survive a crash of its program, but not a power loss.
//
// Saving it this way is safe, because the system completes a write even if the program is killed. The header
// with the new version number is written first. If the program crashes before it writes the page, the old
// page is still valid for the new version.
bool CPageFileTransaction::ChangesOnePageOfLockFile() {
  const Level& level = GetTopLevel();
  const RootPageTable& roots = view_.GetSavedRoots();
  return !view_.MustFlushToDisk() && level.pages.GetPageCount() == 1 && level.freed.empty() && !level.title &&
         level.roots.addresses == roots.addresses && level.roots.streams == roots.streams;
}

// Prepares the undo file for the save of a lock file: writes the old images of all pages that will change. In
// other files, this happens when a page is first changed. Because only one program at a time has a lock file
// open, the old pages are still in the file now.
void CPageFileTransaction::LogLockFile() {
  CreateBackup();
  std::set<uint32_t> numbers = GetTopLevel().freed;
  for (const PageId page : GetTopLevel().pages.GetPages()) numbers.insert(PageCache::GetKey(page));
  // New pages have no old image.
  numbers.erase(numbers.lower_bound(view_.GetFileSizeInPages()), numbers.end());
  std::array<uint8_t, kPageSize> image;
  for (const uint32_t number : numbers) {
    view_.ReadPage(number, image.data());
    view_.BackUpPage(number, image.data(), *backup_);
  }
}

void CPageFileTransaction::SaveChanges(const Report& report) {
  TransData state = PrepareFileState();
  std::vector<uint32_t> freed;
  bool isMarked = false;
  // Checks that no other edition of the infobase was copied over the file during the save. In network folders
  // that hide locks, this is slow, so only the checks at the start and at the end of the save are made there.
  const auto checkFileNotReplaced = [this] {
    if (!view_.file_.AreLocksHidden()) CheckIsRegistered(ActiveUserTableLock(view_));
  };
  try {
    if (ChangesOnePageOfLockFile()) {
      const uint32_t number = PageCache::GetKey(GetTopLevel().pages.GetPages().front());
      state.stamps[number % 256] = static_cast<uint16_t>(state.version);
      view_.WriteFirstTransData(state);
      freed = WritePages(state, report);
      return FinishSaving(state, std::move(freed));
    }
    if (!view_.MustFlushToDisk()) LogLockFile();
    if (GetTopLevel().title) view_.BackUpTitle(*backup_);
    view_.BackUpTransData(*backup_);
    FlushBackup();
    if (!view_.IsTransDataCopied()) {
      ActiveUserTableLock(view_).Write();
      view_.FlushToDiskIfNeeded();
    }
    MarkSaving(isMarked);
    view_.FlushToDiskIfNeeded();
    checkFileNotReplaced();
    space_.Store();
    report(2);
    freed = WritePages(state, report);
    // A backup program may have read pages during the save, because it takes no locks. The cache of the
    // network folder would then still contain their old content.
    view_.DropStaleCachedContent();
    report(80);
    checkFileNotReplaced();
    if (GetTopLevel().title) view_.SetTitle(*GetTopLevel().title);
    view_.WriteFirstTransData(state);
    view_.FlushToDiskIfNeeded();
    report(81);
    CheckIsRegistered(ActiveUserTableLock(view_));
    SetUserState(kUserQueued);
    view_.FlushToDiskIfNeeded();
    checkFileNotReplaced();
  } catch (...) {
    if (isMarked) UndoSave();
    CheckHasNotFailed();
    throw;
  }
  report(85);
  FinishSaving(state, std::move(freed));
  report(95);
}

void CPageFileTransaction::MarkSaving(bool& isMarked) {
  ActiveUserTableLock users(view_);
  CheckIsRegistered(users);
  uint16_t holder = users.GetFirstWaitingUser();
  for (uint16_t other = kFirstUser; other <= kLastUser; ++other)
    if (other != user_ && users.IsUserRegistered(other) && users.GetState(other) >= kUserSaving)
      holder = other;
  if (holder != user_)
    CException::Throw(TAV_FAILED, msg::kOtherUserIsSaving,
                      {holder == 0 ? std::string() : users.GetName(holder), view_.GetPath()});
  view_.CopyTransData();
  users.SetState(user_, kUserSaving);
  // Set this before writing, because a write that fails may still have changed the file.
  isMarked = true;
  users.Write();
}

// Throws if saving would lose data. If the user is no longer registered in this file, another edition of the
// infobase was copied over it, and saving would destroy that edition. If another file now has the name of
// this file, the saved changes would be lost.
void CPageFileTransaction::CheckIsRegistered(const ActiveUserTableLock& users) {
  view_.CheckIsRegistered(users, user_, kUserQueued);
  // In network folders that hide locks, `IsReplaced` compares the user table in this file with the one in the
  // file that now has this name. Only the table in this file contains the user's entry.
  const bool isReplaced = view_.file_.AreLocksHidden()
                              ? view_.file_.IsReplaced(kUserTablePage * kPageSize)
                              : view_.MustFlushToDisk() && view_.GetFile().IsReplaced();
  if (isReplaced) CException::Throw(TAV_FAILED, msg::kRemovedOrReplaced, {view_.GetPath()});
}

void CPageFileTransaction::SetUserState(UserState userState) {
  ActiveUserTableLock users(view_);
  users.SetState(user_, userState);
  users.Write();
}

void CPageFileTransaction::FlushBackup() {
  if (!view_.MustFlushToDisk()) return backup_->WriteBufferedRecords();
  backup_->Flush();
  if (!isBackupNamePermanent_) backup_->FlushDirectory();
  isBackupNamePermanent_ = true;
}

// Writes all pages that this transaction has changed, in ascending order of their numbers. Sets the change
// stamps in `state.stamps` for all pages that change. Returns the pages that are free now.
std::vector<uint32_t> CPageFileTransaction::WritePages(TransData& state, const Report& report) {
  Level& level = GetTopLevel();
  std::vector<PageId> pages = level.pages.GetPages();
  if (level.newPages) {
    const std::vector<PageId> more = level.newPages->GetPages();
    pages.insert(pages.end(), more.begin(), more.end());
  }
  PageFile::Writer writer(view_);
  uint32_t lastPercent = 2;
  for (size_t i = 0; i < pages.size(); ++i) {
    const uint32_t number = PageCache::GetKey(pages[i]);
    if (level.freed.contains(number)) continue;
    PageHandle page = MakeHandle(number, PageLock(pages[i]), true);
    const uint16_t kind = GetPageKind(page.Bytes());
    if (kind <= kFreePage) {
      level.freed.insert(number);
      continue;
    }
    if (PageFlushProc flush = GetPageFlushProc(kind); flush && !flush(*this, page)) continue;
    SetStamp(page.WritableBytes(), state.version);
    writer.Write(number, page.Bytes());
    state.stamps[number % 256] = static_cast<uint16_t>(state.version);
    if (const uint32_t percent = static_cast<uint32_t>(2 + 78 * (i + 1) / pages.size());
        percent != lastPercent)
      report(lastPercent = percent, "PF-01");
  }
  writer.Finish();
  for (uint32_t number : level.freed) state.stamps[number % 256] = static_cast<uint16_t>(state.version);
  return {level.freed.begin(), level.freed.end()};
}

// Step 6 of the save (see the top of this file). The save is already valid, so errors can only cause free
// pages to be lost. If the second copy of the transaction data could not be written, the next save writes it.
void CPageFileTransaction::FinishSaving(const TransData& state, std::vector<uint32_t> freedPages) noexcept {
  version_ = state.version;
  view_.ApplySavedFileState(state);
  try {
    view_.WriteSecondTransData(state);
    for (uint32_t page : freedPages) view_.DropCachedPage(page);
    space_.Free(std::move(freedPages), state.version, [this] { view_.FlushToDiskIfNeeded(); });
  } catch (const CException&) {
  }
}

// Restores the old state after a failed save. If the connection to a network folder was lost, tries again
// until the folder can be reached or the timeout has passed. If the old state can't be restored, or another
// machine is already writing to the infobase, this transaction can no longer be used (`MarkFailed`).
void CPageFileTransaction::UndoSave() noexcept {
  for (RetryTimer timer(GetTimeoutMilliseconds(), 500);;) {
    const uint32_t brokenConnections = platform::CountBrokenConnections();
    try {
      if (!view_.CanWriteNow()) {
        view_.UndoLateWrite(user_, *backup_);
        return MarkFailed();
      }
      if (view_.file_.AreLocksHidden()) {
        if (!view_.Reopen()) return MarkFailed();
        backup_->Reopen(view_.GetBackupOwner(user_, backup_->GetPath()));
      }
      // If another edition was copied over the file, it must not be changed. If the connection was lost, the
      // user's state in the file may be lost, too, so any state is accepted.
      view_.CheckIsRegistered(ActiveUserTableLock(view_), user_,
                              view_.file_.AreLocksHidden() ? kUserFree : kUserQueued);
      // The save may have failed after changing the user's state. Set it back to kUserSaving, so that other
      // programs undo the save if this program crashes now.
      SetUserState(kUserSaving);
      view_.RestoreFromBackup(*backup_);
      view_.FinishUndoing(user_);
      return view_.FlushCache(true);
    } catch (const CException&) {
      const bool mayReconnect =
          view_.file_.AreLocksHidden() && platform::CountBrokenConnections() != brokenConnections;
      if (!mayReconnect || !timer.WaitForRetry()) return MarkFailed();
    }
  }
}

// Discards all changes after a failed save. The file is in its old state.
void CPageFileTransaction::DropChanges() noexcept {
  needsNewBackup_ = backup_ != nullptr;
  if (GetCallbacks()) GetCallbacks()->Rollback();
  DropAllLevels();
  if (!hasWriteControl_) return;
  try {
    ReleaseWriteControl();
  } catch (const CException&) {  // the user keeps edit control until the next save or `UnregisterUser`
  }
}

// Ends the work of a transaction whose save could neither be completed nor undone. The user's slot, state and
// undo file are kept. To other programs, the user seems to have crashed, so one of them will undo the save.
void CPageFileTransaction::MarkFailed() noexcept {
  hasFailed_ = true;
  SetWriteControl(false);
  DropAllLevels();
  itemLocks_.TruncateAt(0);
  backup_.reset();
  if (user_ != 0) view_.ReleaseUserLocks(std::exchange(user_, uint16_t{0}));
}

// ---- The undo file and the item locks.

namespace {

void WriteItemLocks(CBackupFile& backup, const LoggedItemLocks& locks) {
  locks.ForEach([&backup](const LoggedItemLock& lock) { backup.Write(lock.kind, lock.number, lock.item); });
}

}  // namespace

void CPageFileTransaction::OpenBackup() {
  if (!backup_ || needsNewBackup_) CreateBackup();
}

// Creates the undo file for a save. An existing undo file is used again, except after a failed save, and in
// two cases in which a recovery would not find it: if it still has the old name of an infobase that was
// renamed, or if the user table doesn't contain its number. The number is missing if a backup was copied over
// the infobase.
void CPageFileTransaction::CreateBackup() {
  if (view_.IsNew()) return;
  const std::string mask = view_.GetControlFilePaths().undo;
  if (backup_ && !needsNewBackup_ && backup_->MatchesMask(mask) &&
      ActiveUserTableLock(view_).GetUndoNumber(user_) == undoNumber_)
    return;
  auto newBackup = std::make_unique<CBackupFile>();
  const uint8_t number = newBackup->Create(mask, view_.GetBackupOwner(user_, mask), view_.MakeBackupInfo());
  try {
    WriteItemLocks(*newBackup, itemLocks_);
    newBackup->WriteBufferedRecords();
    ActiveUserTableLock users(view_);
    view_.CheckIsRegistered(users, user_);
    users.SetUndoNumber(user_, number);
    users.Write();
  } catch (...) {
    newBackup->Delete();
    throw;
  }
  backup_.swap(newBackup);
  undoNumber_ = number;
  isBackupNamePermanent_ = false;
  DeleteBackup(std::move(newBackup));
}

void CPageFileTransaction::DeleteBackup(std::unique_ptr<CBackupFile> unneededBackup) noexcept {
  const bool followsFailedSave = std::exchange(needsNewBackup_, false);
  if (!unneededBackup) return;
  try {
    if (followsFailedSave) view_.FlushToDiskIfNeeded();
    unneededBackup->Delete();
  } catch (const CException&) {  // the file stays until another user needs its number
  }
}

// Removes the old images of a failed save from the undo file, because they use space on a disk that may be
// full.
void CPageFileTransaction::KeepOnlyItemLocks() noexcept {
  if (!backup_) return;
  try {
    backup_->SetPos(CBackupFile::kFirstRecord);
    WriteItemLocks(*backup_, itemLocks_);
    backup_->TruncateFile();
  } catch (const CException&) {
    needsNewBackup_ = true;
  }
}

void CPageFileTransaction::BackUpItemLocks(const LoggedItemLocks& locks) {
  CheckHasNotFailed();
  if (user_ == 0) return;
  OpenBackup();
  if (backup_) {
    WriteItemLocks(*backup_, locks);
    backup_->WriteBufferedRecords();
  }
  itemLocks_.Append(locks);
}

// Releases the item locks from `firstLock` on. Locks that can't be released now stay in `itemLocks_`, and the
// next call tries again.
void CPageFileTransaction::ReleaseItemLocks(size_t firstLock) noexcept {
  if (itemLocks_.GetEndOffset() <= firstLock) return;
  try {
    if (ItemLocks* locks = view_.GetItemLocks()) locks->Release(user_, itemLocks_.GetLocksFrom(firstLock));
    itemLocks_.TruncateAt(firstLock);
  } catch (const CException&) {
  }
}

// Ends editing: releases edit control and the item locks, and deletes the undo file.
void CPageFileTransaction::EndEditing() noexcept {
  if (hasFailed_ || user_ == 0) return;
  if (!hasWriteControl_ && !backup_ && itemLocks_.Empty()) return;
  auto backup = std::move(backup_);
  try {
    if (hasWriteControl_) {
      space_.Cancel();
      SetWriteControl(false);
      // Release edit control first, so that other users don't have to wait until all item locks are released.
      if (!itemLocks_.Empty()) view_.ReleaseEditControl(user_);
    }
    ReleaseItemLocks(0);
    ActiveUserTableLock users(view_);
    users.Dequeue(user_);
    users.SetState(user_, kUserRegistered);
    users.SetUndoNumber(user_, kNoUndoFile);
    users.Write();
  } catch (const CException&) {
    return;  // the undo file stays until another user needs its number
  }
  DeleteBackup(std::move(backup));
}

}  // namespace storage
