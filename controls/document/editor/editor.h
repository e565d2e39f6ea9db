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

  Editor(View& view, Surroundings& surroundings)
      : view_(view),
        surroundings_(surroundings),
        work_(std::bind_front(&Surroundings::ReportWork, &surroundings)),
        store_(view, surroundings, work_),
        steps_(view.Records(), store_),
        lastTyping_(view) {}

  View& GetView() { return view_; }
  LoadedRecords& Records() { return view_.Records(); }
  Store& GetStore() { return store_; }
  UndoSteps& Steps() { return steps_; }
  const LastTyping& GetLastTyping() const { return lastTyping_; }
  Surroundings& GetSurroundings() { return surroundings_; }
  LongWork& GetWork() { return work_; }
  tagTAV* Infobase() { return view_.GetTypesetter().GetSetting().infobase; }
  // Counts the changes of the text.
  uint64_t Edits() const { return edits_; }
  // Counts what the present or last search has replaced.
  uint32_t& Replacements() { return replacements_; }
  // How far the search has come, in percent.
  uint32_t& SearchProgress() { return searchProgress_; }

  // Everything below is called inside this. `work` begins again when its first lock finds the page changed.
  // When it is cancelled, what it has deleted before comes back too.
  void Run(const std::function<void()>& work);
  // As `Run`. When `work` fails without having changed the text, its locks are released.
  void Attempt(const std::function<void()>& work);
  bool IsRunning() const { return steps_.IsInCommand(); }
  void LockSelection();

  // Leaves the caret behind the fragment. Undoing puts it at `caret`, or else at the range's start.
  void Replace(UndoKind kind, const Replacement& replacement, std::optional<Position> caret = std::nullopt);
  // Passes each selected record through `change`, with what the scope takes of it.
  void Restyle(UndoKind kind, Scope scope, const RecordChange& change);
  // Another text for one record, without a step.
  void Rewrite(uint32_t index, const std::function<Record(const Record&)>& change);

  // The newest step.
  void Undo();
  // All that the newest command has done. The caret comes back to where it was.
  void UndoCommand();

 private:
  using Restyled = UndoSteps::Restyled;
  using Step = UndoSteps::Step;

  void Repeat(const std::function<void()>& work);
  Neighbours LockedRecords(const Replacement& replacement);
  Neighbours Packed(std::vector<Record> records);
  // Returns the index of the last.
  uint32_t PutInPlace(uint32_t first, const Neighbours& old, Neighbours made, bool comesBack = false);
  void Change(uint32_t index, Record record);
  // Passes locked records through `change`, writes all but the last, and notes them in `done`. After a
  // failure they are as they were, and `done` is empty; else it has those that can't be given back their
  // text.
  using EachChange = std::function<Record(const Record& record, Restyled& noted)>;
  void ChangeEach(uint32_t first, uint32_t last, const EachChange& change, std::vector<Restyled>& done);
  // Where a locked record is, once others have changed the page. Throws when more than its place has changed.
  uint32_t Follow(const Restyled& before, const tagTAVID& last, uint32_t distance);
  void TakeBack(std::vector<Restyled>& done);
  void TakeBackDeletions(const Selection& selection, uint64_t edits);
  // Of the newest step, a replacement. The caret is where that has left it, though others may have moved its
  // record since; it comes back to these places.
  void TakeBackReplacement(const Position& anchor, const Position& caret);
  // Whether there is a step to undo. Throws when others have overtaken the last one since the command began.
  bool NeedStep();
  void UndoStep();
  // Throws when a locked record that the step is to change has another user's text.
  void NeedOwnText(const Step& step);
  // Returns by how many records others have moved the text meanwhile; 0 where it has become several.
  uint32_t UndoReplacement(const Step& step);
  void UndoRestyling(const Step& step);

  View& view_;
  Surroundings& surroundings_;
  LongWork work_;
  Store store_;
  UndoSteps steps_;
  LastTyping lastTyping_;
  uint64_t edits_ = 0;
  uint32_t replacements_ = 0;
  uint32_t searchProgress_ = 0;
  Position place_;  // of the caret, or of the selection's start, when the command began
};

}  // namespace document
