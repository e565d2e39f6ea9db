// What Undo can take back: the steps, which of them make up a command and a level, and which of them others
// have overtaken.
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

class UndoSteps {
 public:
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
  static Headings GetHeadings(std::span<const Record> records);

  // Either a replacement, or the records that a setter has changed.
  struct Step {
    UndoKind kind;
    Position caret;
    Position commandStart;  // of the caret, or of the selection's start, when the command began
    std::optional<Replacement> replacement;
    // Of its fragment, which has the ends.
    std::shared_ptr<PackedRecords> middle;
    // Writing moves and drops heading marks outside the range too. They come back as they were, unless
    // another heading has been chosen since.
    std::optional<Headings> headingsBefore;
    Headings headingsAfter;
    ChangeScope scope = ChangeScope::kRuns;
    std::vector<Restyled> restyled;
    uint64_t typedAt = 0;  // milliseconds; the last of it

    // `Push` sets the rest.
    uint64_t command = 0;  // its number
    uint64_t level = 0;    // the same of the undo level, without a gap from the oldest step to the newest
    // The first and the last record of the step: by them `FindAgain` finds its places after a save.
    tagTAVID first{};
    tagTAVID last{};
    uint64_t edit = 0;   // the number of the last one in it
    uint64_t saves = 0;  // `saves_` when its places were last right
    uint64_t hits = 0;   // `Hits()` when it was made
  };

  UndoSteps(LoadedRecords& records, Store& store) : records_(records), store_(store) {}

  // All that is pushed while one lives is one command.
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
  // All that runs until it is off is one command.
  void SetJoinsCommands(bool on);
  // The running command is one with that which has deleted a single character at the caret.
  void ContinueDeletion(const Selection& selection);

  uint32_t LevelCount() const { return levels_; }
  // Counts commands, of which each keeps all its steps. Typing counts as one until the caret is moved.
  void SetLevels(uint32_t levels);

  // Before each change.
  void BeginEdit();
  // Typing that goes on becomes part of the newest step.
  void Push(Step step);

  bool IsEmpty() const { return steps_.empty(); }
  // Drops the steps that others have overtaken.
  void RemoveOutdatedSteps();
  // The kind of the newest step. The host may ask at any time.
  UndoKind GetUndoKind();
  // Or the one that is so many older.
  const Step& GetNewestStep(size_t stepsBack = 0) const { return steps_[steps_.size() - 1 - stepsBack]; }
  // Those of the running command.
  size_t NewStepCount() const { return newSteps_; }
  void RemoveNewestStep();
  // Whether the page is as it was when the steps were last checked.
  bool IsCurrent() const { return records_.ExternalChangeCount() == externalChanges_; }
  // Whether the newest step's records may have moved since its places were true.
  bool MayHaveMoved() const { return steps_.back().saves != hitChanges_; }
  // Moves the newest step's places to where its records are now. When others have put something between them,
  // all steps go.
  bool UpdatePositions();
  // Counts what may have changed the hits.
  uint64_t HitChangeCount() const {
    return records_.ExternalChangeCount(LoadedRecords::kSearch) +
           records_.ExternalChangeCount(LoadedRecords::kSave);
  }

  void Clear() { steps_.clear(); }
  // The newest one that has changed this record, and all older ones.
  void RemoveStepsFor(uint32_t recordIndex);

 private:
  void BeginCommand() { command_ = steps_.empty() ? 1 : steps_.back().command + 1; }
  void Check();
  // Those with a record that others have changed since, and all older ones.
  void RemoveStepsChangedByOthers();
  // Whether `step` is typing that goes on where the newest one has ended.
  bool ContinuesTyping(const Step& step) const;
  // Whether the newest step has taken it in.
  bool MergeTyping(const Step& step);

  LoadedRecords& records_;
  Store& store_;
  uint32_t levels_ = 0;
  std::deque<Step> steps_;  // the newest last
  uint64_t command_ = 0;
  bool isJoining_ = false;
  uint32_t depth_ = 0;   // of `Command`
  size_t newSteps_ = 0;  // those of the running command
  // At the last check: `Upheavals` of the records, those of kAnything, and `Hits`.
  uint64_t externalChanges_ = 0;
  uint64_t unknownChanges_ = 0;
  uint64_t hitChanges_ = 0;
};

}  // namespace document
