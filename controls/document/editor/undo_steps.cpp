#include "controls/document/editor/undo_steps.h"

#include "controls/document/editor/record_write_count.h"
#include "controls/errors/exceptions_and_error_codes.h"

namespace document {
namespace {

// After a pause of this length, further typing becomes a new undo step.
constexpr uint64_t kMaxTypingPause = 3000;  // milliseconds

// Value of `Step::saves` if another window may have moved the records of the step.
constexpr uint64_t kMayHaveMoved = UINT64_MAX;

}  // namespace

UndoSteps::Headings UndoSteps::GetHeadings(std::span<const Record> records) {
  const HeadingText first = GetHeadingText(records.front());
  return {first, records.size() == 1 ? first : GetHeadingText(records.back())};
}

ReplaceResult UndoSteps::RestoreRecords(std::span<const Record> records, const Step& step) {
  ReplaceResult result = document::Replace(records, *step.replacement);
  std::vector<Record>& restored = result.records;
  if (step.headingsBefore && GetHeadings(records) == step.headingsAfter) {
    restored.front() = WithHeading(std::move(restored.front()), step.headingsBefore->first);
    restored.back() = WithHeading(std::move(restored.back()), step.headingsBefore->last);
  } else if (restored.size() == 1) {
    restored[0] = ExtendHeadingOver(std::move(restored[0]), step.replacement->from.offset, result.end.offset);
  }
  return result;
}

UndoSteps::Command::Command(UndoSteps& steps) : steps_(steps) {
  if (steps_.depth_++ == 0) steps_.RemoveOutdatedSteps();
  if (!steps_.isJoining_) steps_.BeginCommand();
}

UndoSteps::Command::~Command() {
  --steps_.depth_;
  steps_.newSteps_ = 0;
  steps_.RemoveOutdatedSteps();
  steps_.SetMaxCommandCount(steps_.levels_);
}

void UndoSteps::SetUndoesCommandsTogether(bool on) {
  BeginCommand();
  isJoining_ = on;
}

void UndoSteps::JoinWithPreviousDeletion(const Selection& selection) {
  RemoveOutdatedSteps();
  if (!selection.IsEmpty() || GetUndoKind() != UndoKind::kDelete) return;
  const Replacement& last = *steps_.back().replacement;
  uint32_t length = 0;
  for (const Record& record : last.fragment) length += record.Length();
  if (last.to == selection.caret && length == 2 && !steps_.back().middle) command_ = steps_.back().command;
}

void UndoSteps::SetMaxCommandCount(uint32_t maxCount) {
  levels_ = maxCount;
  if (maxCount == 0) stepsOfAllRecords_.clear();
  if (IsInCommand()) return;  // a running command may be undoing a step, and calls this again at its end
  const auto isBeyondLimit = [&](const Step& step) { return steps_.back().level - step.level >= levels_; };
  const auto isNeeded = [&](const Step& cut) {
    return cut.cutText && std::ranges::any_of(steps_, [&](const Step& step) {
             return step.cutText == cut.cutText && !isBeyondLimit(step);
           });
  };
  while (!steps_.empty() && isBeyondLimit(steps_.front()) && !isNeeded(steps_.front())) steps_.pop_front();
}

void UndoSteps::SetCutText(std::shared_ptr<CutText> cutText) {
  if (newSteps_ == 0) return;
  Step& step = steps_.back();
  cutText->isMissing = step.kind == UndoKind::kDelete;
  step.cutText = std::move(cutText);
}

void UndoSteps::RemoveHalvesOfMoves() {
  if (levels_ == kKeepAllSteps) return;
  const auto isHalf = [this](const Step& half) {
    const auto isOther = [&](const Step& step) {
      return step.cutText == half.cutText &&
             (step.kind == UndoKind::kDelete) != (half.kind == UndoKind::kDelete);
    };
    return half.cutText && !half.cutText->isMissing && std::ranges::none_of(steps_, isOther);
  };
  steps_.erase(steps_.begin(), std::find_if(steps_.rbegin(), steps_.rend(), isHalf).base());
}

void UndoSteps::BeginEdit() {
  stepsOfAllRecords_.clear();
  RemoveOutdatedSteps();
  store_.GetVersionTracker().BeginEdit();
}

void UndoSteps::Push(Step step) {
  if (MergeTyping(step)) return;
  step.command = command_;
  step.edit = store_.GetVersionTracker().EditNumber();
  step.saves = hitChanges_;
  step.hits = HitChangeCount();
  if (!steps_.empty()) {
    const bool isSameLevel = steps_.back().command == command_ || ContinuesTyping(step);
    step.level = steps_.back().level + !isSameLevel;
  }
  steps_.push_back(std::move(step));
  ++newSteps_;
}

bool UndoSteps::ContinuesTyping(const Step& step) const {
  return step.kind == UndoKind::kTyping && !steps_.empty() && steps_.back().kind == step.kind &&
         steps_.back().replacement->to == step.replacement->from;
}

// Typing begins a new undo step when the user begins a new paragraph, enters or leaves a link, or has paused.
// A single Undo therefore never removes more text than the user remembers, and never removes a link together
// with the text after it.
bool UndoSteps::MergeTyping(const Step& step) {
  if (!ContinuesTyping(step)) return false;
  Step& last = steps_.back();
  // An empty field or a bookmark was next to the typed text.
  if (!step.replacement->fragment[0].blocks[0].paragraph->marks.empty()) return false;
  const Position from = last.replacement->from, to = step.replacement->to;
  if (step.typedAt - last.typedAt > kMaxTypingPause || from.record != to.record ||
      to.offset > records_.Locate(from).ParagraphEnd())
    return false;
  const Record& text = records_.Text(to.record);
  const uint32_t start = step.replacement->from.offset;
  if (!IsSameLink(text.Locate(start - 1).run->link, text.Locate(start).run->link)) return false;
  if (last.headingsAfter != step.headingsBefore) last.headingsBefore.reset();
  last.headingsAfter = step.headingsAfter;
  last.replacement->to = to;
  last.typedAt = step.typedAt;
  last.edit = store_.GetVersionTracker().EditNumber();
  return true;
}

// While a command runs, no steps are removed, because the command may be undoing one of them.
UndoKind UndoSteps::GetUndoKind() {
  if (!IsInCommand()) RemoveOutdatedSteps();
  return steps_.empty() ? UndoKind::kNone : steps_.back().kind;
}

Position UndoSteps::FindStartOfTypedText(Position end) const {
  if (steps_.empty() || MayNewestStepHaveMoved()) return end;
  for (auto step = steps_.rbegin(); step != steps_.rend(); ++step) {
    if (step->kind != UndoKind::kTyping || step->replacement->to != end) break;
    end = step->replacement->from;
  }
  return end;
}

void UndoSteps::RemoveNewestStep() {
  // If the cut is undone, the text is no longer missing. If the paste is undone, it is missing again.
  if (const Step& step = steps_.back(); step.cutText)
    step.cutText->isMissing = step.kind != UndoKind::kDelete;
  steps_.pop_back();
  if (newSteps_ > 0) --newSteps_;
}

// The positions in a step refer to the text as it was right after the step. So only the positions in the
// newest step can be compared with the current text and updated.
bool UndoSteps::UpdatePositions() {
  if (!records_.Page()) return true;
  Step& step = steps_.back();
  const auto& replacement = step.replacement;
  const uint32_t first = replacement ? replacement->from.record : step.restyled.front().index;
  const uint32_t last = replacement ? replacement->to.record : step.restyled.back().index;
  const std::optional<uint32_t> now = store_.FindIndex(step.first), end = store_.FindIndex(step.last);
  if (!now || !end || *end - *now != last - first) return false;
  const uint32_t by = *now - first;
  step.caret.record += by;
  step.commandStart.record += by;
  if (step.replacement) {
    step.replacement->from.record += by;
    step.replacement->to.record += by;
  }
  for (Restyled& restyled : step.restyled) restyled.index += by;
  step.saves = hitChanges_;
  return true;
}

void UndoSteps::RemoveOutdatedSteps() {
  // Keep the steps of the running command, because they are needed to revert it if it fails.
  if (newSteps_ > 0) {
    if (unknownChanges_ != records_.ExternalChangeCount(LoadedRecords::kAnything))
      steps_.erase(steps_.begin(), steps_.end() - static_cast<ptrdiff_t>(newSteps_));
    return;
  }
  if (controls::Guarded([&] { Check(); }) != ZRCTRL_OK) steps_.clear();
  RemoveHalvesOfMoves();
  if (steps_.empty() && stepsOfAllRecords_.empty() && !IsInCommand())
    store_.GetVersionTracker().ForgetSavedEdits();
}

void UndoSteps::KeepDuringViewChange(const std::function<void()>& change) {
  const auto showsAllRecords = [this] { return records_.Page() && store_.ShowsAllRecords(); };
  // The window isn't notified of changes to records that it doesn't show.
  const auto countChanges = [this] { return records_.UnsavedExternalChangeCount() + GetRecordWriteCount(); };
  // Write this window's changes now. Later, they would be counted as if another window had made them. After a
  // failure, the window will try again and report it.
  if (store_.TryWriteChangedRecords()) store_.ForgetWriteFailures();
  RemoveOutdatedSteps();
  if (changesAtViewChange_ != countChanges()) stepsOfAllRecords_.clear();
  const bool showedAllRecords = showsAllRecords();
  change();
  changesAtViewChange_ = countChanges();
  if (showsAllRecords() == showedAllRecords) {
    // The steps stay where they are.
  } else if (showedAllRecords) {
    stepsOfAllRecords_ = std::exchange(steps_, {});
  } else {
    steps_ = std::exchange(stepsOfAllRecords_, {});
    unknownChanges_ = records_.ExternalChangeCount(LoadedRecords::kAnything);
    // The window wasn't notified of changes to records that it didn't show.
    for (Step& step : steps_) step.saves = kMayHaveMoved;
  }
}

void UndoSteps::Check() {
  while (externalChanges_ != records_.ExternalChangeCount()) {
    externalChanges_ = records_.ExternalChangeCount();
    const uint64_t unknown = records_.ExternalChangeCount(LoadedRecords::kAnything);
    // This number also includes searches, because merging a shadow (a file with a reader's notes) with its
    // master is reported as if it were a search.
    const uint64_t saves = HitChangeCount();
    // Remove all steps if the page shows only some of the records. After a save, it would be impossible to
    // find out where deleted records were.
    if (std::exchange(unknownChanges_, unknown) != unknown || !records_.Page() || !store_.ShowsAllRecords())
      steps_.clear();
    if (std::exchange(hitChanges_, saves) == saves || steps_.empty()) continue;
    // Reading the versions of records may load further changes, so the loop checks again.
    RemoveStepsChangedByOthers();
  }
  if (store_.GetVersionTracker().LastTrackedOutdatedEdit() > 0) RemoveStepsChangedByOthers();
  if (!steps_.empty() && MayNewestStepHaveMoved() && !UpdatePositions()) steps_.clear();
}

void UndoSteps::RemoveStepsChangedByOthers() {
  const uint64_t outdated = store_.GetVersionTracker().FindLastOutdatedEdit(
      [this](const tagTAVID& id) { return store_.FindVersion(id); });
  std::erase_if(steps_, [&](const Step& step) { return step.edit <= outdated; });
}

// Goes from the newest step to older ones. Since each step may have inserted or deleted records,
// `recordIndex` is adjusted to the index that the record had before the step.
void UndoSteps::RemoveStepsForRecord(uint32_t recordIndex) {
  for (auto step = steps_.rbegin(); step != steps_.rend(); ++step) {
    // A save may have moved the records of this step and all older steps, so their indexes are no longer
    // reliable.
    if (step->saves != hitChanges_) {
      steps_.erase(steps_.begin(), step.base());
      return;
    }
    uint32_t first = 0, last = 0, formerLast = 0;
    if (const auto& replacement = step->replacement) {
      first = replacement->from.record;
      last = replacement->to.record;
      formerLast =
          first + static_cast<uint32_t>(AdjacentRecords{replacement->fragment, step->middle}.size()) - 1;
    } else {
      first = step->restyled.front().index;
      last = formerLast = step->restyled.back().index;
    }
    if (recordIndex >= first && recordIndex <= last) {
      const uint64_t command = step->command;
      std::erase_if(steps_, [&](const Step& older) { return older.command <= command; });
      return;
    }
    if (recordIndex > last) recordIndex += formerLast - last;
  }
}

}  // namespace document
