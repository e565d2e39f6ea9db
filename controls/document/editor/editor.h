// Performs all changes to the text in a document window. Each change locks the records, modifies copies of
// them, replaces the originals, and adds an undo step. If it fails before the originals are replaced, nothing
// is changed. The caller must check the user's rights.
#pragma once

#include "controls/document/changes/text_attribute_changes.h"
#include "controls/document/changes/text_replacement.h"
#include "controls/document/editor/locking_record_writer.h"
#include "controls/document/editor/newly_typed_text_detector.h"
#include "controls/document/editor/undo_steps.h"

namespace document {

class Editor {
 public:
  // A function that returns the changed record. `extent` is the part of the record that Undo will restore.
  // The function may enlarge it.
  using RecordChange = std::function<Record(const Record& record, Extent& extent)>;

  Editor(DocumentViewModel& view, EditorHost& host)
      : view_(view),
        host_(host),
        progress_(std::bind_front(&EditorHost::ReportProgress, &host)),
        store_(view, host, progress_),
        steps_(view.Records(), store_),
        lastTyping_(view) {}

  DocumentViewModel& GetView() { return view_; }
  LoadedRecords& Records() { return view_.Records(); }
  LockingRecordWriter& GetRecordWriter() { return store_; }
  UndoSteps& GetUndoSteps() { return steps_; }
  const NewlyTypedTextDetector& GetNewlyTypedTextDetector() const { return lastTyping_; }
  EditorHost& GetHost() { return host_; }
  CommandProgress& GetProgress() { return progress_; }
  tagTAV* Infobase() { return view_.GetTypesetter().GetSettings().infobase; }
  // Returns how many times the text has been changed.
  uint64_t EditCount() const { return editCount_; }
  // Returns how many replacements the running search, or the last one, has made.
  uint32_t& ReplacementCount() { return replacementCount_; }
  // Returns the progress of the search in percent.
  uint32_t& SearchProgress() { return searchProgress_; }
  // Returns the scroll position and selection that the host has stored and wants to keep valid, or null. If a
  // search replaces text before the stored caret, the caret's offset is corrected.
  tagDOCUMENTVIEWPOS*& TrackedPosition() { return trackedPosition_; }

  // Runs a command. All functions below must be called from `work`. If other users have changed the page by
  // the time `work` locks its records, `work` is called again. If the user cancels, text that `work` has
  // already deleted is restored.
  void Run(const std::function<void()>& work);
  // Calls `work`, which may call `Run` several times. If `work` fails without having changed the text, its
  // locks are released.
  void RunOrReleaseLocks(const std::function<void()>& work);
  bool IsRunning() const { return steps_.IsInCommand(); }
  void LockSelectedRecords();
  // Call this before joining two adjacent records without a selection. If the command is tried again and
  // other users have inserted a record between the two that the user saw, this throws. Otherwise, the command
  // would delete the end of a record that wasn't on the screen.
  void CheckRecordsToJoin(const tagTAVID& above, const tagTAVID& below);

  // Replaces text, and puts the caret after the new text. Undo moves the caret to `caretAfterUndo`, or by
  // default to the start of the replaced text. `headings` are the new heading texts of the first and the last
  // changed record, if they don't follow from the replacement. If the page hides records, `idsAbove`
  // specifies where the new records are inserted (see `AdjacentRecords`).
  void Replace(UndoKind undoKind, const Replacement& replacement,
               std::optional<Position> caretAfterUndo = std::nullopt,
               const std::optional<UndoSteps::Headings>& headings = std::nullopt,
               const std::vector<tagTAVID>& idsAbove = {});
  // Calls `change` for each selected record to change its attributes. The second argument of `change` is the
  // part of the record to which `scope` applies.
  void RestyleSelection(UndoKind undoKind, ChangeScope scope, const RecordChange& change);
  // Changes the text of one record without adding an undo step.
  void ChangeRecordWithoutUndo(uint32_t recordIndex, const std::function<Record(const Record&)>& change);

  // Undoes the newest step, which may be only a part of a command.
  void Undo();
  // Undoes the whole newest command, and moves the caret to where it was before the command.
  void UndoCommand();

 private:
  using Restyled = UndoSteps::Restyled;
  using Step = UndoSteps::Step;

  void RunWithRetries(const std::function<void()>& work);
  AdjacentRecords GetLockedRecords(const Replacement& replacement);
  AdjacentRecords PackRecords(std::vector<Record> records);
  // Replaces adjacent records, starting at the index `first`. Returns the index of the last new record.
  // `isRestoring` is true if the new records existed before and Undo brings them back.
  uint32_t ReplaceRecords(uint32_t first, const AdjacentRecords& oldRecords, AdjacentRecords& newRecords,
                          bool isRestoring);
  void SetRecord(uint32_t index, Record record);
  // Changes the attributes of the locked records from `first` to `last` by calling `change` for each of them.
  // Adds the original version of each record to `changedRecords`. Writes each record to the infobase before
  // changing the next one, so only the last one remains unwritten.
  //
  // If this fails, the original records are restored, from the last one to the first, and removed from
  // `changedRecords`. If one of them can't be restored, it remains in `changedRecords`, together with the
  // records before it.
  using RestylingChange = std::function<Record(const Record& record, Restyled& noted)>;
  void ChangeRecords(uint32_t first, uint32_t last, const RestylingChange& change,
                     std::vector<Restyled>& changedRecords);
  // Call this after other users have changed the page. Returns the current index of the record directly below
  // `before`. The record with the ID `lastId` was `distance` records below `before`. Throws if this is no
  // longer true, because other users have then inserted or deleted records between the two.
  uint32_t FindMovedRecord(const Restyled& before, const tagTAVID& lastId, uint32_t distance);
  void RevertChanges(std::vector<Restyled>& changedRecords);
  void RevertDeletions(const Selection& selection, uint64_t editCount);
  // Returns whether there is a step to undo. Throws if there was a step when the command began, but another
  // user has changed its text since.
  bool CheckCanUndo();
  // Undoes the newest step, and moves the caret to one of the positions that are stored in it. The records
  // are found by their IDs, because other users or the sorting of the page may have moved them.
  void UndoStep(Position Step::*caretAfterward);
  // Does the same, but tries again if other users change the page in the meantime.
  void UndoStepWithRetries(Position Step::*caretAfterward = &Step::caret);
  // Throws if another user has changed a locked record that the step would restore.
  void CheckUnchangedByOthers(const Step& step);
  // Undoes a replacement of text. Returns the index of the first restored record.
  uint32_t UndoReplacement(const Step& step);
  void UndoRestyling(const Step& step);

  DocumentViewModel& view_;
  EditorHost& host_;
  CommandProgress progress_;
  LockingRecordWriter store_;
  UndoSteps steps_;
  NewlyTypedTextDetector lastTyping_;
  uint64_t editCount_ = 0;
  uint32_t replacementCount_ = 0;
  uint32_t searchProgress_ = 0;
  tagDOCUMENTVIEWPOS* trackedPosition_ = nullptr;
  // The records that the first attempt of the running command has joined, and how many pairs of them the
  // current attempt has joined so far.
  std::vector<std::pair<tagTAVID, tagTAVID>> recordsToJoin_;
  size_t joinCount_ = 0;
  Position commandStart_;  // position of the caret, or start of the selection, when the command began
};

}  // namespace document
