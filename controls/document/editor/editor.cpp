#include "controls/document/editor/editor.h"

#include "controls/document/editor/stored_text.h"
#include "controls/document/editor/texts.h"
#include "controls/errors/errors.h"

namespace document {
namespace {

constexpr int kMostTries = 4;
// A walk frees the records behind it in batches of so many.
constexpr uint32_t kRecordsBetweenPrunes = 64;

Extent ExtentOf(Scope scope, const Selection& selection, uint32_t index) {
  const SelectedPart part = selection.PartOf(index);
  if (scope == Scope::kLevel || scope == Scope::kGroups) return {};
  if (scope == Scope::kMarks || (scope != Scope::kRuns && selection.IsEmpty()))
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

// Such a record could be stored, but never be loaded again.
void NeedLoadable(const Record& record) {
  uint64_t covered = 0;
  for (const Block& block : record.blocks)
    if (block.table) covered += block.table->CoveredPlaces();
  if (covered > kMaxCoveredPlaces) controls::Fail(ZRCTRL_FAILED, kTableTooLargeText);
}

}  // namespace

void Editor::Run(const std::function<void()>& work) {
  const uint32_t selected = CountRecords(view_.GetSelection());
  for (int tries = 1;; ++tries) {
    const uint64_t edits = edits_;
    try {
      return work();
    } catch (const PageMoved&) {
      if (edits_ != edits || tries == kMostTries) throw;
      surroundings_.CatchUp();
      // What others have put between the selected records was not selected.
      if (CountRecords(view_.GetSelection()) != selected) throw;
    }
  }
}

void Editor::LockSelection() {
  store_.Lock(view_.GetSelection().start.record, view_.GetSelection().end.record);
}

void Editor::Change(uint32_t index, Record record) {
  LoadedRecord& loaded = Records().Put(index, std::move(record));
  loaded.is_modified = true;
  loaded.has_failed = false;
  ++edits_;
}

std::vector<Record> Editor::LockedRecords(const Replacement& replacement) {
  store_.Lock(replacement.from.record, replacement.to.record);
  const uint64_t upheavals = Records().Upheavals();
  std::vector<Record> records;
  for (uint32_t index = replacement.from.record; index <= replacement.to.record; ++index)
    NeedSound(records.emplace_back(Records().Peek(index)));
  // Reading has taken in what others saved: they may have been other records than those that are locked.
  if (Records().Upheavals() != upheavals) throw PageMoved();
  return records;
}

uint32_t Editor::PutInPlace(uint32_t first, std::span<const Record> old, std::vector<Record> made) {
  if (old.size() > 1 || made.size() > 1) {
    const uint32_t last = store_.Exchange(first, old, std::move(made));
    ++edits_;
    return last;
  }
  made[0].id = old[0].id;
  made[0].is_tagged = old[0].is_tagged;
  Change(first, std::move(made[0]));
  return first;
}

void Editor::Replace(UndoKind kind, const Replacement& replacement, std::optional<Position> caret) {
  const std::vector<Record> old = LockedRecords(replacement);
  Replaced done = document::Replace(old, replacement);
  if (old.size() > 1 || std::ranges::any_of(replacement.fragment, HasTable))
    std::ranges::for_each(done.records, NeedLoadable);
  if (old.size() == 1 && done.records.size() == 1)
    done.records[0] = WithHeadingWhole(std::move(done.records[0]), replacement.from.offset, done.end.offset);
  Step step{kind, caret.value_or(replacement.from), std::move(done.inverse), HeadingsOf(old),
            HeadingsOf(done.records)};
  DropOutdatedSteps();
  done.end.record = PutInPlace(replacement.from.record, old, std::move(done.records));
  view_.TextChanged(done.end, done.end);
  if (!ContinueTyping(step)) Push(std::move(step));
}

void Editor::Leave(uint32_t index, uint64_t upheavals) {
  store_.Write(Records().Get(index));
  if (Records().Upheavals() != upheavals) throw PageMoved();
  if (index % kRecordsBetweenPrunes == 0) view_.Prune();
}

void Editor::Restyle(UndoKind kind, Scope scope, const RecordChange& change) {
  const Selection selection = view_.GetSelection();
  const uint32_t first = selection.start.record, last = scope == Scope::kMarks ? first : selection.end.record;
  store_.Lock(first, last);
  DropOutdatedSteps();
  const bool keeps_step = kind != UndoKind::kNone && levels_ > 0;
  Step step{.kind = kind, .caret = selection.start, .scope = scope};
  const int32_t code = controls::Guarded([&] {
    for (uint32_t index = first; index <= last; ++index) {
      LoadedRecord& loaded = Records().Get(index);
      if (Records().Upheavals() != upheavals_) throw PageMoved();
      loaded.is_locked = true;
      Record before = loaded.layout.Text();
      NeedSound(before);
      Extent extent = ExtentOf(scope, selection, index);
      if (Record changed = change(before, extent); !IsSame(changed, before))
        Change(index, std::move(changed));
      if (keeps_step) step.restyled.push_back({index, std::move(before), extent});
      if (index < last) Leave(index, upheavals_);
    }
  });
  if (!step.restyled.empty()) Push(std::move(step));
  view_.TextChanged(view_.GetSelection().anchor, view_.GetSelection().caret);
  controls::CheckOwn(code);
}

void Editor::Rewrite(uint32_t index, const std::function<Record(const Record&)>& change) {
  Records().Get(index);
  store_.Lock(index, index);
  Change(index, change(Records().Text(index)));
  view_.TextChanged(view_.GetSelection().anchor, view_.GetSelection().caret);
}

// ---- Undo

Editor::Headings Editor::HeadingsOf(std::span<const Record> records) {
  const HeadingText first = HeadingOf(records.front());
  return {first, records.size() == 1 ? first : HeadingOf(records.back())};
}

void Editor::DropOutdatedSteps() {
  if (std::exchange(upheavals_, Records().Upheavals()) != Records().Upheavals()) steps_.clear();
}

void Editor::Push(Step step) {
  steps_.push_back(std::move(step));
  SetUndoLevels(levels_);
}

bool Editor::ContinueTyping(const Step& step) {
  if (step.kind != UndoKind::kTyping || steps_.empty()) return false;
  Step& last = steps_.back();
  if (last.kind != step.kind || last.replacement->to != step.replacement->from) return false;
  if (last.headings_after.last != step.headings_before->first) last.headings_before.reset();
  if (last.replacement->from.record == step.replacement->from.record)
    last.headings_after.first = step.headings_after.first;
  last.headings_after.last = step.headings_after.last;
  last.replacement->to = step.replacement->to;
  return true;
}

void Editor::SetUndoLevels(uint32_t levels) {
  levels_ = levels;
  while (steps_.size() > levels_) steps_.pop_front();
}

UndoKind Editor::NextUndo() {
  DropOutdatedSteps();
  return steps_.empty() ? UndoKind::kNone : steps_.back().kind;
}

void Editor::UndoReplacement(const Step& step) {
  const std::vector<Record> old = LockedRecords(*step.replacement);
  auto [made, end, redo] = document::Replace(old, *step.replacement);
  if (step.headings_before && HeadingsOf(old) == step.headings_after) {
    made.front() = WithHeading(std::move(made.front()), step.headings_before->first);
    made.back() = WithHeading(std::move(made.back()), step.headings_before->last);
  } else if (made.size() == 1) {
    made[0] = WithHeadingWhole(std::move(made[0]), step.replacement->from.offset, end.offset);
  }
  PutInPlace(step.replacement->from.record, old, std::move(made));
}

void Editor::UndoRestyling(const Step& step) {
  store_.Lock(step.restyled.front().index, step.restyled.back().index);
  for (const auto& [index, before, extent] : step.restyled) {
    LoadedRecord& loaded = Records().Get(index);
    if (Records().Upheavals() != upheavals_) throw PageMoved();
    loaded.is_locked = true;
    const Record& record = loaded.layout.Text();
    NeedSound(record);
    if (record.Length() != before.Length()) controls::Fail(ZRCTRL_REFUSED, kChangedElsewhereText);
    if (!IsSame(record, before)) Change(index, Restored(record, before, extent, step.scope));
    if (index != step.restyled.back().index) Leave(index, upheavals_);
  }
}

void Editor::Undo() {
  if (NextUndo() == UndoKind::kNone) return;
  const Step& step = steps_.back();
  step.replacement ? UndoReplacement(step) : UndoRestyling(step);
  view_.TextChanged(step.caret, step.caret);
  steps_.pop_back();
}

}  // namespace document
