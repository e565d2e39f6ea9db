// The steps that can be undone. The steps of a command can be undone together. They also belong to the same
// undo level, and so does all text that is typed without moving the caret. The number of undo levels is
// limited. Steps are removed if other users have changed the same text since.
#pragma once

#include <deque>
#include <functional>

#include "controls/document/changes/table_of_contents_text_marking.h"
#include "controls/document/changes/text_attribute_changes.h"
#include "controls/document/changes/text_replacement.h"
#include "controls/document/editor/locking_record_writer.h"
#include "controls/document/editor/strings.enu.h"

namespace document {

// The values are the IDs of the strings that describe the step to the user.
enum class UndoKind : uint32_t {
  kNone = 0,  // doesn't add an undo step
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

// Text that was cut. It would be lost if only its paste were undone, and not the cut.
struct CutText {
  // Whether the infobase from which the text was cut no longer contains it.
  bool isMissing = true;
  // Whether the text was pasted into a popup or another infobase. It is still missing then, because it may be
  // discarded there.
  bool isAlsoElsewhere = false;
};

class UndoSteps {
 public:
  struct Restyled {
    uint32_t index;
    Record before;
    Extent extent;
    bool isChanged = false;
  };
  // Texts of the headings in the first and the last record of a range.
  struct Headings {
    HeadingText first;
    HeadingText last;

    bool operator==(const Headings&) const = default;
  };
  static Headings GetHeadings(std::span<const Record> records);

  // Either a replacement of text, or a list of records whose attributes were changed.
  struct Step {
    UndoKind kind;
    Position caret;
    // Position of the caret, or the start of the selection, when the command began.
    Position commandStart;
    std::optional<Replacement> replacement;
    // If the step restores more than two records, these are the records between the first and the last one.
    std::shared_ptr<DiskBackedRecordList> middle;
    std::vector<tagTAVID> idsAbove;  // see `AdjacentRecords`
    // Writing a record can also move or remove heading marks outside the changed range. Undo restores them,
    // unless the user has chosen another heading since.
    std::optional<Headings> headingsBefore;
    Headings headingsAfter;
    ChangeScope scope = ChangeScope::kRuns;
    std::vector<Restyled> restyled;
    uint64_t typedAt = 0;  // time when the last character was typed, in milliseconds
    // What new text took over from text that was deleted at the caret before the step.
    DeletedText deletedBefore;
    // The text that this step has cut, or that it has pasted before any other step did.
    std::shared_ptr<CutText> cutText;
    // IDs of the first and the last record as the step left them. `UpdatePositions` uses them to find the
    // records.
    tagTAVID first{};
    tagTAVID last{};

    // The following members are set by `Push`.
    uint64_t command = 0;  // number of the command
    uint64_t level = 0;    // number of the undo level; consecutive from the oldest step to the newest
    uint64_t edit = 0;     // number of the last edit in the step
    uint64_t saves = 0;    // value of `hitChanges_` when the positions were last updated
    uint64_t hits = 0;     // value of `HitChangeCount()` when the step was made
  };

  // Returns the first and the last record as they were before the step, which must be a replacement.
  // `records` are the current ones.
  static ReplaceResult RestoreRecords(std::span<const Record> records, const Step& step);

  UndoSteps(LoadedRecords& records, LockingRecordWriter& store) : records_(records), store_(store) {}

  // Steps that are pushed while an object of this class exists belong to the same command.
  class Command {
   public:
    explicit Command(UndoSteps& steps);
    ~Command();
    Command(const Command&) = delete;
    Command& operator=(const Command&) = delete;

   private:
    UndoSteps& steps_;
  };
  bool IsInCommand() const { return depth_ > 0; }
  // If `on` is true, all following commands are undone together, until this is called with false.
  void SetUndoesCommandsTogether(bool on);
  // Call this at the start of a deletion. If the previous command has deleted a single character at the
  // caret, both are undone together.
  void JoinWithPreviousDeletion(const Selection& selection);

