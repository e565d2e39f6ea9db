// A save. Its order of writes and flushes leaves either the old or the new state in the file after any crash.
//
//   1  the old title and transaction data join the old images of the changed pages in the undo file; flush
//      it and its name
//   2  the first copy of the transaction data goes over the second, the user's slot says "saving"; flush.
//      Unless the copies are alike before, the user table is first written again, and flushed: else a power
//      loss could join the new second copy with a mark that an earlier save has left on the disk
//   3  the changed pages are written
//   4  title and first copy of the transaction data; flush
//   5  the slot says "not saving"; flush: from here on the save counts
//   6  second copy; freed pages join the free ones
//   7  edit control and item locks are given back, the slot names no undo file, and the undo file, which
//      nobody has needed since 5, is deleted
//
// When a step up to 5 fails, the old images are written back (`UndoSave`), and edit control is given back.
// The item locks stay. The next save needs a new undo file (`isBackupSpent_`), because nobody knows what an
// undo file holds that could not be flushed. The old one is deleted after the infobase was flushed with the
// number of the new one.
//
// A program that finds a dead user in state "saving" writes the old images back. As long as a slot says so,
// the second copy stays the old one: by it the undo file of this save is known. So every flush has its
// reason: before you leave one out or change the order, go through all crashes, also those in the middle of a
// recovery.
#include <algorithm>
#include <array>
#include <set>

#include "common/exception.h"
#include "engine/storage/pages/locked_users.h"
#include "engine/storage/pages/page_file_level.h"
#include "engine/storage/pages/page_file_transaction.h"
#include "language/enu/strings.h"

