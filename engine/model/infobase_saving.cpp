// Saves the changes to an infobase, or discards them.
#include <algorithm>
#include <filesystem>

#include "common/exception.h"
#include "engine/model/field_backup_for_new_edition.h"
#include "engine/model/infobase.h"
#include "engine/model/revision_author_and_date.h"
#include "engine/storage/database_items/changed_record_sets.h"
#include "engine/storage/database_items/infobase_property_storage.h"
#include "language/enu/strings.h"

namespace engine {

using common::CException;
using common::MultiCompletion;
using common::MultiCompletionProc;

namespace {

// Number of progress reports called "Commit-03". Callers rely on this number when they calculate percentages.
constexpr uint32_t kCacheReportCount = 22;

constexpr int kMaxAttemptsWhileOthersSave = 3;

void Report(common::CompletionProc progress, void* user, uint32_t percent, const char* step) {
  if (progress) progress(user, percent, step);
}

class ScopedFlag {
 public:
  explicit ScopedFlag(bool& flag) : flag_(flag) { flag = true; }
  ~ScopedFlag() { flag_ = false; }

 private:
  bool& flag_;
};

// Prevents others from saving until the object is destroyed or this infobase was saved.
class SoleWriterScope {
 public:
  explicit SoleWriterScope(storage::CPageFileTransaction& file) : file_(file) { file.GetWriteControl(); }
  ~SoleWriterScope() {
    try {
      file_.ReleaseWriteControl();
    } catch (const CException&) {  // the next save or the end of editing tries again
    }
  }

