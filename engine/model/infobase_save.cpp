// Saving the work on an infobase, and giving it up.
#include <algorithm>
#include <filesystem>

#include "common/exception.h"
#include "engine/model/infobase.h"
#include "engine/model/stored_master_marks.h"
#include "engine/model/user_texts.h"
#include "engine/storage/items/local_sets.h"
#include "engine/storage/items/registry.h"
#include "language/enu/strings.h"

namespace engine {

using common::CException;
using common::MultiCompletion;
using common::MultiCompletionProc;

namespace {

constexpr uint32_t kOwnCaches = 22;  // steps of "Commit-03" that a caller's percentages count on

void Report(common::CompletionProc progress, void* user, uint32_t percent, const char* step) {
  if (progress) progress(user, percent, step);
}

class Flag {
 public:
  explicit Flag(bool& flag) : flag_(flag) { flag = true; }
  ~Flag() { flag_ = false; }

 private:
  bool& flag_;
};

common::Bytes AsBytes(std::string_view text) {
  return {reinterpret_cast<const uint8_t*>(text.data()), text.size()};
}

// Stores where the master was found: it may have been moved since the last save. What is written above an
// older master does not know the text of the one that was read before. So the stored version is lowered, and
// reconciling is needed when that is back. It stays above the older one, of which the user must still hear.
// The rest of the info is written again as it was read. Only reconciling changes that, and needs the shadow
// for itself.
void StoreMastersPath(CInfobase& shadow) {
  storage::CTransaction &work = shadow.GetWorkingTransaction(), &file = shadow.GetFileTransaction();
  auto info = storage::CPageFileView::GetShadowInfo(work);
  if (!info) info = storage::CPageFileView::GetShadowInfo(file);
  const std::string path = file.GetMaster()->GetFilePath();
  const uint32_t highest = file.GetMaster()->GetVersion() + 1;
  if (!info || (info->masterPath == path && info->masterVersion <= highest)) return;
  info->masterPath = path;
  info->masterVersion = std::min(info->masterVersion, highest);
  storage::CPageFileView::UpdateShadowInfo(work, *info);
}

}  // namespace

void CInfobase::StoreRevisionDate() {
  storage::RegistryBinarySave(*working_, kRevisionDateValue, AsBytes(GetRevisionDateString()));
}

uint64_t CInfobase::CountRecordsToIndex() {
  storage::LocalSets& sets = storage::GetLocalSets(*working_);
  return uint64_t{sets.Get(storage::LocalSet::kToUnindex)->GetCount()} +
         sets.Get(storage::LocalSet::kToIndex)->GetCount();
}

void CInfobase::UpdateIndex(common::CompletionProc progress, void* user) {
  if (!GetServices().index || CountRecordsToIndex() == 0) return;
  CheckNothingIsOpen();
  const CallbackScope alone(*this,
                            AllowedCalls::kNothing);  // what was written meanwhile would not be indexed
  GetServices().index->UpdateIndex(*this, progress, user);
}

// The callbacks of other entry points, which still walk through what a save or a roll-back would replace.
void CInfobase::CheckNotInCallback() const {
  if (scopeDepth_ > 1) CException::Throw(TAV_REFUSED, msg::kRefusedDuringQuery);
}

// Elsewhere an open file can be neither deleted nor renamed. Here a save would succeed, and nobody would ever
// see it. The user's own name for the file may be a link, which leads to another one by now.
void CInfobase::CheckFileExists() {
  GetView().FollowRename();
  const platform::CFile& file = GetView().GetFile();
  std::error_code unknown;
  const bool isElsewhere =
      path_.starts_with('/') && !file.IsSameFile(path_) && std::filesystem::exists(path_, unknown);
  if (file.IsGone() || isElsewhere) CException::Throw(TAV_FAILED, msg::kRemovedOrReplaced, {path_});
  if (!file.IsSameFile(path_)) path_ = file.GetPath();
}

void CInfobase::ContinueTemplate(common::CompletionProc progress, void* user) {
  if (!continuesTemplate_ || !GetServices().editions) return;
  GetServices().editions->ContinueFromTemplate(*this, progress, user);
  continuesTemplate_ = false;
}

void CInfobase::Save(common::CompletionProc progress, void* user) {
  if (file_->GetAccess() == storage::kOpenForReading) return;
  CheckFileExists();
  CheckNotInCallback();
  CheckNothingIsOpen();
  const CallbackScope alone(*this, AllowedCalls::kNothing);
  Report(progress, user, 0, "Starting");
  ContinueTemplate(progress, user);
  StoreRevisionDate();
  if (!masters_.empty()) StoreMastersPath(*this);
  if (!masters_.empty() && !HasStoredMasterMarks(*this)) StoreMasterMarks(*this);
  const uint64_t records = CountRecordsToIndex();
  if (GetServices().index && records != 0) {
    const uint64_t indexing = (records / 2500 + 1000) * 10;
    const uint64_t writing =
        (GetSizeInPages() / 100 + 100) * uint64_t{file_->GetAccess() == storage::kOpenForCreating ? 1u : 25u};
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

// Throws unless all changes are saved. Texts of the master that locks have kept (`CBOldRecord`) are no
// changes.
void CInfobase::CheckIsSaved() const {
  CheckNotInCallback();
  CheckNothingIsOpen();
  bool isChanged = IsNew();
  if (ownWorking_) {
    isChanged |= working_->GetServices()->HasChanges();
    storage::ForEachKind([&]<class Item>() {
      if (std::is_same_v<Item, storage::CBOldRecord>) return;
      for (const storage::BITEMDESCRIPTOR& tree : Item::kKind.trees)
        isChanged |= working_->GetAddress(tree.root) != 0;
    });
  }
  if (isChanged) CException::Throw(TAV_FAILED, msg::kMustBeSavedFirst);
}

void CInfobase::PrepareSave() {
  for (const auto& [type, part] : parts_) part->PrepareSave();
}

// A failure leaves all work as it was, unless not even the file's old state could be put back.
void CInfobase::Commit(common::CompletionProc progress, void* user, storage::TAV_OPENTYPE accessAfterwards) {
  const uint32_t passing = ownWorking_ || !masters_.empty() ? 70 : 10;
  MultiCompletion job{progress, user, 0, passing + 35, 0, passing};
  CheckNothingIsOpen();
  sets_.Flush();
  if (ownWorking_) {
    try {
      file_->GetWriteControl();
      GetView().FlushCache(true);
      PrepareSave();
      working_->CommitToParent(this, MultiCompletionProc, &job);
    } catch (...) {
      file_->ReleaseWriteControl();
      throw;
    }
  } else if (masters_.empty()) {
    PrepareSave();
  }

  job.weightDone = passing;
  job.stepWeight = 10;
  CommitFile(MultiCompletionProc, &job);

  job.weightDone = passing + 10;
  job.stepWeight = 5;
  template_.reset();
  for (uint32_t i = 0; i < kOwnCaches; ++i) MultiCompletionProc(&job, i * 100 / kOwnCaches, "Commit-03");
  DiscardWork();
  StartWorkLevels();
  ClearCaches(Change::kSaved);
  MultiCompletionProc(&job, 100, "Commit-04");
  EndAccess(accessAfterwards);
  NotifyBinders([](Binder& binder) { binder.OnSaved(); });
}

// What was saved or rolled back is so, also when others are kept out for longer than is needed.
void CInfobase::EndAccess(storage::TAV_OPENTYPE access) {
  try {
    ChangeAccess(access);
  } catch (const CException&) {
  }
}

// When this fails the pages below have put the old state back. The work still stands in its own layer, and is
// kept with its locks, to be saved again.
void CInfobase::CommitFile(common::CompletionProc progress, void* user) {
  try {
    const Flag writing(isWriting_);
    file_->Commit(progress, user);
  } catch (const CException& failure) {
    if (ContinueWork()) throw;
    hasFailedSave_ = true;
    throw CException(failure.GetCode() == TAV_CHANGED ? TAV_FAILED : failure.GetCode(), failure.GetText());
  } catch (...) {
    hasFailedSave_ = !ContinueWork();
    throw;
  }
}

bool CInfobase::ContinueWork() noexcept {
  if (!ownWorking_) return false;
  if (file_->HasFailed()) {  // the work can still be read, above what the file holds by now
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
  } catch (const CException&) {  // the file is out of reach, and as it was when this save began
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
  DiscardWork();
  file_->Rollback(true);
  template_.reset();
  StartWorkLevels();
  UpdateReconcileNeeded();
  ClearCaches(Change::kRolledBack);
  NotifyBinders([](Binder& binder) { binder.OnSaved(); });
  RefreshBinders();  // when others save meanwhile, the rollback begins again
  EndAccess(storage::kOpenForReading);
}

}  // namespace engine
