// How a save reaches its file, so that after any crash either the old or the new state stands there.
//
//   1  the old title and transaction data join the old images of the changed pages in the undo file; flush
//      it and its name
//   2  the first copy of the transaction data goes over the second, the user's slot says "saving"; flush
//   3  the changed pages are written
//   4  title and first copy of the transaction data; flush
//   5  second copy; the slot says "not saving"; flush: from here on the save counts
//   6  freed pages join the free ones
//   7  edit control and item locks are given back, the slot names no undo file; the undo file goes. Nobody
//      needs it since 5.
//
// When a step before 5 fails, what was written is undone, and edit control is given back. The item locks
// stay, listed in the undo file: the next save gets a new one, since nothing is known of a file that could
// not be flushed. The spent one goes only once the infobase says for good, with a flush, that it is not
// needed.
//
// Whoever finds a dead user in state "saving" puts the old images back. Every flush in this order has its
// reason: leave none out and change no step without going through all crashes, also those of a recovery.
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

// The transaction data as the save will write them. Runs before anything is written.
TransData CPageFileTransaction::PrepareState() {
  TransData state = view_.GetState();
  state.version = std::max(state.version + 1, version_);
  if (GetServices() && view_.IsDurable()) {
    const std::string text =
        "\r\n" + userName_ + "(" + std::to_string(user_) + "):" + std::to_string(state.version) + "\r\n";
    GetServices()->SaveValue(kLastSaveValue,
                             {reinterpret_cast<const uint8_t*>(text.c_str()), text.size() + 1});
  }
  state.roots = Top().roots;
  if (!state.HasRoomForRoots())
    throw CException(TAV_FAILED, "An infobase has no room for so many root pages.");
  view_.CancelUniqueIDReservations();
  return state;
}

void CPageFileTransaction::Save(const Report& report) {
  try {
    if (GetServices()) GetServices()->Commit();
    report(1);
    const bool isChanged = !levels_.empty() && Top().changed;
    if (isChanged && view_.IsNew())
      SaveNewFile(report);
    else if (isChanged)
      SaveChanges(report);
  } catch (...) {
    if (view_.IsNew()) GiveUp();
    if (!givenUp_) DropChanges();
    throw;
  }
  ForgetLevels();
  EndEdit();
}

// A new file needs no undo file: until its first save is finished, it is deleted with its creator.
void CPageFileTransaction::SaveNewFile(const Report& report) {
  if (!view_.IsBeingMade()) {
    if (DoneCreatingProc done = GetDoneCreating()) done(*this);
    Top().roots.streams.try_emplace(kUniverseStream);
  }
  TransData state = PrepareState();
  space_.Store();
  report(2);
  std::vector<uint32_t> freed = WritePages(state, report);
  state.stamps.fill(static_cast<uint16_t>(state.version));
  if (Top().title) view_.SetTitle(*Top().title);
  view_.SetTransData(state);
  if (!view_.IsBeingMade()) {
    view_.FlushDurable();
    if (view_.IsDurable()) view_.file_.FlushDirectory();
    view_.SetDescOK();
  }
  FinishSave(state, std::move(freed));
}

// A program that is killed still finishes the page that it is writing. So a lock file, which needs to survive
// no more than that, needs no undo file for one page: its new version goes first, and hides nothing if the
// page does not follow.
bool CPageFileTransaction::ChangesOnePageOfLockFile() {
  const Level& level = Top();
  const NamedRoots& roots = view_.GetRoots();
  return !view_.IsDurable() && level.pages.GetPageCount() == 1 && level.freed.empty() && !level.title &&
         level.roots.addresses == roots.addresses && level.roots.streams == roots.streams;
}

