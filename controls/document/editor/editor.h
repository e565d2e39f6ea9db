// The frame of every change: lock, the change on copies, putting it in place, the step that undoes it. What
// fails before the text is in place changes nothing. Rights are the caller's to check.
#pragma once

#include <deque>

#include "controls/document/changes/heading.h"
#include "controls/document/changes/replacement.h"
#include "controls/document/changes/restyling.h"
#include "controls/document/editor/store.h"
#include "controls/document/editor/strings.enu.h"

namespace document {

// By the number of its name.
enum class UndoKind : uint32_t {
  kNone = 0,  // leaves no step
  kInsertTable = msg::kUndoInsertTable,
  kDelete = msg::kUndoDelete,
  kCharStyle = msg::kUndoCharStyle,
  kCharFormat = msg::kUndoCharFormat,
  kLink = msg::kUndoLink,
  kInsertObject = msg::kUndoInsertObject,
  kInsertPicture = msg::kUndoInsertPicture,
  kDestination = msg::kUndoDestination,
  kBookmark = msg::kUndoBookmark,
  kFields = msg::kUndoFields,
  kInsertGenerated = msg::kUndoInsertGenerated,
  kParaStyle = msg::kUndoParaStyle,
  kParaFormat = msg::kUndoParaFormat,
  kTableFormat = msg::kUndoTableFormat,
  kNote = msg::kUndoNote,
  kCellFormat = msg::kUndoCellFormat,
  kLevel = msg::kUndoLevel,
  kGroups = msg::kUndoGroups,
  kPaste = msg::kUndoPaste,
  kPasteObject = msg::kUndoPasteObject,
  kHighlighter = msg::kUndoHighlighter,
  kInsertColumns = msg::kUndoInsertColumns,
  kInsertRows = msg::kUndoInsertRows,
  kDeleteColumns = msg::kUndoDeleteColumns,
  kDeleteRows = msg::kUndoDeleteRows,
  kMergeCells = msg::kUndoMergeCells,
  kSplitCells = msg::kUndoSplitCells,
  kTableHeader = msg::kUndoTableHeader,
  kHeading = msg::kUndoHeading,
  kPictureFormat = msg::kUndoPictureFormat,
  kTyping = msg::kUndoTyping,
};

class Editor {
 public:
  // May enlarge the extent: what lies within it comes back with Undo.
  using RecordChange = std::function<Record(const Record& record, Extent& extent)>;

  Editor(View& view, Surroundings& surroundings)
      : view_(view),
        surroundings_(surroundings),
        work_(std::bind_front(&Surroundings::ReportWork, &surroundings)),
        store_(view, surroundings, work_) {}

  View& GetView() { return view_; }
  LoadedRecords& Records() { return view_.Records(); }
  Store& GetStore() { return store_; }
  Surroundings& GetSurroundings() { return surroundings_; }
  LongWork& GetWork() { return work_; }
  tagTAV* Infobase() { return view_.GetTypesetter().GetSetting().infobase; }
  // Counts the changes of the text.
  uint64_t Edits() const { return edits_; }
  // Counts what the present or last search has replaced.
  uint32_t& Replacements() { return replacements_; }
  // How far that has come, in percent.
  uint32_t& SearchProgress() { return searchProgress_; }

  // Everything below is called inside this. `work` begins again when its first lock finds the page changed.
  // When it is cancelled, what it has deleted before comes back too.
  void Run(const std::function<void()>& work);
  // When `work` fails and has left the text as it was, it keeps nobody from what it has locked.
  void Attempt(const std::function<void()>& work);
  bool IsRunning() const { return depth_ > 0; }
  void LockSelection();

  // Leaves the caret behind the fragment. Undoing puts it at `caret`, or else at the range's start.
  void Replace(UndoKind kind, const Replacement& replacement, std::optional<Position> caret = std::nullopt);
  // Passes each selected record through `change`, with what the scope takes of it.
  void Restyle(UndoKind kind, Scope scope, const RecordChange& change);
  // Another text for one record, without a step.
  void Rewrite(uint32_t index, const std::function<Record(const Record&)>& change);

