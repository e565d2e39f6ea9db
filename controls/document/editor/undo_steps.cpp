#include "controls/document/editor/undo_steps.h"

#include "controls/errors/errors.h"

namespace document {
namespace {

// After which typing is another step.
constexpr uint64_t kPause = 3000;  // milliseconds

}  // namespace

UndoSteps::Headings UndoSteps::HeadingsOf(std::span<const Record> records) {
  const HeadingText first = HeadingOf(records.front());
  return {first, records.size() == 1 ? first : HeadingOf(records.back())};
}

UndoSteps::Command::Command(UndoSteps& steps) : steps_(steps) {
  if (steps_.depth_++ == 0) steps_.DropOutdated();
  if (!steps_.isJoining_) steps_.BeginCommand();
}

UndoSteps::Command::~Command() {
  --steps_.depth_;
  steps_.newSteps_ = 0;
  steps_.DropOutdated();
  steps_.SetLevels(steps_.levels_);
}

void UndoSteps::JoinCommands(bool on) {
  BeginCommand();
  isJoining_ = on;
}

void UndoSteps::GoOnDeleting(const Selection& selection) {
  DropOutdated();
  if (!selection.IsEmpty() || NextKind() != UndoKind::kDelete) return;
  const Replacement& last = *steps_.back().replacement;
  uint32_t length = 0;
  for (const Record& record : last.fragment) length += record.Length();
  if (last.to == selection.caret && length == 2 && !steps_.back().middle) command_ = steps_.back().command;
}

void UndoSteps::SetLevels(uint32_t levels) {
  levels_ = levels;
  if (IsInCommand()) return;  // which may be undoing a step, and calls this at its end
  while (!steps_.empty() && steps_.back().level - steps_.front().level >= levels_) steps_.pop_front();
}

void UndoSteps::BeginEdit() {
  DropOutdated();
  store_.GetOwnEdits().BeginNext();
}

void UndoSteps::Push(Step step) {
  if (ContinueTyping(step)) return;
  step.command = command_;
  step.edit = store_.GetOwnEdits().Number();
  step.saves = saves_;
  step.hits = Hits();
  const auto idAt = [&](uint32_t index) {
    LoadedRecord* const record = records_.Find(index);
    return record ? record->layout.Text().id : tagTAVID{};
  };
  step.first = step.replacement ? idAt(step.replacement->from.record) : step.restyled.front().before.id;
  step.last = step.replacement ? idAt(step.replacement->to.record) : step.restyled.back().before.id;
  if (!steps_.empty()) {
    const bool isSameLevel = steps_.back().command == command_ || GoesOnTyping(step);
    step.level = steps_.back().level + !isSameLevel;
  }
  steps_.push_back(std::move(step));
  ++newSteps_;
}

bool UndoSteps::GoesOnTyping(const Step& step) const {
  return step.kind == UndoKind::kTyping && !steps_.empty() && steps_.back().kind == step.kind &&
         steps_.back().replacement->to == step.replacement->from;
}

// It ends with its paragraph, and after a pause: one Undo must not take more away than somebody remembers.
bool UndoSteps::ContinueTyping(const Step& step) {
  if (!GoesOnTyping(step)) return false;
  Step& last = steps_.back();
  const Position from = last.replacement->from, to = step.replacement->to;
  if (step.typedAt - last.typedAt > kPause || from.record != to.record ||
      to.offset > records_.Locate(from).ParagraphEnd())
    return false;
  if (last.headingsAfter != step.headingsBefore) last.headingsBefore.reset();
  last.headingsAfter = step.headingsAfter;
  last.replacement->to = to;
  last.typedAt = step.typedAt;
  last.edit = store_.GetOwnEdits().Number();
  return true;
}

// A running command may be undoing a step, which then must stay.
UndoKind UndoSteps::NextKind() {
  if (!IsInCommand()) DropOutdated();
  return steps_.empty() ? UndoKind::kNone : steps_.back().kind;
}

void UndoSteps::DropNewest() {
  steps_.pop_back();
  if (newSteps_ > 0) --newSteps_;
}

// The step's places are those in the text as the step left it.
bool UndoSteps::FindAgain() {
  Step& step = steps_.back();
  const auto& replacement = step.replacement;
  const uint32_t first = replacement ? replacement->from.record : step.restyled.front().index;
  const uint32_t last = replacement ? replacement->to.record : step.restyled.back().index;
  const std::optional<uint32_t> now = store_.IndexOf(step.first), end = store_.IndexOf(step.last);
  if (!now || !end || *end - *now != last - first) {
    steps_.clear();
    return false;
  }
  const uint32_t by = *now - first;
  step.caret.record += by;
  step.place.record += by;
  if (step.replacement) {
    step.replacement->from.record += by;
    step.replacement->to.record += by;
  }
  for (Restyled& restyled : step.restyled) restyled.index += by;
  step.saves = saves_;
  return true;
}

void UndoSteps::DropOutdated() {
  if (newSteps_ > 0) {  // until it ends, a command may have to be taken back
    if (unknown_ != records_.Upheavals(LoadedRecords::kAnything))
      steps_.erase(steps_.begin(), steps_.end() - static_cast<ptrdiff_t>(newSteps_));
    return;
  }
  if (controls::Guarded([&] { Check(); }) != ZRCTRL_OK) steps_.clear();
  if (steps_.empty() && !IsInCommand()) store_.GetOwnEdits().Forget();
}

void UndoSteps::Check() {
  while (upheavals_ != records_.Upheavals()) {
    upheavals_ = records_.Upheavals();
    const uint64_t unknown = records_.Upheavals(LoadedRecords::kAnything);
    const uint64_t saves = Hits();  // reconciling, too, looks like a search
    // Where a page shows only some records, a save makes the infobase forget where deleted ones stood.
    if (std::exchange(unknown_, unknown) != unknown || !records_.Page() || !store_.ShowsEveryRecord())
      steps_.clear();
    if (std::exchange(saves_, saves) == saves || steps_.empty()) continue;
    DropOvertaken();  // reading versions may bring further changes: look again
  }
  if (store_.GetOwnEdits().NotedOvertaken() > 0) DropOvertaken();
  if (!steps_.empty() && MayHaveMoved()) FindAgain();
}

void UndoSteps::DropOvertaken() {
  const uint64_t overtaken =
      store_.GetOwnEdits().LastOvertaken([this](const tagTAVID& id) { return store_.VersionOf(id); });
  std::erase_if(steps_, [&](const Step& step) { return step.edit <= overtaken; });
}

// Goes back through the steps, with the record's place as it was before each.
void UndoSteps::ForgetThoseOf(uint32_t index) {
  for (auto step = steps_.rbegin(); step != steps_.rend(); ++step) {
    if (step->saves != saves_) {  // a save may have moved its records since
      steps_.erase(steps_.begin(), step.base());
      return;
    }
    uint32_t first = 0, last = 0, formerLast = 0;
    if (const auto& replacement = step->replacement) {
      first = replacement->from.record;
      last = replacement->to.record;
      formerLast = first + static_cast<uint32_t>(Neighbours{replacement->fragment, step->middle}.size()) - 1;
    } else {
      first = step->restyled.front().index;
      last = formerLast = step->restyled.back().index;
    }
    if (index >= first && index <= last) {
      const uint64_t command = step->command;
      std::erase_if(steps_, [&](const Step& older) { return older.command <= command; });
      return;
    }
    if (index > last) index += formerLast - last;
  }
}

}  // namespace document
