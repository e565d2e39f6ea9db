// Locks, creates, changes and deletes records in the infobase.
//
// Changes within a record are made in memory and written to the infobase later. Changes that split or join
// records are written immediately, and in such an order that all text is in the infobase at any time.
#pragma once

#include <vector>

#include "controls/document/editor/command_progress.h"
#include "controls/document/editor/disk_backed_record_list.h"
#include "controls/document/editor/record_version_tracker.h"
#include "controls/document/view/document_view_model.h"
#include "uikit/base/linguistic_module_loader.h"

namespace document {

// Functions that the window provides for its editor.
class EditorHost {
 public:
  // Call this if the page may contain different records than the view. The next `ApplyPendingChanges` then
  // reads all records again.
  virtual void MarkRecordsOutdated() = 0;
  // Call this if the page still contains the same records, but different search hits.
  virtual void MarkHitsOutdated() = 0;
  virtual void ApplyPendingChanges() = 0;
  virtual void RepaintText() = 0;
  // Returns whether the text contains objects that their handlers have changed, but not saved yet.
  // `SaveObjects` saves such objects in one record, and throws if that fails.
  virtual bool HasChangedObjects() const = 0;
  virtual void SaveObjects(const Record& record) = 0;
  virtual bool MayJoinRecords() const = 0;
  // Returns the language module of the infobase, or null if there isn't any.
  virtual const uikit::NLSINS* GetLanguage() const = 0;
  // Reports the progress of a command. The parameters and the result are those of
  // `CommandProgress::Listener`.
  virtual bool ReportProgress(uint32_t state, uint32_t percent) = 0;

 protected:
  ~EditorHost() = default;
};

// Thrown if locking a record has loaded other users' changes. The indexes of all records are then outdated,
// but nobody else has locked the record, so the command can be tried again.
class PageChangedError : public common::CException {
 public:
  PageChangedError();
};

class LockingRecordWriter {
 public:
  LockingRecordWriter(DocumentViewModel& view, EditorHost& host, CommandProgress& progress)
      : view_(view), host_(host), progress_(progress) {}

  // Locks the records from `first` to `last`. Throws if another user has locked one of them, if one has
  // changed since it was loaded, or if one is damaged. If the page is empty, this creates its first record.
  //
  // This also loads the changes that other users have saved. If all records are already locked, this happens
  // only if `alwaysLoadsChanges` is true.
  void Lock(uint32_t first, uint32_t last, bool alwaysLoadsChanges = false);

  // Writes the record if it has unwritten changes and the window shows a page. After a failure, the changes
  // remain unwritten.
  void Write(LoadedRecord& record);
  // Writes all changed records, but stops and throws at the first failure.
  void Flush();
  // Returns whether the text of a changed record is again the same as in the infobase.
  static bool MatchesStoredText(const LoadedRecord& record);
  // Writes all changed records except `except`. If a record can't be written, continues with the next one.
  // Later calls skip the failed record until it is changed again or `ForgetWriteFailures` is called. Returns
  // the first error.
  std::optional<common::CException> TryWriteChangedRecords(const LoadedRecord* except = nullptr);
  void ForgetWriteFailures();
  // Releases the locks of this window, unless there are changes that haven't been written yet.
  void ReleaseLocks();
  // Returns whether everything is saved, which means that no window has unsaved changes or locked records.
  bool IsEverythingSaved();
  // Call this right after the infobase was saved.
  void UpdateAfterSave();

  // Returns a record that can't be written because another user has locked, changed or deleted it. This can
  // happen after a save has released this window's lock. Returns null if there is no such record.
  LoadedRecord* FindConflictingRecord();
  // These two functions resolve a conflict. `SaveAsNewRecord` stores this window's text as a new record,
  // below the other user's version or at the position of the deleted record. `DiscardChanges` discards this
  // window's text.
  void SaveAsNewRecord(LoadedRecord& record);
  void DiscardChanges(LoadedRecord& record);
  // Stores a new record below the record with the ID `previousId`. If that record was deleted, the new one is
  // inserted at its former position `formerIndex`.
  void AddRecordAfter(Record record, const tagTAVID& previousId, uint32_t formerIndex);