  uint32_t UndoLevels() const { return levels_; }
  // Counts commands, of which each keeps all its steps. Typing counts as one until the caret is moved.
  void SetUndoLevels(uint32_t levels);
  UndoKind NextUndo();
  // The newest step.
  void Undo();
  // All that the newest command has done. The caret comes back to where it was.
  void UndoCommand();
  // All that runs until it is off is one command.
  void JoinCommands(bool on);
  // The running command is one with that which has deleted a single character at the caret.
  void GoOnDeleting();
  void ForgetSteps() { steps_.clear(); }
  // The newest one that has changed this record, and all older ones.
  void ForgetStepsOf(uint32_t index);

 private:
  struct Restyled {
    uint32_t index;
    Record before;
    Extent extent;
    bool isChanged = false;
  };
  // Of the first and the last record of a range.
  struct Headings {
    HeadingText first;
    HeadingText last;

    bool operator==(const Headings&) const = default;
  };
  // Either a replacement, or the records that a setter has changed.
  struct Step {
    UndoKind kind;
    Position caret;
    std::optional<Replacement> replacement;
    // Of its fragment, which has the ends.
    std::shared_ptr<PackedRecords> middle;
    // Writing moves and drops heading marks outside the range too. They come back as they were, unless
    // another heading has been chosen since.
    std::optional<Headings> headingsBefore;
    Headings headingsAfter;
    Scope scope = Scope::kRuns;
    std::vector<Restyled> restyled;
    uint64_t command = 0;  // its number
    uint64_t level = 0;    // the same of the undo level, without a gap from the oldest step to the newest
    Position place;        // of the caret, or of the selection's start, when the command began
    uint64_t typedAt = 0;  // milliseconds; the last of it
    // Saves of others may move the records between which it has left the text.
    tagTAVID first{};
    tagTAVID last{};
    uint64_t edit = 0;   // as the store numbers changes
    uint64_t saves = 0;  // the upheavals when its places were true, and its hits
    uint64_t hits = 0;
  };

  void Repeat(const std::function<void()>& work);
  static Headings HeadingsOf(std::span<const Record> records);
  // Whether others have put nothing between the step's records.
  bool FindAgain(Step& step);
  void DropOutdatedSteps();
  void CheckSteps();
  // Those with a record that others have changed since, and all older ones.
  void DropOvertakenSteps();
  uint64_t HitsNow() {
    return Records().Upheavals(LoadedRecords::kSearch) + Records().Upheavals(LoadedRecords::kSave);
  }
  void Push(Step step);
  // Whether `step` is typing that goes on where the newest one has ended.
  bool GoesOnTyping(const Step& step) const;
  // Whether the newest step has taken it in.
  bool ContinueTyping(const Step& step);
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
  void BeginCommand() { command_ = steps_.empty() ? 1 : steps_.back().command + 1; }
  // Whether there is a step to undo. Throws when there was one as the command began.
  bool NeedStep();
  void UndoStep();
  // Throws when a locked record that the step is to change has another user's text.
  void NeedOwnText(const Step& step) const;
  // Returns by how many records others have moved the text meanwhile; 0 where it has become several.
  uint32_t UndoReplacement(const Step& step);
  void UndoRestyling(const Step& step);

  View& view_;
  Surroundings& surroundings_;
  LongWork work_;
  Store store_;
  uint64_t edits_ = 0;
  uint32_t replacements_ = 0;
  uint32_t searchProgress_ = 0;
  uint32_t levels_ = 0;
  std::deque<Step> steps_;  // the newest last
  uint64_t command_ = 0;
  Position place_;
  bool isJoining_ = false;
  uint32_t depth_ = 0;   // of `Run`
  size_t newSteps_ = 0;  // those of the running command
  uint64_t edit_ = 1;
  uint64_t upheavals_ = 0;  // when the steps were last checked, and those of two kinds
  uint64_t unknown_ = 0;
  uint64_t saves_ = 0;
};

}  // namespace document