 private:
  storage::CPageFileTransaction& file_;
};

// Counts how often the index update had to start again because others have saved in the meantime. From the
// fourth attempt on, the others wait until the update is done. Otherwise, it might never end.
class InterruptedIndexUpdates final : public InfobasePart {
 public:
  explicit InterruptedIndexUpdates(CInfobase&) {}
  int count = 0;
};

common::Bytes AsBytes(std::string_view text) {
  return {reinterpret_cast<const uint8_t*>(text.data()), text.size()};
}

// Updates the information about the master that is stored in the shadow.
//
// The path is updated because the master may have been moved since the last save.
//
// If the master is now older than the one that was used before, the stored version of the master is lowered.
// The changes in the shadow are then based on the texts of the older master, so reconciling will be necessary
// when the newer master is back. The stored version stays higher than that of the older master, so that the
// user is still warned that the master is older.
//
// All other information is written back as it was read. Nobody else can have changed it in the meantime,
// because only reconciling does this, and it requires exclusive access to the shadow.
void UpdateMasterInfo(CInfobase& shadow) {
  storage::CTransaction &work = shadow.GetWorkingTransaction(), &file = shadow.GetFileTransaction();
  auto info = storage::CPageFileView::GetShadowInfo(work);
  if (!info) info = storage::CPageFileView::GetShadowInfo(file);
  const std::string path = file.GetMaster()->GetFilePath();
  const uint32_t maxVersion = file.GetMaster()->GetVersion() + 1;
  if (!info || (info->masterPath == path && info->masterVersion <= maxVersion)) return;
  info->masterPath = path;
  info->masterVersion = std::min(info->masterVersion, maxVersion);
  storage::CPageFileView::UpdateShadowInfo(work, *info);
}

}  // namespace

void CInfobase::StoreRevisionDate() {
  storage::RegistryBinarySave(*working_, kRevisionDateValue, AsBytes(GetRevisionDateString()));
}

uint64_t CInfobase::CountRecordsToIndex() {
  storage::ChangedRecordSets& sets = storage::GetChangedRecordSets(*working_);
  return uint64_t{sets.Get(storage::LocalSet::kToUnindex)->GetCount()} +
         sets.Get(storage::LocalSet::kToIndex)->GetCount();
}

void CInfobase::UpdateIndex(common::CompletionProc progress, void* user) {
  if (!GetServiceRegistry().index || CountRecordsToIndex() == 0) return;
  CheckNothingIsOpen();
  // Clients can't make changes during the update, because these changes would not be indexed.
  const CallbackScope alone(*this, AllowedCalls::kNothing);
  int& interruptions = Get<InterruptedIndexUpdates>().count;
  std::optional<SoleWriterScope> soleWriter;
  if (ownWorking_ && interruptions >= kMaxAttemptsWhileOthersSave) {
    soleWriter.emplace(*file_);
    GetView().FlushCache(true);
  }
  try {
    GetServiceRegistry().index->UpdateIndex(*this, progress, user);
  } catch (const CException& failure) {
    if (failure.GetCode() == TAV_CHANGED) ++interruptions;
    throw;
  }
  interruptions = 0;
}

// Throws if this is called from a callback of another entry point, which is still reading data that a save or
// rollback would replace.
void CInfobase::CheckNotInCallback() const {
  if (scopeDepth_ > 1) CException::Throw(TAV_REFUSED, msg::kRefusedDuringQuery);
}

// Throws if the file was deleted or replaced. Linux allows this even while the file is open. A save would
// then succeed, but nobody would ever see the saved data. The path that the user has opened may be a link, so
// this function also checks whether it leads to a different file now.
//
// After a network folder was mounted again, the open file still belongs to the old mount, and also seems to
// have been replaced. In this case, the file is opened again.
void CInfobase::CheckFileExists() {
  GetView().FollowRename();
  const platform::CFile& file = GetView().GetFile();
  const auto isRemovedOrReplaced = [&] {
    std::error_code unknown;
    const bool isOtherFile =
        path_.starts_with('/') && !file.IsSameFile(path_) && std::filesystem::exists(path_, unknown);
    return file.IsNoLongerAtPath() || isOtherFile;
  };
  if (isRemovedOrReplaced() && GetView().GetMainFile().AreLocksHidden()) GetView().Reconnect();
  if (isRemovedOrReplaced()) CException::Throw(TAV_FAILED, msg::kRemovedOrReplaced, {path_});
  if (!file.IsSameFile(path_)) path_ = file.GetPath();
}

void CInfobase::ContinueTemplate(common::CompletionProc progress, void* user) {
  if (!continuesTemplate_ || !GetServiceRegistry().editions) return;
  GetServiceRegistry().editions->ContinueFromTemplate(*this, progress, user);
  continuesTemplate_ = false;
}

void CInfobase::Save(common::CompletionProc progress, void* user, int attempt) {
  if (file_->GetAccess() == storage::kOpenForReading) return;
  CheckFileExists();
  CheckNotInCallback();
  CheckNothingIsOpen();
  const CallbackScope alone(*this, AllowedCalls::kNothing);
  Report(progress, user, 0, "Starting");
  std::optional<SoleWriterScope> soleWriter;
  if (ownWorking_ && attempt > kMaxAttemptsWhileOthersSave) {
    soleWriter.emplace(*file_);
    GetView().FlushCache(true);
    Get<InterruptedIndexUpdates>().count = 0;  // otherwise, the index update would let the others save again
  }
  ContinueTemplate(progress, user);
  StoreRevisionDate();
  if (!masters_.empty()) UpdateMasterInfo(*this);
  if (!masters_.empty() && !HasStoredMasterMarks(*this)) StoreMasterMarks(*this);
  const uint64_t records = CountRecordsToIndex();
  if (GetServiceRegistry().index && records != 0) {
    const uint64_t indexing = (records / 2500 + 1000) * 10;
    const uint64_t writing = (GetView().GetFileSizeInPages() / 100 + 100) *
                             uint64_t{file_->GetAccess() == storage::kOpenForCreating ? 1u : 25u};
    MultiCompletion job{progress, user, 0, 5300 + indexing + writing, 100, indexing};
    UpdateIndex(MultiCompletionProc, &job);
    job.weightDone = indexing + 300;
    job.stepWeight = writing;
    Commit(MultiCompletionProc, &job, storage::kOpenForReading);
  } else {
    Commit(progress, user, storage::kOpenForReading);
  }
  Report(progress, user, 100, "Done");
}

void CInfobase::CheckNothingIsOpen() const {
  for (const auto& [type, part] : parts_)
    if (part->HasOpenHandles()) CException::Throw(TAV_FAILED, msg::kRecordOrObjectIsOpen);
}

// Throws if there are unsaved changes. Old texts of the master's records (`CBOldRecord`) don't count as
// changes, because they are stored as soon as a record is locked.
void CInfobase::CheckIsSaved() const {
  CheckNotInCallback();
  CheckNothingIsOpen();
  bool isChanged = IsNew();
  if (ownWorking_) {
    isChanged |= working_->GetCallbacks()->HasChanges();
    storage::ForEachKind([&]<class Item>() {
      if (std::is_same_v<Item, storage::CBOldRecord>) return;
      for (const storage::BITEMDESCRIPTOR& tree : Item::kKind.trees)
        isChanged |= working_->GetAddress(tree.root) != 0;
    });
  }
  if (isChanged) CException::Throw(TAV_FAILED, msg::kMustBeSavedFirst);
}

void CInfobase::PrepareForSaving() {
  for (const auto& [type, part] : parts_) part->PrepareForSaving();
}

// Saves the changes. If this fails, the changes are kept, and can be saved again. If not even the old state
// of the file could be restored, the changes can still be read, but no longer saved. If a new infobase can't
// be saved, it is lost.
void CInfobase::Commit(common::CompletionProc progress, void* user, storage::TAV_OPENTYPE newAccess) {
  const uint32_t passWeight = ownWorking_ || !masters_.empty() ? 70 : 10;
  MultiCompletion job{progress, user, 0, passWeight + 35, 0, passWeight};
  CheckNothingIsOpen();
  sets_.Flush();
  if (ownWorking_) {
    try {
      file_->GetWriteControl();
      GetView().FlushCache(true);
      PrepareForSaving();
      working_->CommitToParent(this, MultiCompletionProc, &job);
    } catch (...) {
      file_->ReleaseWriteControl();
      throw;
    }
  } else if (masters_.empty()) {
    PrepareForSaving();
  }

  job.weightDone = passWeight;
  job.stepWeight = 10;
  CommitFile(MultiCompletionProc, &job);

  job.weightDone = passWeight + 10;
  job.stepWeight = 5;
  template_.reset();
  for (uint32_t i = 0; i < kCacheReportCount; ++i)
    MultiCompletionProc(&job, i * 100 / kCacheReportCount, "Commit-03");
  DiscardUnsavedChanges();
  StartTransactionLevels();
  ClearCaches(Change::kSaved);
  MultiCompletionProc(&job, 100, "Commit-04");
  TryChangeAccess(newAccess);
  NotifyBinders([](Binder& binder) { binder.OnInfobaseSaved(); });
}

// Ignores errors, because the save or rollback has already succeeded. At worst, others have to wait longer
// than necessary until they can edit the infobase.
void CInfobase::TryChangeAccess(storage::TAV_OPENTYPE access) {
  try {
    ChangeAccess(access);
  } catch (const CException&) {
  }
}

// Writes the changes to the file. If this fails, the file's transaction has already tried to restore the old
// state of the file. The unsaved changes still exist in their own layer. They are kept together with their
// locks, so that the user can save them again.
void CInfobase::CommitFile(common::CompletionProc progress, void* user) {
  try {
    const ScopedFlag writing(isWriting_);
    file_->Commit(progress, user);
  } catch (const CException& failure) {
    if (KeepUnsavedChanges()) throw;
    hasFailedSave_ = true;
    throw CException(failure.GetCode() == TAV_CHANGED ? TAV_FAILED : failure.GetCode(), failure.GetText());
  } catch (...) {
    hasFailedSave_ = !KeepUnsavedChanges();
    throw;
  }
}

bool CInfobase::KeepUnsavedChanges() noexcept {
  if (!ownWorking_) return false;
  if (file_->HasFailed()) {
    // The unsaved changes can still be read, together with the current content of the file.
    flushRequest_ = &GetView();
    return true;
  }
  try {
    file_->StartSubtransaction();
  } catch (const CException&) {
    return false;
  }
  try {
    PageCacheFlushed();
  } catch (const CException&) {  // the file can't be reached, but this save has not changed it
    ClearCaches(Change::kRefreshed);
  }
  return true;
}

void CInfobase::Rollback() {
  if (file_->GetAccess() == storage::kOpenForReading) return;
  CheckNotInCallback();
  if (IsNew()) CException::Throw(TAV_FAILED, msg::kMustBeSavedFirst);
  CheckNothingIsOpen();
  sets_.Flush();
  DiscardUnsavedChanges();
  file_->Rollback(true);
  template_.reset();
  StartTransactionLevels();
  UpdateReconcileNeeded();
  ClearCaches(Change::kRolledBack);
  NotifyBinders([](Binder& binder) { binder.OnInfobaseSaved(); });
  // Throws TAV_CHANGED if others have just saved. The caller then repeats the entire rollback.
  RefreshBinders();
  TryChangeAccess(storage::kOpenForReading);
}

}  // namespace engine
