// The frame of every change: lock, the change on copies, putting it in place, the step that undoes it. What
// fails before the text is in place changes nothing. Rights are the caller's to check.
#pragma once

#include "controls/document/changes/replacement.h"
#include "controls/document/changes/restyling.h"
#include "controls/document/editor/last_typing.h"
#include "controls/document/editor/store.h"
#include "controls/document/editor/undo_steps.h"

namespace document {

class Editor {
 public:
  // May enlarge the extent: what lies within it comes back with Undo.
  using RecordChange = std::function<Record(const Record& record, Extent& extent)>;

  Editor(View& view, EditorHost& host)
      : view_(view),
        host_(host),
        progress_(std::bind_front(&EditorHost::ReportProgress, &host)),
        store_(view, host, progress_),
        steps_(view.Records(), store_),
        lastTyping_(view) {}

  View& GetView() { return view_; }
  LoadedRecords& Records() { return view_.Records(); }
  Store& GetStore() { return store_; }
  UndoSteps& GetUndoSteps() { return steps_; }
  const LastTyping& GetLastTyping() const { return lastTyping_; }
  EditorHost& GetHost() { return host_; }
  WorkProgress& GetProgress() { return progress_; }
  tagTAV* Infobase() { return view_.GetTypesetter().GetSettings().infobase; }
  // Counts the changes of the text.
  uint64_t EditCount() const { return editCount_; }
  // Counts what the present or last search has replaced.
  uint32_t& ReplacementCount() { return replacementCount_; }
  // How far the search has come, in percent.
  uint32_t& SearchProgress() { return searchProgress_; }

  // Everything below is called inside this. `work` begins again when its first lock finds the page changed.
  // When it is cancelled, what it has deleted before comes back too.
  void Run(const std::function<void()>& work);
  // As `Run`. When `work` fails without having changed the text, its locks are released.
  void RunOrUnlock(const std::function<void()>& work);
  bool IsRunning() const { return steps_.IsInCommand(); }
  void LockSelection();

  // Leaves the caret behind the fragment. Undoing puts it at `caret`, or else at the range's start.
  void Replace(UndoKind kind, const Replacement& replacement,
               std::optional<Position> caretAfterUndo = std::nullopt);
  // Passes each selected record through `change`, with what the scope takes of it.
  void Restyle(UndoKind kind, ChangeScope scope, const RecordChange& change);
  // Another text for one record, without a step.
  void ChangeWithoutUndo(uint32_t index, const std::function<Record(const Record&)>& change);

  // The newest step.
  void Undo();
  // All that the newest command has done. The caret comes back to where it was.
  void UndoCommand();

 private:
  using Restyled = UndoSteps::Restyled;
  using Step = UndoSteps::Step;

  void RunWithRetries(const std::function<void()>& work);
  AdjacentRecords GetLockedRecords(const Replacement& replacement);
  AdjacentRecords PackRecords(std::vector<Record> records);
  // Returns the index of the last.
  uint32_t ReplaceRecords(uint32_t first, const AdjacentRecords& oldRecords, AdjacentRecords newRecords,
                          bool isRestoring = false);
  void SetRecord(uint32_t index, Record record);
  // Passes locked records through `change`, writes all but the last, and notes them in `done`. After a
  // failure they are as they were, and `done` is empty; else it has those that can't be given back their
  // text.
  using RestylingChange = std::function<Record(const Record& record, Restyled& noted)>;
  void ChangeRecords(uint32_t first, uint32_t last, const RestylingChange& change,
                     std::vector<Restyled>& done);
  // Where a locked record is, once others have changed the page. Throws when more than its place has changed.
  uint32_t FindMovedRecord(const Restyled& before, const tagTAVID& last, uint32_t distance);
  void RevertChanges(std::vector<Restyled>& done);
  void RevertDeletions(const Selection& selection, uint64_t editCount);
  // Of the newest step, a replacement. The caret is where that has left it, though others may have moved its
  // record since; it comes back to these places.
  void RevertReplacement(const Position& anchor, const Position& caret);
  // Whether there is a step to undo. Throws when others have overtaken the last one since the command began.
  bool CheckCanUndo();
  void UndoStep();
  // Throws when a locked record that the step is to change has another user's text.
  void CheckUnchangedByOthers(const Step& step);
  // Returns by how many records others have moved the text meanwhile; 0 where it has become several.
  uint32_t UndoReplacement(const Step& step);
  void UndoRestyling(const Step& step);

  View& view_;
  EditorHost& host_;
  WorkProgress progress_;
  Store store_;
  UndoSteps steps_;
  LastTyping lastTyping_;
  uint64_t editCount_ = 0;
  uint32_t replacementCount_ = 0;
  uint32_t searchProgress_ = 0;
  Position commandStart_;  // of the caret, or of the selection's start, when the command began
};

}  // namespace document
