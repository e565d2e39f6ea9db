/*
 * Carries out commands that change the text, and takes them back. `Run` opens the scopes for
 * progress and undo and calls the work, again if the page has changed. Inside it, `Replace` and
 * `RestyleSelection` lock records, compute new versions, pass them to `store_` and push a step;
 * undo reads that step and uses the same `ReplaceRecords` and `ChangeRecords`. Record indexes are
 * valid until other users' changes are loaded, which is detected with `ExternalChangeCount` and
 * reported as `PageChangedError`. `editCount_` tells whether a failed command has left the text
 * changed.
 */
#include "controls/document/editor/editor.h"

#include "controls/document/changes/table_of_contents_text_marking.h"
#include "controls/document/editor/record_serialization.h"
#include "controls/document/editor/strings.enu.h"
#include "controls/errors/exceptions_and_error_codes.h"
#include "platform/clock.h"

namespace document {
namespace {

constexpr int kMaxAttempts = 4;
// Number of changed records after which a long command frees the memory of unused records.
constexpr uint32_t kRecordsBetweenPrunes = 64;

// Level and groups apply to the record as a whole, so their extent is empty. Marks, and a bare
// caret in a scope that doesn't take characters, get one position: a part that starts at 5 gives 5
// to 6.
Extent GetExtent(ChangeScope scope, const Selection& selection, uint32_t index) {
  const SelectedPart part = selection.GetSelectedPart(index);
  if (scope == ChangeScope::kLevel || scope == ChangeScope::kGroups) return {};
  const bool takesCharacters = scope == ChangeScope::kRuns || scope == ChangeScope::kHeading;
  if (scope == ChangeScope::kMarks || (!takesCharacters && selection.IsEmpty()))
    return {part.from, part.from + 1};
  return {part.from, part.to, part.cells};
}

bool IsSame(const Record& a, const Record& b) {
  return a.level == b.level && a.groups == b.groups && std::ranges::equal(a.blocks, b.blocks);
}

bool HasTable(const Record& record) {
  return std::ranges::any_of(record.blocks, [](const Block& block) { return block.table != nullptr; });
}

uint32_t CountRecords(const Selection& selection) {
  return selection.end.record - selection.start.record + 1;
}

// Throws if the merged cells in the record's tables cover too many cells of the table grid. Such a record
// could be stored, but never be loaded again.
void CheckLoadable(const Record& record) {
  uint64_t covered = 0;
  for (const Block& block : record.blocks)
    if (block.table) covered += block.table->CoveredPlaceCount();
  if (covered > kMaxCoveredPlaces) controls::Fail(ZRCTRL_FAILED, msg::kTableTooLarge);
}

}  // namespace

void Editor::Run(const std::function<void()>& work) {
  const CommandProgress::CommandScope frame(progress_);
  const UndoSteps::Command command(steps_);
  RunOrReleaseLocks([&] { RunWithRetries(work); });
}

void Editor::RunOrReleaseLocks(const std::function<void()>& work) {
  const LockingRecordWriter::Start start = store_.BeginEdit();
  const uint64_t edits = editCount_;
  try {
    work();
  } catch (...) {
    // The count also matches if `RevertDeletions` or `ChangeRecords` has put the text back
    // completely, because they reset it. Otherwise the locks stay, as a changed record may still
    // be unwritten.
    if (editCount_ == edits) store_.EndEdit(start);
    throw;
  }
}

void Editor::RunWithRetries(const std::function<void()>& work) {
  const Selection selection = view_.GetSelection();
  const uint64_t edits = editCount_;
  // Cleared once per command, while `joinCount_` restarts with each attempt, so that a later
  // attempt is compared with the pairs of the first one. `commandStart_` is also read again,
  // because applying other users' changes can move the selection.
  recordsToJoin_.clear();
  for (int attempt = 1;; ++attempt) {
    joinCount_ = 0;
    progress_.BeginWork(DOCUMENT_WORK_CHANGING);
    commandStart_ = view_.GetSelection().start;
    try {
      return work();
    } catch (const CommandAborted&) {
      RevertDeletions(selection, edits);
      throw;
    } catch (const PageChangedError&) {
      RevertDeletions(selection, edits);
      // Another attempt needs the text as it was before the first one. Otherwise the work would be
      // applied on top of its own partial result.
      if (editCount_ != edits || attempt == kMaxAttempts) throw;
      host_.ApplyPendingChanges();
      // If other users have inserted records into the selection, give up. The command would otherwise change
      // records that the user didn't select.
      if (CountRecords(view_.GetSelection()) != CountRecords(selection)) throw;
    }
  }
}

// Undoes the new steps, starting with the newest, until it meets one that isn't a replacement. The
// original selection is then shifted by as many records as the restored text has moved: if the
// step's caret was in record 7 and is now in 9, an anchor in 8 goes to 10. Unsigned wraparound
// makes this work for upward moves too.
void Editor::RevertDeletions(const Selection& selection, uint64_t editCount) {
  if (steps_.NewStepCount() == 0) return;
  const CommandProgress::RollbackScope rollback(progress_, 0);
  while (steps_.NewStepCount() > 0 && steps_.GetNewestStep().replacement) {
    const uint32_t record = steps_.GetNewestStep().caret.record;
    UndoStepWithRetries();
    const uint32_t moved = view_.GetSelection().caret.record - record;
    const auto now = [moved](const Position& then) { return Position{then.record + moved, then.offset}; };
    view_.OnTextChanged(now(selection.anchor), now(selection.caret));
  }
  if (steps_.NewStepCount() == 0) editCount_ = editCount;
}

void Editor::LockSelectedRecords() {
  store_.Lock(view_.GetSelection().start.record, view_.GetSelection().end.record);
}

void Editor::CheckRecordsToJoin(const tagTAVID& above, const tagTAVID& below) {
  // In the first attempt, the pair is appended here, so the comparison below matches. Later
  // attempts start again at position 0 and must join the same pairs in the same order: where the
  // first attempt had (A, B), a pair (A, C) is refused.
  if (joinCount_ == recordsToJoin_.size()) recordsToJoin_.emplace_back(above, below);
  if (recordsToJoin_[joinCount_++] != std::pair(above, below))
    controls::Fail(ZRCTRL_REFUSED, msg::kChangedByOtherUser);
}

void Editor::SetRecord(uint32_t index, Record record) {
  LoadedRecord* const before = Records().Find(index);
  // Keeps the text from before the first unsaved change. This must happen before the record is
  // overwritten. The checks of `isModified` and `stored` prevent a second change from replacing
  // the kept text.
  if (before && !before->isModified && !before->stored) before->stored = before->layout.Text();
  LoadedRecord& loaded = Records().SetRecord(index, std::move(record));
  loaded.isModified = true;
  loaded.hasFailed = false;
  store_.GetVersionTracker().Note(loaded.layout.Text());
  ++editCount_;
}

AdjacentRecords Editor::GetLockedRecords(const Replacement& replacement) {
  store_.Lock(replacement.from.record, replacement.to.record);
  const uint64_t externalChanges = Records().ExternalChangeCount();
  AdjacentRecords records;
  // Each record adds two progress steps: one for reading it here, and one for joining it with the others
  // later.
  const uint32_t count = replacement.to.record - replacement.from.record + 1;
  if (count > 1) progress_.AddExpectedSteps(2 * uint64_t{count});
  for (uint32_t index = replacement.from.record; index <= replacement.to.record; ++index) {
    progress_.BeginStep();
    Record record = Records().GetRecordCopy(index);
    CheckReadable(record);
    store_.GetVersionTracker().TrackOutdatedEdit(record);
    records.Add(std::move(record));
  }
  // If other users' changes were loaded in the meantime, the indexes may now refer to records that aren't
  // locked.
  if (Records().ExternalChangeCount() != externalChanges) throw PageChangedError();
  return records;
}

AdjacentRecords Editor::PackRecords(std::vector<Record> records) {
  const uint64_t externalChanges = Records().ExternalChangeCount();
  AdjacentRecords packed;
  // Each record adds two progress steps: one for packing it here, and one for storing it later.
  if (records.size() > 1) progress_.AddExpectedSteps(2 * records.size());
  for (Record& record : records) {
    progress_.BeginStep();
    packed.Add(std::move(record));
  }
  if (Records().ExternalChangeCount() != externalChanges) throw PageChangedError();
  return packed;
}

// Replacing one record by one keeps it in place, with its ID and tag; larger replacements go to
// the store. Both lists must contain a record. The ID is also written to `newRecords`, because
// `Replace` reads it from there for the undo step.
uint32_t Editor::ReplaceRecords(uint32_t first, const AdjacentRecords& oldRecords,
                                AdjacentRecords& newRecords, bool isRestoring) {
  if (oldRecords.size() > 1 || newRecords.size() > 1) {
    const uint32_t last = store_.ReplaceRecords(first, oldRecords, newRecords, isRestoring);
    ++editCount_;
    return last;
  }
  lastTyping_.Note(oldRecords.ends[0]);
  Record& record = newRecords.ends[0];
  record.id = oldRecords.ends[0].id;
  record.isTagged = oldRecords.ends[0].isTagged;
  SetRecord(first, record);
  return first;
}

void Editor::Replace(UndoKind undoKind, const Replacement& replacement,
                     std::optional<Position> caretAfterUndo,
                     const std::optional<UndoSteps::Headings>& headings,
                     const std::vector<tagTAVID>& idsAbove) {
  AdjacentRecords old = GetLockedRecords(replacement);
  store_.SetIdsAbove(old);
  ReplaceResult done = document::Replace(old.ends, replacement);
  if (old.size() > 1 || std::ranges::any_of(replacement.fragment, HasTable))
    std::ranges::for_each(done.records, CheckLoadable);
  if (old.size() == 1 && done.records.size() == 1)
    done.records[0] = ExtendHeadingOver(std::move(done.records[0]), replacement.from.offset, done.end.offset);
  if (headings) {
    done.records.front() = WithHeading(std::move(done.records.front()), headings->first);
    done.records.back() = WithHeading(std::move(done.records.back()), headings->last);
  }
  Step step{.kind = undoKind,
            .caret = caretAfterUndo.value_or(replacement.from),
            .commandStart = commandStart_,
            .replacement = std::move(done.inverse),
            .middle = old.middle,
            .idsAbove = old.idsAbove,
            .headingsBefore = UndoSteps::GetHeadings(old.ends),
            .headingsAfter = UndoSteps::GetHeadings(done.records),
            .typedAt = platform::GetMonotonicMilliseconds(),
            .deletedBefore = view_.GetDeletedText()};
  steps_.BeginEdit();
  AdjacentRecords newRecords = PackRecords(std::move(done.records));
  newRecords.idsAbove = idsAbove;
  done.end.record = ReplaceRecords(replacement.from.record, old, newRecords, !idsAbove.empty());
  // Read after `ReplaceRecords`, which can set the IDs. The step is pushed at the very end, so a
  // failed replacement leaves no step behind.
  step.first = newRecords.ends.front().id;
  step.last = newRecords.ends.back().id;
  view_.OnTextChanged(done.end, done.end);
  steps_.Push(std::move(step));
}

void Editor::RestyleSelection(UndoKind undoKind, ChangeScope scope, const RecordChange& change) {
  const Selection selection = view_.GetSelection();
  const uint32_t first = selection.start.record,
                 last = scope == ChangeScope::kMarks ? first : GetLastSelectedRecord(Records(), selection);
  // `change` may depend on styles and other definitions, so load their current versions.
  store_.Lock(first, last, true);
  steps_.BeginEdit();
  Step step{.kind = undoKind, .caret = selection.start, .commandStart = commandStart_, .scope = scope};
  // Runs after success and after failure. After a failure, `step.restyled` contains just the
  // records that couldn't be rolled back, and pushing the step lets the user undo those later.
  const auto finish = [&] {
    if (undoKind != UndoKind::kNone && !step.restyled.empty()) {
      step.first = step.restyled.front().before.id;
      step.last = step.restyled.back().before.id;
      steps_.Push(std::move(step));
    }
    view_.OnTextChanged(view_.GetSelection().anchor, view_.GetSelection().caret);
  };
  try {
    ChangeRecords(
        first, last,
        [&](const Record& record, Restyled& noted) {
          // This is the index from before the command, which fits the saved `selection` even if
          // the record has moved since.
          noted.extent = GetExtent(scope, selection, noted.index);
          return change(record, noted.extent);
        },
        step.restyled);
  } catch (...) {
    finish();
    throw;
  }
  finish();
}

void Editor::ChangeRecords(uint32_t first, uint32_t last, const RestylingChange& change,
                           std::vector<Restyled>& changedRecords) {
  const uint64_t edits = editCount_;
  try {
    if (first < last) progress_.AddExpectedSteps(last - first + 1);
    uint64_t externalChanges = Records().ExternalChangeCount();
    const tagTAVID end = first < last ? store_.GetRecordId(last) : tagTAVID{};
    // `index` counts through the original range, and `at` is the record's current position. With
    // the range 10 to 14, if three records are inserted above it before 12 is processed, `index`
    // is 12 and `at` becomes 15.
    for (uint32_t index = first, at = first; index <= last; ++index, ++at) {
      progress_.BeginStep();
      LoadedRecord* loaded = &Records().Get(at);
      for (; Records().ExternalChangeCount() != externalChanges; loaded = &Records().Get(at)) {
        // If no record has been noted yet, the caller can simply start over. Later, the position
        // is looked up again until loading the record brings no further changes.
        if (changedRecords.empty()) throw PageChangedError();
        host_.ApplyPendingChanges();
        externalChanges = Records().ExternalChangeCount();
        at = FindMovedRecord(changedRecords.back(), end, last - index + 1);
      }
      loaded->isLocked = true;
      // Noted before the change is attempted, so that the list is complete whichever step fails.
      // `isChanged` is set just before `SetRecord`, and `RevertChanges` drops entries without it
      // instead of restoring them.
      Restyled& record = changedRecords.emplace_back(index, loaded->layout.Text());
      CheckReadable(record.before);
      store_.GetVersionTracker().TrackOutdatedEdit(record.before);
      if (Record changed = change(record.before, record); !IsSame(changed, record.before)) {
        record.isChanged = true;
        SetRecord(at, std::move(changed));
      }
      if (index == last) return;
      store_.Write(Records().Get(at));
      if (index % kRecordsBetweenPrunes == 0) view_.FreeUnusedRecords();
    }
  } catch (...) {
    RevertChanges(changedRecords);
    if (changedRecords.empty()) editCount_ = edits;
    throw;
  }
}

// In the example of `ChangeRecords`, record 11 is now at 14 and the last one at 17. The difference
// is still 14 - 12 + 1 = 3, so the result is 15. If the last record is now above the other one,
// the unsigned difference wraps around and doesn't match.
uint32_t Editor::FindMovedRecord(const Restyled& before, const tagTAVID& lastId, uint32_t distance) {
  const std::optional<uint32_t> index = store_.FindIndex(before.before.id), end = store_.FindIndex(lastId);
  if (!store_.ShowsAllRecords() || !index || !end || *end - *index != distance) throw PageChangedError();
  return *index + 1;
}

void Editor::RevertChanges(std::vector<Restyled>& changedRecords) {
  const CommandProgress::RollbackScope rollback(progress_, changedRecords.size());
  for (; !changedRecords.empty(); changedRecords.pop_back()) {
    progress_.BeginStep();
    const Restyled& last = changedRecords.back();
    // Returning skips `pop_back`, so this record and those before it stay in the list. `Guarded`
    // turns the error into a code, so that `ChangeRecords` can rethrow the one that caused the
    // rollback.
    if (last.isChanged && controls::Guarded([&] { store_.Restore(last.before); }) != ZRCTRL_OK) return;
  }
}

void Editor::ChangeRecordWithoutUndo(uint32_t recordIndex,
                                     const std::function<Record(const Record&)>& change) {
  Records().Get(recordIndex);
  store_.Lock(recordIndex, recordIndex);
  SetRecord(recordIndex, change(Records().Text(recordIndex)));
  view_.OnTextChanged(view_.GetSelection().anchor, view_.GetSelection().caret);
}

// ---- Undo

// Throws if another user has changed a locked record that the step would restore. The step may not have been
// removed yet: locking a record loads its latest text even before this window is notified of the other user's
// save.
void Editor::CheckUnchangedByOthers(const Step& step) {
  if (store_.GetVersionTracker().LastTrackedOutdatedEdit() >= step.edit)
    controls::Fail(ZRCTRL_REFUSED, msg::kChangedByOtherUser);
}

uint32_t Editor::UndoReplacement(const Step& step) {
  const AdjacentRecords old = GetLockedRecords(*step.replacement);
  CheckUnchangedByOthers(step);
  AdjacentRecords restored{UndoSteps::RestoreRecords(old.ends, step).records, step.middle, step.idsAbove};
  if (restored.size() > 1) progress_.AddExpectedSteps(restored.size());
  const uint32_t first = step.replacement->from.record;
  const uint32_t last = ReplaceRecords(first, old, restored, true);
  // `last` is the index of the last restored record, and sorting may have separated the records,
  // so the first one is looked up by its ID.
  return restored.size() == 1 ? last : store_.FindIndex(restored.ends.front().id).value_or(first);
}

// Undoes through `ChangeRecords`, with a change function that brings back the old attributes. The
// step has one entry per record of the range, so if the range starts at 20, record 22 uses
// `step.restyled[2]`.
void Editor::UndoRestyling(const Step& step) {
  const uint32_t first = step.restyled.front().index, last = step.restyled.back().index;
  const uint64_t externalChanges = Records().ExternalChangeCount();
  store_.Lock(first, last);
  if (Records().ExternalChangeCount() != externalChanges) throw PageChangedError();
  std::vector<Restyled> done;
  ChangeRecords(
      first, last,
      [&](const Record& record, const Restyled& noted) {
        CheckUnchangedByOthers(step);
        const auto& [index, before, extent, isChanged] = step.restyled[noted.index - first];
        if (!isChanged) return record;
        if (record.id != before.id || record.Length() != before.Length())
          controls::Fail(ZRCTRL_REFUSED, msg::kChangedByOtherUser);
        return IsSame(record, before) ? record : RestoreAttributes(record, before, extent, step.scope);
      },
      done);
}

// The step is removed at the very end, so it is still there for another attempt if a
// `PageChangedError` is thrown before. After a replacement, the stored caret moves with the text:
// if the text started in record 5 and is restored at 8, a caret in 6 goes to 9.
void Editor::UndoStep(Position Step::*caretAfterward) {
  if (!steps_.UpdatePositions()) {
    steps_.Clear();
    controls::Fail(ZRCTRL_REFUSED, msg::kChangedByOtherUser);
  }
  const Step& step = steps_.GetNewestStep();
  Position caret = step.*caretAfterward;
  if (step.replacement)
    caret.record += UndoReplacement(step) - step.replacement->from.record;
  else
    UndoRestyling(step);
  view_.OnTextChanged(caret, caret);
  view_.SetDeletedText(step.deletedBefore);
  steps_.RemoveNewestStep();
}

// The number of attempts isn't limited, because stopping here would leave a command partly undone.
// Errors other than `PageChangedError` end the loop.
void Editor::UndoStepWithRetries(Position Step::*caretAfterward) {
  for (;;) {
    host_.ApplyPendingChanges();
    try {
      return UndoStep(caretAfterward);
    } catch (const PageChangedError&) {
    }
  }
}

bool Editor::CheckCanUndo() {
  const bool hadStep = !steps_.IsEmpty();
  steps_.RemoveOutdatedSteps();
  if (!steps_.IsEmpty()) return true;
  if (hadStep) controls::Fail(ZRCTRL_REFUSED, msg::kChangedByOtherUser);
  return false;
}

void Editor::Undo() {
  if (!CheckCanUndo()) return;
  const uint64_t hits = steps_.GetNewestStep().hits;
  UndoStep(&Step::caret);
  if (hits != steps_.HitChangeCount()) host_.MarkHitsOutdated();
}

void Editor::UndoCommand() {
  if (!CheckCanUndo()) return;
  const uint64_t command = steps_.GetNewestStep().command, hits = steps_.GetNewestStep().hits;
  // This first step isn't retried, because nothing has been undone yet and the error can still go
  // to the caller.
  UndoStep(&Step::commandStart);
  // The command is now partly undone, so the user can't cancel anymore. If other users save in the meantime,
  // the remaining steps are tried again.
  const CommandProgress::RollbackScope rollback(progress_, 0);
  while (!steps_.IsEmpty() && steps_.GetNewestStep().command == command)
    UndoStepWithRetries(&Step::commandStart);
  if (hits != steps_.HitChangeCount()) host_.MarkHitsOutdated();
}

}  // namespace document
