#include "controls/document/editor/locking_record_writer.h"

#include <algorithm>

#include "controls/document/changes/table_of_contents_text_marking.h"
#include "controls/document/editor/record_serialization.h"
#include "controls/document/editor/record_write_count.h"
#include "controls/document/editor/strings.enu.h"
#include "controls/document/text/record_to_token_converter.h"
#include "controls/document/view/record_reader.h"
#include "controls/errors/exceptions_and_error_codes.h"
#include "manager/infobase_rollback_api.h"

namespace document {

using controls::Check;
using controls::Fail;

namespace {

uint64_t recordWriteCount = 0;

// Gives `record` the identity of `kept`, so that the infobase treats both as the same record.
void CopyIdentity(Record& record, const Record& kept) {
  record.id = kept.id;
  record.version = kept.version;
  record.isTagged = kept.isTagged;
  record.isReconciled = kept.isReconciled;
}

// Thrown if a new record can't be inserted because another user has locked the record above it.
class PositionInUseError : public common::CException {
 public:
  using CException::CException;
};

// Returns the text to store, with its heading text marked. If the user has deleted the text that was marked
// as the heading, the first paragraph becomes the heading. Hidden text at the end of this paragraph doesn't
// become part of the heading, because it may be an older version of the heading.
Record GetTextToStore(const RecordLayout& layout) {
  const Record& text = layout.Text();
  HeadingText heading = GetHeadingText(text);
  uint32_t shownEnd = 0;
  const bool isUnmarked = text.ForEachRun(heading.from, heading.to, [&](const TextLocation& place) {
    if (!layout.IsHidden(place)) shownEnd = place.RunEnd();
    return !place.run->isHeading;
  });
  if (isUnmarked && shownEnd > 0) heading.to = std::min(heading.to, shownEnd);
  return WithHeading(text, heading);
}

}  // namespace

uint64_t GetRecordWriteCount() {
  return recordWriteCount;
}

PageChangedError::PageChangedError()
    : CException(ZRCTRL_REFUSED, controls::Ctl_Text(msg::kChangedByOtherUser)) {}

bool LockingRecordWriter::ShowsAllRecords() {
  const std::string description = GetPageDescription(Page());
  return description.find("[universe]") != std::string::npos &&
         description.find("[sort") == std::string::npos;
}

std::optional<uint32_t> LockingRecordWriter::FindVersion(const tagTAVID& id) {
  uint32_t version = 0;
  const int32_t code = Tav_GetRecordVersion(Page(), &id, &version);
  if (code == TAV_NOT_FOUND) return std::nullopt;
  Check(code);
  return version;
}

tagTAVID LockingRecordWriter::GetRecordId(uint32_t index) {
  tagTAVID id{};
  Check(Tav_GetRecordID(Page(), index, &id));
  return id;
}

tagTAVID LockingRecordWriter::FindPreviousId(uint32_t index) {
  for (tagTAVID id{}; index > 0; --index) {
    const int32_t code = Tav_GetRecordID(Page(), index - 1, &id);
    if (code == TAV_OK) return id;
    if (code != TAV_NOT_FOUND) Check(code);
  }
  return {};
}

std::optional<uint32_t> LockingRecordWriter::FindIndex(const tagTAVID& id) {
  uint32_t index = 0;
  int32_t side = 0;
  if (Tav_FindRecordByID(Page(), &id, &index, &side) != TAV_OK || side != 0) return std::nullopt;
  return index;
}

void LockingRecordWriter::CheckNotOutdated(const std::vector<LoadedRecord*>& records) {
  for (const LoadedRecord* const record : records) {
    const Record& text = record->layout.Text();
    if (FindVersion(text.id) != text.version) ThrowChangedByOtherUser();
  }
}

void LockingRecordWriter::ThrowChangedByOtherUser() {
  LoadSavedChanges();
  Fail(ZRCTRL_REFUSED, msg::kChangedByOtherUser);
}

// Loads the changes that other users have saved. Search hits may now be in records that the page doesn't
// contain yet, so the hits are determined again. If the user cancels this, the old hits remain.
void LockingRecordWriter::LoadSavedChanges() {
  host_.MarkHitsOutdated();
  const auto follow = [](void* work, uint32_t, uintptr_t) -> int32_t {
    constexpr int32_t kGoOn = 0, kCancel = -1;
    return controls::Guarded([&] { static_cast<CommandProgress*>(work)->ReportActivity(); }) == ZRCTRL_OK
               ? kGoOn
               : kCancel;
  };
  Tav_RefreshInfobaseEx(Tav_GetBinderPageTav(Page()), follow, &progress_);
}

// Call this if a record could not be read, and the window therefore shows an error message instead of the
// record's text. Tries to read the record again, and always throws. If the text still can't be read, throws
// the original error. If another user has deleted or changed the record in the meantime, loads the changes
// and throws a different error.
//
// If the text can be read again, for example because the network is available again, shows the text and
// cancels the command, because the user hadn't seen this text. If the record's version could not be read
// before, any version that can be read now is regarded as a change by another user.
void LockingRecordWriter::ThrowReadError(uint32_t index, Record shown) {
  if (Page()) {
    const Record current = ReadPageRecord(Page(), index);
    if (current.isDeleted || current.version != shown.version) ThrowChangedByOtherUser();
    if (!current.isError) {
      LoadSavedChanges();
      throw CommandCanceled();
    }
  }
  CheckReadable(shown);
}

void LockingRecordWriter::Lock(uint32_t first, uint32_t last, bool alwaysLoadsChanges) {
  const auto& all = Records().Loaded();
  const auto loaded = [&](bool isLocked) {
    std::vector<LoadedRecord*> records;
    for (auto at = all.lower_bound(first); at != all.end() && at->first <= last; ++at)
      if (at->second->isLocked == isLocked) records.push_back(at->second.get());
    return records;
  };
  for (auto at = all.lower_bound(first); at != all.end() && at->first <= last; ++at)
    if (at->second->layout.Text().isError) ThrowReadError(at->first, at->second->layout.Text());
  if (!Page() || (!alwaysLoadsChanges && loaded(true).size() == last - first + 1)) return;

  const uint64_t externalChanges = Records().ExternalChangeCount();
  if (Records().IsEmptyPage()) {
    Record record = Record::MakeEmpty();
    Create(record, {});
    if (Records().ExternalChangeCount() != externalChanges) {
      host_.MarkRecordsOutdated();
      throw PageChangedError();
    }
    view_.OnRecordsInserted(0, 1);
    Records().SetRecord(0, std::move(record)).isLocked = LockPageRecords(0, 1) == TAV_OK;
    return;
  }
  // Check whether the records are outdated before locking them. Otherwise, they would already be locked when
  // the check fails, and this lock would block all other users until the next save.
  CheckNotOutdated(loaded(false));
  if (Records().ExternalChangeCount() != externalChanges) throw PageChangedError();
  LockRange(first, last, externalChanges);
  CheckNotOutdated(loaded(false));
  if (Records().ExternalChangeCount() != externalChanges) throw PageChangedError();
  for (LoadedRecord* const record : loaded(false)) record->isLocked = true;
}

// Locks a long range of records in parts, so that the host can show the progress and the user can cancel.
// Canceling releases all locks at once, because they can't be released individually. So the range is only
// split into parts if nothing else is locked. Each part starts with the last record of the previous one.
// Otherwise, records that other users insert between two parts would go unnoticed.
void LockingRecordWriter::LockRange(uint32_t first, uint32_t last, uint64_t externalChanges) {
  constexpr uint32_t kMaxRecordsPerLock = 100'000;
  const auto lock = [&](uint32_t end) {
    const int32_t result = LockPageRecords(first, end - first + 1);
    // If the page has changed, other users may have inserted records into the range.
    if (Records().ExternalChangeCount() != externalChanges) throw PageChangedError();
    Check(result);
  };
  if (last - first <= kMaxRecordsPerLock || !IsEverythingSaved()) return lock(last);
  try {
    for (; last - first > kMaxRecordsPerLock; first += kMaxRecordsPerLock) {
      lock(first + kMaxRecordsPerLock);
      progress_.ReportActivity();
    }
    lock(last);
  } catch (...) {
    const CommandProgress::RollbackScope rollback(progress_, 0);
    progress_.ReportActivity();  // releasing many locks takes a while without any further reports
    ReleaseLocks();
    throw;
  }
}

int32_t LockingRecordWriter::LockPageRecords(uint32_t first, uint32_t recordCount) {
  const int32_t result = Tav_LockPageRecords(Page(), first, recordCount);
  hasLocks_ |= result == TAV_OK;
  return result;
}

// Locks a record again after a save has released its lock. This is necessary because writing a record ignores
// the locks of other windows. Since the save, the record's index in the page may have changed, or the page
// may not contain the record anymore.
void LockingRecordWriter::RelockRecord(LoadedRecord& record) {
  const Record& text = record.layout.Text();
  record.hasConflict = true;
  for (std::optional<uint64_t> externalChanges; externalChanges != Records().ExternalChangeCount();) {
    externalChanges = Records().ExternalChangeCount();
    if (const std::optional<uint32_t> index = FindIndex(text.id)) Check(LockPageRecords(*index, 1));
  }
  const std::optional<uint32_t> version = FindVersion(text.id);
  if (!version) Fail(ZRCTRL_REFUSED, msg::kDeletedByOtherUser);
  if (version != text.version) Fail(ZRCTRL_REFUSED, msg::kChangedByOtherUser);
  record.hasConflict = false;
  record.isLocked = true;
}

void LockingRecordWriter::WriteRecordText(Record& record) {
  ++recordWriteCount;
  tagTAVRECORD* writer = nullptr;
  Check(Tav_OpenPageRecord(Page(), &record.id, &writer));
  record.version = FindVersion(WriteAndClose(writer, record)).value_or(0);
  localEdits_.AddWrittenEdit(record);
}

uint32_t LockingRecordWriter::Create(Record& record, const tagTAVID& previousId) {
  ++pageChangeCount_;
  ++recordWriteCount;
  tagTAVRECORD* writer = nullptr;
  uint32_t index = 0;
  const auto begin = [&](const tagTAVID* wanted) {
    return Tav_CreatePageRecord(Page(), IsNone(previousId) ? nullptr : &previousId, wanted, &writer, &index);
  };
  if (IsNone(record.id) || begin(&record.id) != TAV_OK) {
    const int32_t code = begin(nullptr);
    const int32_t own = controls::Ctl_SetManagerError(code);
    if (code == TAV_IN_USE) throw PositionInUseError(own, controls::Ctl_ErrorText());
    controls::CheckLibraryCode(own);
  }
  record.id = WriteAndClose(writer, record);
  record.version = FindVersion(record.id).value_or(0);
  localEdits_.AddWrittenEdit(record);
  record.isTagged = record.isTagged && Tav_TagRecord(Page(), 1, index, 1) == TAV_OK;
  record.isReconciled = false;
  return index;
}

int32_t LockingRecordWriter::Destroy(const tagTAVID& id) {
  ++recordWriteCount;
  const int32_t result = Tav_DestroyPageRecord(Page(), &id);
  if (result == TAV_OK) localEdits_.RemoveEdits(id);
  return result;
}

LockingRecordWriter::Start LockingRecordWriter::BeginEdit() {
  localEdits_.BeginCommand();
  return {IsEverythingSaved(), Records().UnsavedExternalChangeCount()};
}

void LockingRecordWriter::EndEdit(const Start& start) {
  const bool isAlone = Records().UnsavedExternalChangeCount() == start.externalChanges;
  if (!start.wasSaved || !isAlone || !Records().GetDirtyRecords().empty() || IsEverythingSaved()) return;
  if (Tav_Rollback(Tav_GetBinderPageTav(Page())) == TAV_OK) localEdits_.RevertCommand();
}

bool LockingRecordWriter::IsEverythingSaved() {
  return Page() && Records().GetDirtyRecords().empty() && !Tav_IsModified(Tav_GetBinderPageTav(Page()));
}

// The save has assigned new version numbers to the records that this window has changed. Their text is the
// same as before, so only the version numbers of the loaded records are updated. If other users have saved as
// well, the old version numbers are kept, because the new ones may belong to the other users' changes.
void LockingRecordWriter::UpdateAfterSave() {
  if (!Page()) return;
  std::vector<LoadedRecord*> own;
  for (const auto& [index, record] : Records().Loaded())
    if (localEdits_.GetVersionAfterEdit(record->layout.Text().id) == record->layout.Text().version)
      own.push_back(record.get());
  localEdits_.UpdateAfterSave([&](const tagTAVID& id) {
    const std::optional<uint32_t> version = FindVersion(id);
    return Tav_IsAsSaved(Tav_GetBinderPageTav(Page())) ? version : std::nullopt;
  });
  for (LoadedRecord* const record : own) {
    Record text = record->layout.Text();
    const uint32_t version = localEdits_.GetVersionAfterEdit(text.id).value_or(text.version);
    if (std::exchange(text.version, version) != version) record->layout.SetText(std::move(text));
  }
}

bool LockingRecordWriter::MatchesStoredText(const LoadedRecord& record) {
  return !record.hasChangedObjects && record.stored && AreStoredAlike(*record.stored, record.layout.Text());
}

// First saves the objects in the record by calling their handlers. The handlers may process messages, after
// which `record` may no longer exist.
void LockingRecordWriter::Write(LoadedRecord& record) {
  if (!Page() || !record.IsDirty()) return;
  host_.SaveObjects(Record(record.layout.Text()));
  if (!Records().IsDirty(&record)) return;
  record.hasChangedObjects = false;
  if (!record.isModified) return;
  Record text = GetTextToStore(record.layout);
  if (MatchesStoredText(record)) {
    if (FindVersion(text.id) != text.version) host_.MarkRecordsOutdated();
    // The text is the same as in the infobase, but typing has removed the highlighting from search hits. The
    // stored text still contains it, so show that text again.
    Record marked = *record.stored;
    CopyIdentity(marked, record.layout.Text());
    record.layout.SetText(std::move(marked));
    host_.RepaintText();
    return record.MarkWritten();
  }
  CheckStorable(text);
  // In a shadow (a reader's notes and changes to a published infobase, its master), the record may have been
  // deleted in the master. Locks don't prevent that.
  if (!record.isLocked || !FindVersion(text.id)) RelockRecord(record);
  WriteRecordText(text);
  record.layout.SetText(std::move(text));
  record.MarkWritten();
  record.isLocked = false;
  // If `record` is no longer among the records of the view, the view may have loaded the same record again
  // with its old text. In this case, the text must be read again.
  const auto isIt = [&record](const auto& loaded) { return loaded.second.get() == &record; };
  if (std::ranges::none_of(Records().Loaded(), isIt)) host_.MarkHitsOutdated();
}

void LockingRecordWriter::ReleaseLocks() {
  if (!Page() || !Records().GetDirtyRecords().empty()) return;
  for (const auto& [index, record] : Records().Loaded()) record->isLocked = false;
  if (std::exchange(hasLocks_, false)) Tav_LockPageRecords(Page(), 0, 0);
}

void LockingRecordWriter::Flush() {
  for (LoadedRecord* const record : Records().GetDirtyRecords())
    if (Records().IsDirty(record)) Write(*record);
}

std::optional<common::CException> LockingRecordWriter::TryWriteChangedRecords(const LoadedRecord* except) {
  std::optional<common::CException> failure;
  for (LoadedRecord* const record : Records().GetDirtyRecords()) {
    if (record == except || !Records().IsDirty(record) || record->hasFailed) continue;
    const int32_t code = controls::Guarded([&] { Write(*record); });
    if (code != ZRCTRL_OK && Records().IsDirty(record)) record->hasFailed = true;
    if (code && !failure) failure.emplace(code, controls::Ctl_ErrorText());
  }
  return failure;
}

void LockingRecordWriter::ForgetWriteFailures() {
  for (LoadedRecord* const record : Records().GetDirtyRecords()) record->hasFailed = false;
}

LoadedRecord* LockingRecordWriter::FindConflictingRecord() {
  const std::vector<LoadedRecord*> dirty = Records().GetDirtyRecords();
  const auto found = std::ranges::find_if(dirty, &LoadedRecord::hasConflict);
  return Page() && found != dirty.end() ? *found : nullptr;
}

void LockingRecordWriter::SaveAsNewRecord(LoadedRecord& record) {
  const Record& text = record.layout.Text();
  uint32_t place = record.formerIndex;
  // If the view hasn't been notified of the deletion yet, it still contains the record. In this case, use the
  // record's index in the view.
  for (const auto& [index, loaded] : Records().Loaded())
    if (loaded.get() == &record) place = index;
  AddRecordAfter(text, text.id, place);
  DiscardChanges(record);
}

// Inserting a record also locks the record above it. If another user has already locked that record, the new
// one is inserted further up.
void LockingRecordWriter::AddRecordAfter(Record record, const tagTAVID& previousId, uint32_t formerIndex) {
  record = WithNormalizedHeading(record);
  CheckStorable(record);
  const bool exists = FindVersion(previousId).has_value();
  tagTAVID after = exists ? previousId : FindPreviousId(std::min(formerIndex, GetPageCounts(Page()).view));
  if (exists) record.id = {};
  // The page may contain only some of the records, in any order, so look for the records above in the whole
  // infobase.
  std::optional<AllRecords> all;
  for (uint32_t step = 1;; step *= 2) {
    const int32_t code = controls::Guarded([&] { Create(record, after); });
    if (code == ZRCTRL_OK) return host_.MarkRecordsOutdated();
    if (IsNone(after)) controls::CheckLibraryCode(code);
    if (!all) all.emplace(Tav_GetPageBinder(Page()));
    after = all->GetIdAbove(after, step);
  }
}

void LockingRecordWriter::DiscardChanges(LoadedRecord& record) {
  record.MarkWritten();
  host_.MarkRecordsOutdated();
  LoadSavedChanges();
}

size_t LockingRecordWriter::ChooseRecordToKeep(const AdjacentRecords& oldRecords,
                                               AdjacentRecords& newRecords) {
  // When a record is split, the first part usually keeps its ID. The last part keeps it if the text above is
  // new, or if Undo reverts the joining of records.
  const bool isLast = oldRecords.size() == 1 && newRecords.ends.front().id != oldRecords.ends[0].id;
  const size_t keeper = isLast ? newRecords.ends.size() - 1 : 0;
  Record& record = newRecords.ends[keeper];
  CopyIdentity(record, oldRecords.GetRecord(oldRecords.FindIndex(record.id).value_or(0)));
  return keeper;
}

// Throws if other users have changed the page. New records will be inserted between `first` and the record
// that this window shows above it. If another user has inserted a record at the same position, the new
// records would end up above that record. Locking a record loads other users' changes, even if the record is
// already locked.
void LockingRecordWriter::CheckPreviousRecord(uint32_t first) {
  const uint64_t externalChanges = Records().ExternalChangeCount();
  const uint32_t above = first > 0 && ShowsAllRecords() ? 1 : 0;
  LockPageRecords(first - above, above + 1);
  if (Records().ExternalChangeCount() != externalChanges) throw PageChangedError();
}

// Restored records are inserted below the previous record in the page. New records are inserted below the
// previous record in the infobase instead. The page may hide this record, and the previous record in the page
// may belong to another chapter.
tagTAVID LockingRecordWriter::GetInsertionPoint(uint32_t first, bool isRestoring) {
  if (ShowsAllRecords() ? first > 0 : isRestoring) return FindPreviousId(first);
  return AllRecords(Tav_GetPageBinder(Page())).GetIdAbove(GetRecordId(first), 1);
}

void LockingRecordWriter::SetIdsAbove(AdjacentRecords& records) {
  if (!Page() || records.size() == 1 || ShowsAllRecords()) return;
  const AllRecords all(Tav_GetPageBinder(Page()));
  for (size_t index = 0; index < records.size(); ++index)
    records.idsAbove.push_back(all.GetIdAbove(records.IdAt(index), 1));
}

bool LockingRecordWriter::WriteSplit(uint32_t first, const Record& oldRecord, AdjacentRecords& newRecords,
                                     size_t keptIndex, bool isRestoring) {
  const LoadedRecord& shown = Records().Get(first);
  const std::optional<Record> stored = shown.IsDirty() ? shown.stored : oldRecord;
  tagTAVID after{};
  if (keptIndex > 0) {
    CheckPreviousRecord(first);
    after = GetInsertionPoint(first, isRestoring);
  }
  bool isInOrder = true;
  std::vector<tagTAVID> written;
  const auto store = [&](Record& record) {
    progress_.BeginStep();
    // In a sorted page, the record above may itself be restored later. In this case, look further up.
    for (std::optional<size_t> index = written.size(); index && *index < newRecords.idsAbove.size();) {
      const tagTAVID& above = newRecords.idsAbove[*index];
      if (IsNone(above) || FindVersion(above)) {
        after = above;
        break;
      }
      index = newRecords.FindIndex(above);
    }
    if (&record != &newRecords.ends[keptIndex]) isInOrder &= Create(record, after) == first + written.size();
    written.push_back(after = record.id);
  };
  const auto revert = [&] {
    const CommandProgress::RollbackScope rollback(progress_, written.size());
    for (; !written.empty(); written.pop_back()) {
      progress_.BeginStep();
      if (written.back() != newRecords.ends[keptIndex].id && Destroy(written.back()) != TAV_OK)
        host_.MarkRecordsOutdated();
    }
  };
  try {
    store(newRecords.ends.front());
    for (size_t index = 1; index + 1 < newRecords.size(); ++index) {
      Record record = newRecords.GetRecord(index);
      store(record);
    }
    store(newRecords.ends.back());
    // Note the record's version even if its text hasn't changed. Otherwise, Undo could overwrite later
    // changes by other users.
    if (stored && AreStoredAlike(*stored, newRecords.ends[keptIndex]))
      localEdits_.Note(newRecords.ends[keptIndex]);
    else
      WriteRecordText(newRecords.ends[keptIndex]);
  } catch (const PositionInUseError&) {
    if (keptIndex == 0 || isRestoring || !written.empty()) {
      revert();
      throw;
    }
    // The new records can't be inserted above the old one, because another user has locked the record above.
    // So the first part gets the old ID instead, and the others are inserted below it.
    CopyIdentity(newRecords.ends.front(), newRecords.ends.back());
    newRecords.ends.back().id = {};
    return WriteSplit(first, oldRecord, newRecords, 0, isRestoring);
  } catch (...) {
    revert();
    throw;
  }
  return isInOrder;
}

bool LockingRecordWriter::WriteJoin(uint32_t first, const AdjacentRecords& oldRecords, Record& joined) {
  ++pageChangeCount_;
  WriteRecordText(joined);
  size_t left = oldRecords.size();
  try {
    for (; left > 0; --left) {
      progress_.BeginStep();
      const tagTAVID& id = oldRecords.IdAt(left - 1);
      if (id != joined.id) Check(Destroy(id));
    }
  } catch (const common::CException&) {
    if (RevertJoin(first, oldRecords, left, joined.id)) throw;
    // Not all old records could be restored. At worst, some text now exists twice.
    MarkRecordsWritten(first, oldRecords.size());
    host_.MarkRecordsOutdated();
    throw;
  }
  return FindIndex(joined.id) == first;
}

// Restores the joined record last, because it may contain the only copy of the other records' text. Also
// updates the versions of loaded records. Otherwise, the next lock would mistake these changes for another
// user's.
bool LockingRecordWriter::RevertJoin(uint32_t first, const AdjacentRecords& oldRecords, size_t remainingCount,
                                     const tagTAVID& joined) {
  const auto loadedAt = [&](size_t at) {
    LoadedRecord* const loaded = Records().Find(first + static_cast<uint32_t>(at));
    return loaded && loaded->layout.Text().id == oldRecords.IdAt(at) ? loaded : nullptr;
  };
  const auto put = [&](size_t at, const tagTAVID& before) {
    // If the record is loaded, use the loaded text, because only this text contains the search hits.
    const LoadedRecord* const shown = loadedAt(at);
    Record record = WithNormalizedHeading(shown ? shown->layout.Text() : oldRecords.GetRecord(at));
    const bool wasJoined = record.id == joined;
    if (wasJoined) {
      WriteRecordText(record);
    } else if (Create(record, before) != first + at) {
      host_.MarkRecordsOutdated();
    }
    const tagTAVID id = record.id;
    if (LoadedRecord* const loaded = loadedAt(at)) {
      loaded->isLocked = false;
      loaded->stored.reset();
      loaded->layout.SetText(std::move(record));
    }
    return id;
  };
  const CommandProgress::RollbackScope rollback(progress_, oldRecords.size() - remainingCount);
  const int32_t code = controls::Guarded([&] {
    tagTAVID before = oldRecords.IdAt(remainingCount - 1);
    for (size_t at = remainingCount; at < oldRecords.size(); ++at) {
      progress_.BeginStep();
      if (oldRecords.IdAt(at) != joined) before = put(at, before);
    }
    put(oldRecords.FindIndex(joined).value(), {});
  });
  return code == ZRCTRL_OK;
}

void LockingRecordWriter::MarkRecordsWritten(uint32_t first, size_t recordCount) {
  for (auto at = Records().Loaded().lower_bound(first);
       at != Records().Loaded().end() && at->first - first < recordCount; ++at)
    at->second->MarkWritten();
}

uint32_t LockingRecordWriter::ReplaceRecords(uint32_t first, const AdjacentRecords& oldRecords,
                                             AdjacentRecords& newRecords, bool isRestoring) {
  const uint64_t externalChanges = Records().ExternalChangeCount();
  const size_t keeper = ChooseRecordToKeep(oldRecords, newRecords);
  for (Record& record : newRecords.ends) {
    record = WithNormalizedHeading(record);
    host_.SaveObjects(record);
    CheckStorable(record);
  }
  if (newRecords.middle) newRecords.middle->CheckStorable();
  for (size_t index = 1; index + 1 < newRecords.size() && host_.HasChangedObjects(); ++index)
    host_.SaveObjects(newRecords.GetRecord(index));
  if (Records().ExternalChangeCount() != externalChanges) throw PageChangedError();
  const bool isAsExpected = oldRecords.size() == 1
                                ? WriteSplit(first, oldRecords.ends[0], newRecords, keeper, isRestoring)
                                : WriteJoin(first, oldRecords, newRecords.ends[0]);

  if (isAsExpected && Records().ExternalChangeCount() == externalChanges) {
    const uint32_t last = first + static_cast<uint32_t>(newRecords.size() - 1);
    MarkRecordsWritten(first, oldRecords.size());
    view_.OnRecordsRemoved(first + 1, static_cast<uint32_t>(oldRecords.size() - 1));
    view_.OnRecordsInserted(first + 1, last - first);
    // Written records are no longer locked against changes in other windows.
    Records().SetRecord(last, newRecords.ends.back()).isLocked = false;
    Records().SetRecord(first, newRecords.ends.front()).isLocked = false;
    return last;
  }
  // The page is sorted, or has changed in the meantime, so its records must be read again.
  for (LoadedRecord* const record : Records().GetDirtyRecords()) {
    if (oldRecords.FindIndex(record->layout.Text().id)) record->MarkWritten();
  }
  host_.MarkRecordsOutdated();
  host_.ApplyPendingChanges();
  return Page() ? FindIndex(newRecords.ends.back().id).value_or(first) : first;
}

void LockingRecordWriter::Restore(const Record& originalRecord) {
  // If another window has changed the record after this window has written it, don't overwrite it.
  const std::optional<uint32_t> version = localEdits_.GetVersionAfterEdit(originalRecord.id);
  if (version && FindVersion(originalRecord.id) != version) Fail(ZRCTRL_REFUSED, msg::kChangedByOtherUser);
  const auto& loaded = Records().Loaded();
  const auto shown = std::ranges::find_if(
      loaded, [&](const auto& entry) { return entry.second->layout.Text().id == originalRecord.id; });
  if (shown == loaded.end()) {
    Record text = WithNormalizedHeading(originalRecord);
    return WriteRecordText(text);
  }
  shown->second->layout.SetText(originalRecord);
  shown->second->isLocked = LockPageRecords(shown->first, 1) == TAV_OK;
  shown->second->isModified = true;
  Write(*shown->second);
}

}  // namespace document