namespace storage {

using common::CException;

namespace {

constexpr char kLastSaveValue[] = "__pflu";

}  // namespace

// Makes the transaction data that the save will write. Changes nothing in the file.
TransData CPageFileTransaction::PrepareState() {
  TransData state = view_.GetState();
  state.version = GetNextVersion();
  if (GetServices() && view_.IsDurable()) {
    const std::string text =
        "\r\n" + userName_ + "(" + std::to_string(user_) + "):" + std::to_string(state.version) + "\r\n";
    GetServices()->SaveValue(kLastSaveValue,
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
    if (GetServices()) GetServices()->Commit();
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
  DropLevels();
  EndEdit();
}

// A new file needs no undo file: if its first save fails, the whole file is deleted.
void CPageFileTransaction::SaveNewFile(const Report& report) {
  if (!view_.IsBeingCreated()) {
    if (DoneCreatingProc done = GetDoneCreatingProc()) done(*this);
    GetTopLevel().roots.streams.try_emplace(kUniverseStream);
  }
  TransData state = PrepareState();
  space_.Store();
  report(2);
  std::vector<uint32_t> freed = WritePages(state, report);
  state.stamps.fill(static_cast<uint16_t>(state.version));
  if (GetTopLevel().title) view_.SetTitle(*GetTopLevel().title);
  view_.SetTransData(state);
  if (!view_.IsBeingCreated()) {
    view_.FlushDurable();
    if (view_.IsDurable()) view_.file_.FlushDirectory();
    view_.SetDescOK();
  }
  FinishSave(state, std::move(freed));
}

// Whether the save of a lock file needs no undo file, because it changes a single page. A lock file has to
// survive the death of its program, but no power loss, and the system finishes the write of a killed program.
// The new version goes into the header first: if the page does not follow, the old page still belongs to that
// version.
bool CPageFileTransaction::ChangesOnePageOfLockFile() {
  const Level& level = GetTopLevel();
  const NamedRoots& roots = view_.GetRoots();
  return !view_.IsDurable() && level.pages.GetPageCount() == 1 && level.freed.empty() && !level.title &&
         level.roots.addresses == roots.addresses && level.roots.streams == roots.streams;
}

// Writes the old images of all pages of a lock file that the save will change. Other files log each page when
// it is first changed; a lock file is open in one program alone, so that the old pages still stand in it now.
void CPageFileTransaction::LogLockFile() {
  CreateBackup();
  std::set<uint32_t> numbers = GetTopLevel().freed;
  for (const PageId page : GetTopLevel().pages.GetPages()) numbers.insert(PageCache::GetKey(page));
  numbers.erase(numbers.lower_bound(view_.GetFileSizeInPages()), numbers.end());  // new ones
  std::array<uint8_t, kPageSize> image;
  for (const uint32_t number : numbers) {
    view_.ReadPage(number, image.data());
    view_.LogPage(number, image.data(), *backup_);
  }
}

void CPageFileTransaction::SaveChanges(const Report& report) {
  TransData state = PrepareState();
  std::vector<uint32_t> freed;
  bool isMarked = false;
  const auto checkFileNotReplaced = [this] {  // in a network folder, where that takes long, once has to do
    if (!view_.file_.HidesLocks()) CheckIsRegistered(LockedUsers(view_));
  };
  try {
    if (ChangesOnePageOfLockFile()) {
      const uint32_t number = PageCache::GetKey(GetTopLevel().pages.GetPages().front());
      state.stamps[number % 256] = static_cast<uint16_t>(state.version);
      view_.WriteFirstTransData(state);
      freed = WritePages(state, report);
      return FinishSave(state, std::move(freed));
    }
    if (!view_.IsDurable()) LogLockFile();
    if (GetTopLevel().title) view_.LogTitle(*backup_);
    view_.LogTransData(*backup_);
    FlushBackup();
    if (!view_.IsTransDataCopied()) {
      LockedUsers(view_).Write();
      view_.FlushDurable();
    }
    MarkSaving(isMarked);
    view_.FlushDurable();
    checkFileNotReplaced();
    space_.Store();
    report(2);
    freed = WritePages(state, report);
    view_.DropStaleContent();  // what a backup, which takes no locks, has read meanwhile
    report(80);
    checkFileNotReplaced();
    if (GetTopLevel().title) view_.SetTitle(*GetTopLevel().title);
    view_.WriteFirstTransData(state);
    view_.FlushDurable();
    report(81);
    CheckIsRegistered(LockedUsers(view_));
    SetState(kUserQueued);
    view_.FlushDurable();
    checkFileNotReplaced();
  } catch (...) {
    if (isMarked) UndoSave();
    CheckUsable();
    throw;
  }
  report(85);
  FinishSave(state, std::move(freed));
  report(95);
}

void CPageFileTransaction::MarkSaving(bool& isMarked) {
  LockedUsers users(view_);
  CheckIsRegistered(users);
  uint16_t holder = users.GetFirstInQueue();
  for (uint16_t other = kFirstUser; other <= kLastUser; ++other)
    if (other != user_ && users.IsSlotTaken(other) && users.GetState(other) >= kUserSaving) holder = other;
  if (holder != user_)
    CException::Throw(TAV_FAILED, msg::kOtherUserIsSaving,
                      {holder == 0 ? std::string() : users.GetName(holder), view_.GetPath()});
  view_.CopyTransData();
  users.SetState(user_, kUserSaving);
  isMarked = true;  // before the write: one that fails may still have reached the file
  users.Write();
}

// What is saved in a file whose name another one has by now is lost, and so is an edition that was copied
// over the file.
void CPageFileTransaction::CheckIsRegistered(const LockedUsers& users) {
  view_.CheckIsRegistered(users, user_, kUserQueued);
  // In a network folder the user's entry tells: no other file has that page.
  const bool isReplaced = view_.file_.HidesLocks() ? view_.file_.IsReplaced(kUserTablePage * kPageSize)
                                                   : view_.IsDurable() && view_.GetFile().IsReplaced();
  if (isReplaced) CException::Throw(TAV_FAILED, msg::kRemovedOrReplaced, {view_.GetPath()});
}

void CPageFileTransaction::SetState(UserState state) {
  LockedUsers users(view_);
  users.SetState(user_, state);
  users.Write();
}

void CPageFileTransaction::FlushBackup() {
  if (!view_.IsDurable()) return backup_->WriteBuffered();
  backup_->Flush();
  if (!isBackupNamePermanent_) backup_->FlushDirectory();
  isBackupNamePermanent_ = true;
}

// Writes the private pages in the order of the file and enters the new version in `state.stamps` for all that
// change. Returns the pages that are free now.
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

// Step 6. The save is complete already: a failure here loses free pages at most. A second copy that stays old
// is written anew by the next save.
void CPageFileTransaction::FinishSave(const TransData& state, std::vector<uint32_t> freed) noexcept {
  version_ = state.version;
  view_.ApplySavedState(state);
  try {
    view_.WriteSecondTransData(state);
    for (uint32_t page : freed) view_.DropPage(page);
    space_.Free(std::move(freed), state.version, [this] { view_.FlushDurable(); });
  } catch (const CException&) {
  }
}

// Writes the old state back after a failed save. In a network folder it waits for a broken connection to come
// back. The transaction gives up when that does not help, or when another machine writes by now.
void CPageFileTransaction::UndoSave() noexcept {
  for (RetryTimer timer(GetTimeoutMilliseconds(), 500);;) {
    const uint32_t brokenConnections = platform::CountBrokenConnections();
    try {
      if (!view_.CanWriteNow()) {
        view_.UndoLateWrite(user_, *backup_);
        return MarkFailed();
      }
      if (view_.file_.HidesLocks()) {
        if (!view_.Reopen()) return MarkFailed();
        backup_->Reopen(view_.GetBackupOwner(user_, backup_->GetPath()));
      }
      // Another edition that has come must stay as it is. A broken connection may have lost the user's state.
      view_.CheckIsRegistered(LockedUsers(view_), user_, view_.file_.HidesLocks() ? kUserFree : kUserQueued);
      SetState(kUserSaving);  // the last step may have changed it
      view_.RestoreFromBackup(*backup_);
      view_.EndUndoing(user_);
      return view_.FlushCache(true);
    } catch (const CException&) {
      const bool mayReconnect =
          view_.file_.HidesLocks() && platform::CountBrokenConnections() != brokenConnections;
      if (!mayReconnect || !timer.WaitForRetry()) return MarkFailed();
    }
  }
}

// Forgets all changes after a failed save. The file is in its old state.
void CPageFileTransaction::DropChanges() noexcept {
  needsNewBackup_ = backup_ != nullptr;
  if (GetServices()) GetServices()->Rollback();
  DropLevels();
  if (!hasWriteControl_) return;
  try {
    ReleaseWriteControl();
  } catch (const CException&) {  // this user keeps edit control until his next save, or his end
  }
}

// Ends the work of a transaction whose save could be neither finished nor undone. Slot, state and undo file
// stay as they are, and the user looks dead: another program will undo his save.
void CPageFileTransaction::MarkFailed() noexcept {
  hasFailed_ = true;
  SetWriteControl(false);
  DropLevels();
  itemLocks_.Truncate(0);
  backup_.reset();
  if (user_ != 0) view_.AbandonUser(std::exchange(user_, uint16_t{0}));
}

// ---- The undo file and what depends on it.

namespace {

void WriteItemLocks(CBackupFile& backup, const LoggedItemLocks& locks) {
  locks.ForEach([&backup](const LoggedItemLock& lock) { backup.Write(lock.kind, lock.number, lock.item); });
}

}  // namespace

void CPageFileTransaction::OpenBackup() {
  if (!backup_ || needsNewBackup_) CreateBackup();
}

// Makes the undo file of a save, unless there is one that a recovery would find. One that is spent is
// replaced, and so is one that has kept the former name of a renamed infobase.
void CPageFileTransaction::CreateBackup() {
  if (view_.IsNew()) return;
  const std::string mask = view_.GetControlFilePaths().undo;
  if (backup_ && !needsNewBackup_ && backup_->MatchesMask(mask)) return;
  auto newBackup = std::make_unique<CBackupFile>();
  const uint8_t number = newBackup->Create(mask, view_.GetBackupOwner(user_, mask), view_.MakeBackupInfo());
  try {
    WriteItemLocks(*newBackup, itemLocks_);
    newBackup->WriteBuffered();
    LockedUsers users(view_);
    users.SetUndoNumber(user_, number);
    users.Write();
  } catch (...) {
    newBackup->Delete();
    throw;
  }
  backup_.swap(newBackup);
  isBackupNamePermanent_ = false;
  DeleteBackup(std::move(newBackup));
}

void CPageFileTransaction::DeleteBackup(std::unique_ptr<CBackupFile> unneeded) noexcept {
  const bool followsFailedSave = std::exchange(needsNewBackup_, false);
  if (!unneeded) return;
  try {
    if (followsFailedSave) view_.FlushDurable();
    unneeded->Delete();
  } catch (const CException&) {  // it stays, until somebody needs its number
  }
}

// Drops the old images from the undo file of a save that failed: they take room on a disk that may be full.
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

void CPageFileTransaction::LogItemLocks(const LoggedItemLocks& locks) {
  CheckUsable();
  if (user_ == 0) return;
  OpenBackup();
  if (backup_) {
    WriteItemLocks(*backup_, locks);
    backup_->WriteBuffered();
  }
  itemLocks_.Append(locks);
}

// Locks that can't be released now stay in `itemLocks_`, and are tried again with the next ones.
void CPageFileTransaction::ReleaseItemLocks(size_t firstLock) noexcept {
  if (itemLocks_.GetEnd() <= firstLock) return;
  try {
    if (ItemLocks* locks = view_.GetItemLocks()) locks->Release(user_, itemLocks_.GetLocksFrom(firstLock));
    itemLocks_.Truncate(firstLock);
  } catch (const CException&) {
  }
}

// Ends an edit: gives back edit control and item locks, and deletes the undo file.
void CPageFileTransaction::EndEdit() noexcept {
  if (hasFailed_ || user_ == 0) return;
  if (!hasWriteControl_ && !backup_ && itemLocks_.Empty()) return;
  auto backup = std::move(backup_);
  try {
    if (hasWriteControl_) {
      space_.Cancel();
      SetWriteControl(false);
      if (!itemLocks_.Empty()) view_.ReleaseEditControl(user_);  // nobody waits for the locks
    }
    ReleaseItemLocks(0);
    LockedUsers users(view_);
    users.Dequeue(user_);
    users.SetState(user_, kUserRegistered);
    users.SetUndoNumber(user_, kNoUndoFile);
    users.Write();
  } catch (const CException&) {
    return;  // the undo file stays, until somebody needs its number
  }
  DeleteBackup(std::move(backup));
}

}  // namespace storage