  // Number of undo levels in a window whose changes can be discarded as a whole. It always keeps all steps.
  static constexpr uint32_t kKeepAllSteps = 0xFFFFFFFF;
  uint32_t MaxCommandCount() const { return levels_; }
  // Sets how many commands can be undone. All steps of a command are kept or removed together. Typing counts
  // as one command until the caret is moved. A cut is kept for as long as the paste of its text.
  void SetMaxCommandCount(uint32_t maxCount);

  // Call this before each change.
  void BeginEdit();
  // Call this in a command that has cut this text, or has pasted it before any other command did.
  void SetCutText(std::shared_ptr<CutText> cutText);
  // Adds a step. If the user continues typing, the new text is added to the newest step instead.
  void Push(Step step);

  bool IsEmpty() const { return steps_.empty(); }
  // Removes steps that can't be undone because other users have changed the text.
  void RemoveOutdatedSteps();
  // Calls `change`, which makes the page show other records. Steps can't be undone while the page shows only
  // some of the records. If nothing was changed in the meantime, they are available again when the page shows
  // all records, for example after a print job.
  void KeepDuringViewChange(const std::function<void()>& change);
  // Returns the kind of the newest step. The host may call this at any time.
  UndoKind GetUndoKind();
  const Step& GetNewestStep() const { return steps_.back(); }
  // Returns the start of the text that was last typed, if it ends at this position and nothing else was
  // changed since. Otherwise, returns `end`.
  Position FindStartOfTypedText(Position end) const;
  // Returns how many steps the running command has added.
  size_t NewStepCount() const { return newSteps_; }
  void RemoveNewestStep();
  // Returns whether the page hasn't changed since the steps were last checked.
  bool IsPageUnchanged() const { return records_.ExternalChangeCount() == externalChanges_; }
  // Returns whether a search or save may have moved the records of the newest step since `UpdatePositions`
  // last found them.
  bool MayNewestStepHaveMoved() const { return steps_.back().saves != hitChanges_; }
  // Updates the positions in the newest step to where its records are now. Returns false if other users have
  // deleted them, or have inserted or deleted records between them.
  bool UpdatePositions();
  // Returns how many searches, saves and changes in other windows there were. These may have changed the
  // search hits, and may have moved records.
  uint64_t HitChangeCount() const {
    return records_.ExternalChangeCount(LoadedRecords::kSearch) +
           records_.ExternalChangeCount(LoadedRecords::kSave) +
           records_.ExternalChangeCount(LoadedRecords::kRecord);
  }

  void Clear() {
    steps_.clear();
    stepsOfAllRecords_.clear();
  }
  // Removes the newest command that has changed this record, and all older ones.
  void RemoveStepsForRecord(uint32_t recordIndex);

 private:
  void BeginCommand() { command_ = steps_.empty() ? 1 : steps_.back().command + 1; }
  void Check();
  // If other users have changed a record since one of the steps changed it, removes this step and all older
  // ones.
  void RemoveStepsChangedByOthers();
  // If text was moved from or to another window, removes the cut or the paste and all older steps. Undoing
  // only one of the two would lose or duplicate the text.
  void RemoveHalvesOfMoves();
  // Returns whether `step` continues the typing of the newest step.
  bool ContinuesTyping(const Step& step) const;
  // If `step` continues the typing of the newest step, adds its text to that step and returns true.
  bool MergeTyping(const Step& step);

  LoadedRecords& records_;
  LockingRecordWriter& store_;
  uint32_t levels_ = 0;
  std::deque<Step> steps_;  // the newest last
  // While the page shows only some of the records, these are the steps from when it showed all of them.
  std::deque<Step> stepsOfAllRecords_;
  uint64_t changesAtViewChange_ = 0;  // number of changes by any window right after the last view change
  uint64_t command_ = 0;
  bool isJoining_ = false;
  uint32_t depth_ = 0;   // number of `Command` objects that exist
  size_t newSteps_ = 0;  // number of steps that the running command has added
  // Values of `ExternalChangeCount()`, `ExternalChangeCount(kAnything)` and `HitChangeCount()` at the last
  // check.
  uint64_t externalChanges_ = 0;
  uint64_t unknownChanges_ = 0;
  uint64_t hitChanges_ = 0;
};

}  // namespace document