  tagTAVID GetRecordId(uint32_t index);
  // Returns the ID of the nearest record above `index` that other users haven't deleted, or an empty ID.
  tagTAVID FindPreviousId(uint32_t index);
  // Returns the record's current version, or nothing if the record was deleted or isn't in the page.
  std::optional<uint32_t> FindVersion(const tagTAVID& id);
  // Returns whether the page contains all records of the infobase in their original order. Only then are
  // neighbors in the page also neighbors in the infobase.
  bool ShowsAllRecords();
  // Returns the record's index in the page, or nothing if the page doesn't contain it.
  std::optional<uint32_t> FindIndex(const tagTAVID& id);

  // If the page hides records, sets `idsAbove`. Undo needs it to return the records to their places.
  void SetIdsAbove(AdjacentRecords& records);
  // Replaces the locked records `oldRecords`, which start at the index `first`, with `newRecords`. Only one
  // of the two lists may contain several records. `isRestoring` is true if Undo brings the new records back.
  // Sets the IDs of the new records, and returns the index of the last one.
  uint32_t ReplaceRecords(uint32_t first, const AdjacentRecords& oldRecords, AdjacentRecords& newRecords,
                          bool isRestoring);

  // State at the start of a command. `EndEdit` needs it if the command fails.
  struct Start {
    bool wasSaved;
    uint64_t externalChanges;  // number of external changes so far that may have changed anything
                               // (`LoadedRecords::kAnything`)
  };
  Start BeginEdit();
  // Call this after a command has failed and its changes have been reverted. If everything was saved when the
  // command began, this returns the infobase to the saved state and releases the locks. Undo steps remain
  // valid.
  void EndEdit(const Start& start);

  // Restores the earlier text of a locked record, even if the record's index has changed since.
  void Restore(const Record& originalRecord);
  // Returns how many times this window has created or deleted records. The page doesn't report these changes
  // to the window.
  uint64_t PageChangeCount() const { return pageChangeCount_; }
  RecordVersionTracker& GetVersionTracker() { return localEdits_; }

 private:
  LoadedRecords& Records() { return view_.Records(); }
  tagTAVPAGE* Page() { return Records().Page(); }
  // Throws if another user has changed one of the records since it was loaded.
  void CheckNotOutdated(const std::vector<LoadedRecord*>& records);
  [[noreturn]] void ThrowChangedByOtherUser();
  void ThrowReadError(uint32_t index, Record shown);
  void LoadSavedChanges();
  void LockRange(uint32_t first, uint32_t last, uint64_t externalChanges);
  int32_t LockPageRecords(uint32_t first, uint32_t recordCount);
  void RelockRecord(LoadedRecord& record);
  void WriteRecordText(Record& record);
  int32_t Destroy(const tagTAVID& id);
  // Creates a record below the record `previousId`, and returns its index.
  uint32_t Create(Record& record, const tagTAVID& previousId);
  // When records are split or joined, one old record remains in the infobase and gets new text. Chooses the
  // new record that takes over its ID, and returns the index of that record in `newRecords.ends`.
  size_t ChooseRecordToKeep(const AdjacentRecords& oldRecords, AdjacentRecords& newRecords);
  void CheckPreviousRecord(uint32_t first);
  // Returns the ID of the record below which new records must be inserted, so that they appear above the
  // record at `first`.
  tagTAVID GetInsertionPoint(uint32_t first, bool isRestoring);
  // `WriteSplit` and `WriteJoin` return whether the records have the expected indexes in the page afterward.
  bool WriteSplit(uint32_t first, const Record& oldRecord, AdjacentRecords& newRecords, size_t keptIndex,
                  bool isRestoring);
  bool WriteJoin(uint32_t first, const AdjacentRecords& oldRecords, Record& joined);
  // Restores the old records after joining them has failed. At that point, only the first `remainingCount` of
  // the old records still exist. Returns whether all of them could be restored.
  bool RevertJoin(uint32_t first, const AdjacentRecords& oldRecords, size_t remainingCount,
                  const tagTAVID& joined);
  void MarkRecordsWritten(uint32_t first, size_t recordCount);

  DocumentViewModel& view_;
  EditorHost& host_;
  CommandProgress& progress_;
  uint64_t pageChangeCount_ = 0;
  RecordVersionTracker localEdits_;
  bool hasLocks_ = false;
};

}  // namespace document