// The old images of its other saves. Nobody else has the file open, so that they still stand there.
void CPageFileTransaction::LogLockFile() {
  MakeBackup();
  std::set<uint32_t> numbers = Top().freed;
  for (const PageId page : Top().pages.GetPages()) numbers.insert(PageCache::GetKey(page));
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
  try {
    if (ChangesOnePageOfLockFile()) {
      const uint32_t number = PageCache::GetKey(Top().pages.GetPages().front());
      state.stamps[number % 256] = static_cast<uint16_t>(state.version);
      view_.WriteFirstTransData(state);
      freed = WritePages(state, report);
      view_.WriteSecondTransData(state);
      return FinishSave(state, std::move(freed));
    }
    if (!view_.IsDurable()) LogLockFile();
    if (Top().title) view_.LogTitle(*backup_);
    view_.LogTransData(*backup_);
    FlushBackup();
    MarkSaving(isMarked);
    view_.FlushDurable();
    space_.Store();
    report(2);
    freed = WritePages(state, report);
    report(80);
    if (!view_.IsTransDataCopyWhole()) {  // it must stand while the first copy is written
      view_.CopyTransData();
      view_.FlushDurable();
    }
    if (Top().title) view_.SetTitle(*Top().title);
    view_.WriteFirstTransData(state);
    view_.FlushDurable();
    report(81);
    view_.WriteSecondTransData(state);
    SetState(kUserQueued);
    view_.FlushDurable();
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
  uint16_t holder = users.FirstInQueue();
  for (uint16_t other = kFirstUser; other <= kLastUser; ++other)
    if (other != user_ && users.IsTaken(other) && users.GetState(other) >= kUserSaving) holder = other;
  if (holder != user_)
    CException::Throw(TAV_FAILED, msg::kOtherUserIsSaving,
                      {holder == 0 ? std::string() : users.GetName(holder), view_.GetPath()});
  view_.CopyTransData();
  users.SetState(user_, kUserSaving);
  isMarked = true;  // a write that fails may have reached the file all the same
  users.Write();
}

void CPageFileTransaction::SetState(UserState state) {
  LockedUsers users(view_);
  users.SetState(user_, state);
  users.Write();
}

void CPageFileTransaction::FlushBackup() {
  if (!view_.IsDurable()) return backup_->WriteOut();
  backup_->Flush();
  if (!backupHasLastingName_) backup_->FlushDirectory();
  backupHasLastingName_ = true;
}

// Writes what is private in the order of the file, stamps the classes of all pages that change, and returns
// the pages that are free now.
std::vector<uint32_t> CPageFileTransaction::WritePages(TransData& state, const Report& report) {
  Level& level = Top();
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
    PageHandle page = Handle(number, PageLock(pages[i]), true);
    const uint16_t kind = KindOfPage(page.Bytes());
    if (kind <= kFreePage) {
      level.freed.insert(number);
      continue;
    }
    if (PageFlushProc flush = GetPageFlush(kind); flush && !flush(*this, page)) continue;
    SetStamp(page.Edit(), state.version);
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

// The save counts already: what fails from here on costs free pages at most.
void CPageFileTransaction::FinishSave(const TransData& state, std::vector<uint32_t> freed) noexcept {
  version_ = state.version;
  view_.TakeOverSave(state);
  try {
    for (uint32_t page : freed) view_.ForgetPage(page);
    space_.Free(std::move(freed), state.version, [this] { view_.FlushDurable(); });
  } catch (const CException&) {
  }
}

// The old state comes back before anybody hears of the failure.
void CPageFileTransaction::UndoSave() noexcept {
  for (Patience patience(GetTimeoutMilliseconds(), 500);;) {
    const uint32_t broken = platform::CountBrokenConnections();
    try {
      if (!view_.MayWrite()) {
        view_.TakeBackLateWrite(user_, *backup_);
        return GiveUp();
      }
      if (view_.file_.HidesLocks()) {
        if (!view_.Reopen()) return GiveUp();
        backup_->Reopen(view_.GetBackupOwner(user_, backup_->GetPath()));
      }
      SetState(kUserSaving);  // the last step may have changed it
      view_.PutBack(*backup_);
      return view_.FlushCache(true);
    } catch (const CException&) {
      const bool mayComeBack = view_.file_.HidesLocks() && platform::CountBrokenConnections() != broken;
      if (!mayComeBack || !patience.Wait()) return GiveUp();
    }
  }
}

// After a failed save, with the file in its old state.
void CPageFileTransaction::DropChanges() noexcept {
  isBackupSpent_ = backup_ != nullptr;
  if (GetServices()) GetServices()->Rollback();
  ForgetLevels();
  if (!hasWriteControl_) return;
  try {
    ReleaseWriteControl();
  } catch (const CException&) {  // others wait for the next save, or the end, of this user
  }
}

// Slot, state and undo file stay as they are. From now on this user looks dead, so that others can do what
// could not be done here, and nothing here touches them again.
void CPageFileTransaction::GiveUp() noexcept {
  givenUp_ = true;
  SetWriteControl(false);
  ForgetLevels();
  itemLocks_.Cut(0);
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
  if (!backup_ || isBackupSpent_) MakeBackup();
}

// For a save: in place of one that is spent, or was left behind when the infobase was renamed.
void CPageFileTransaction::MakeBackup() {
  if (view_.IsNew()) return;
  const std::string mask = view_.GetControlFilePaths().log;
  if (backup_ && !isBackupSpent_ && backup_->IsFoundBy(mask)) return;
  auto made = std::make_unique<CBackupFile>();
  const uint8_t number = made->Create(mask, view_.GetBackupOwner(user_, mask), view_.DescribeToBackup());
  try {
    WriteItemLocks(*made, itemLocks_);
    made->WriteOut();
    LockedUsers users(view_);
    users.SetUndoNumber(user_, number);
    users.Write();
  } catch (...) {
    made->Delete();
    throw;
  }
  backup_.swap(made);
  backupHasLastingName_ = false;
  DeleteBackup(std::move(made));
}

void CPageFileTransaction::DeleteBackup(std::unique_ptr<CBackupFile> unneeded) noexcept {
  const bool isSpent = std::exchange(isBackupSpent_, false);
  if (!unneeded) return;
  try {
    if (isSpent) view_.FlushDurable();
    unneeded->Delete();
  } catch (const CException&) {  // left over; its number is taken again when nobody names it
  }
}

// What the undo file holds of a save that did not come to pass took room on a disk that may be full.
void CPageFileTransaction::KeepItemLocksAlone() noexcept {
  if (!backup_) return;
  try {
    backup_->SetPos(CBackupFile::kFirstRecord);
    WriteItemLocks(*backup_, itemLocks_);
    backup_->Trim();
  } catch (const CException&) {
    isBackupSpent_ = true;
  }
}

void CPageFileTransaction::LogItemLocks(const LoggedItemLocks& locks) {
  CheckUsable();
  if (user_ == 0) return;
  OpenBackup();
  if (backup_) {
    WriteItemLocks(*backup_, locks);
    backup_->WriteOut();
  }
  itemLocks_.Append(locks);
}

// Locks that can't be released now are tried again with the next ones.
void CPageFileTransaction::ReleaseItemLocks(size_t first) noexcept {
  if (itemLocks_.GetEnd() <= first) return;
  try {
    if (ItemLocks* locks = view_.GetItemLocks()) locks->Release(user_, itemLocks_.From(first));
    itemLocks_.Cut(first);
  } catch (const CException&) {
  }
}

// The end of an edit: edit control, item locks and undo file go.
void CPageFileTransaction::EndEdit() noexcept {
  if (givenUp_ || user_ == 0) return;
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
    return;  // the undo file is left over; its number is taken again when nobody names it
  }
  DeleteBackup(std::move(backup));
}

}  // namespace storage
