// How changed records get into the infobase: locks, writing back, and records that come and go.
//
// A change within a record is made in memory and written later. One that splits or joins records is written
// at once, and in such an order that its text is never in memory alone.
#pragma once

#include <vector>

#include "controls/document/editor/local_edits.h"
#include "controls/document/editor/packed_records.h"
#include "controls/document/editor/work_progress.h"
#include "controls/document/view/view.h"

namespace document {

// What the window does for its editor.
class EditorHost {
 public:
  // The page may hold other records than the view has: it is to be read again at the next `CatchUp`.
  virtual void MarkRecordsOutdated() = 0;
  // The page has the same records, but their hits may be others.
  virtual void MarkHitsOutdated() = 0;
  virtual void ApplyPendingChanges() = 0;
  virtual void RepaintText() = 0;
  // Whether there are any that their handlers have changed. Saving those of a record throws.
  virtual bool HasChangedObjects() const = 0;
  virtual void SaveObjects(const Record& record) = 0;
  virtual bool MayJoinRecords() const = 0;
  // As LongWork::Listener.
  virtual bool ReportProgress(uint32_t state, uint32_t percent) = 0;

 protected:
  ~EditorHost() = default;
};

// Locking has taken in what others saved: all numbers of records are out of date, but nobody is in the way.
class PageChangedError : public common::CException {
 public:
  PageChangedError();
};

class Store {
 public:
  Store(View& view, EditorHost& host, WorkProgress& progress)
      : view_(view), host_(host), progress_(progress) {}

  // Throws when a record is another user's, has changed since it was loaded, or is damaged. An empty page
  // gets its first record.
  void Lock(uint32_t first, uint32_t last);

  // Does nothing unless the record is dirty and there is a page. After a failure it still is dirty.
  void Write(LoadedRecord& record);
  // All of them, up to the first that fails.
  void Flush();
  // Whether the record reads as the infobase has it.
  static bool MatchesStoredText(const LoadedRecord& record);
  // All but one, and but those that have failed since their last change. Gives the first failure.
  std::optional<common::CException> TryWriteAll(const LoadedRecord* except = nullptr);
  void ClearFailures();
  // Releases this window's locks, unless something is still to be written.
  void ReleaseLocks();
  // Whether nothing is unsaved or locked, in this window or another.
  bool IsSaved();
  // Call this right after a save.
  void UpdateAfterSave();

  // A dirty record that could not be written because another user has taken it since its lock ended; or null.
  LoadedRecord* FindConflict();
  // The two ways out. The first stores its text as a record of its own, behind the other user's or where the
  // deleted one stood.
  void SaveAsNewRecord(LoadedRecord& record);
  void DiscardChanges(LoadedRecord& record);
  // Stores a new record behind that one, or where it stood at `formerIndex`.
  void AddRecordAfter(Record record, const tagTAVID& previousId, uint32_t formerIndex);

  tagTAVID GetRecordId(uint32_t index);
  // Of the nearest record above that others have not deleted; or none.
  tagTAVID FindPreviousId(uint32_t index);
  // Nothing when the record is gone, or when the page lacks it.
  std::optional<uint32_t> FindVersion(const tagTAVID& id);
  // Only then a record's neighbour in the page is its neighbour in the infobase.
  bool ShowsAllRecords();
  // Nothing when the page lacks the record.
  std::optional<uint32_t> FindIndex(const tagTAVID& id);

  // Puts `made` in the place of the locked records `old`, which begin at `first`. One of the two is a single
  // record. Returns the index of the last. `comesBack`: they have stood there before.
  uint32_t ReplaceRecords(uint32_t first, const AdjacentRecords& oldRecords, AdjacentRecords newRecords,
                          bool isRestoring);

  // The start of a command, for `EndEdit`.
  struct Start {
    bool wasSaved;
    uint64_t externalChanges;  // those of an unknown kind
  };
  Start BeginEdit();
  // Call this once the text is again as at the start: if all was saved then, it counts as saved again, and
  // the locks go. The steps of Undo stay true.
  void EndEdit(const Start& start);

  // Gives a locked record, wherever it is by now, the text that it had before.
  void Restore(const Record& before);
  // Counts how often this window has made or removed records, of which its page does not tell it.
  uint64_t PageChangeCount() const { return pageChangeCount_; }
  LocalEdits& GetLocalEdits() { return localEdits_; }

 private:
  LoadedRecords& Records() { return view_.Records(); }
  tagTAVPAGE* Page() { return Records().Page(); }
  // Throws when others have changed one of them since it was loaded.
  void CheckNotOutdated(const std::vector<LoadedRecord*>& records);
  [[noreturn]] void ThrowOutdated();
  void LoadSavedChanges();
  void LockRange(uint32_t first, uint32_t last, uint64_t externalChanges);
  int32_t LockInPage(uint32_t first, uint32_t count);
  void Relock(LoadedRecord& record);
  void WriteText(Record& record);
  int32_t Destroy(const tagTAVID& id);
  // Returns its index.
  uint32_t Create(Record& record, const tagTAVID& after);
  // One record of the infobase lives on. Returns which of the ends of `made` it is, and gives that its ID.
  size_t ChooseRecordToKeep(const AdjacentRecords& oldRecords, AdjacentRecords& newRecords);
  void CheckPreviousRecord(uint32_t first);
  // The record behind which to put those that are to stand before the one at `first`.
  tagTAVID GetInsertionPoint(uint32_t first, bool isRestoring);
  // These two return whether the page has changed as expected.
  bool WriteSplit(uint32_t first, const Record& oldRecord, AdjacentRecords& newRecords, size_t keptIndex,
                  bool isRestoring);
  bool WriteJoin(uint32_t first, const AdjacentRecords& oldRecords, Record& joined);
  // Whether all is as before a join that has failed with only the first `left` records still there.
  bool RevertJoin(uint32_t first, const AdjacentRecords& oldRecords, size_t remaining,
                  const tagTAVID& joined);
  void MarkWritten(uint32_t first, size_t count);

  View& view_;
  EditorHost& host_;
  WorkProgress& progress_;
  uint64_t pageChangeCount_ = 0;
  LocalEdits localEdits_;
  bool hasLocks_ = false;
};

}  // namespace document
