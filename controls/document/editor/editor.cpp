#include "controls/document/editor/editor.h"

#include "controls/document/changes/heading.h"
#include "controls/document/editor/stored_text.h"
#include "controls/document/editor/strings.enu.h"
#include "controls/errors/errors.h"
#include "platform/clock.h"

namespace document {
namespace {

constexpr int kMostTries = 4;
// A walk frees the records behind it in batches of so many.
constexpr uint32_t kRecordsBetweenPrunes = 64;

Extent ExtentOf(Scope scope, const Selection& selection, uint32_t index) {
  const SelectedPart part = selection.PartOf(index);
  if (scope == Scope::kLevel || scope == Scope::kGroups) return {};
  const bool takesCharacters = scope == Scope::kRuns || scope == Scope::kHeading;
  if (scope == Scope::kMarks || (!takesCharacters && selection.IsEmpty())) return {part.from, part.from + 1};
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
  if (covered > kMaxCoveredPlaces) controls::Fail(ZRCTRL_FAILED, msg::kTableTooLarge);
}

}  // namespace

void Editor::Run(const std::function<void()>& work) {
  const LongWork::Frame frame(work_);
  const UndoSteps::Command command(steps_);
  Attempt([&] { Repeat(work); });
}

void Editor::Attempt(const std::function<void()>& work) {
  const Store::Start start = store_.Begin();
  const uint64_t edits = edits_;
  try {
    work();
  } catch (...) {
    if (edits_ == edits) store_.EndEdit(start);
    throw;
  }
}

void Editor::Repeat(const std::function<void()>& work) {
  const Selection selection = view_.GetSelection();
  const uint64_t edits = edits_;
  for (int tries = 1;; ++tries) {
    work_.Begin(DOCUMENT_WORK_CHANGING);
    place_ = view_.GetSelection().start;
    try {
      return work();
    } catch (const TakenBack&) {
      TakeBackDeletions(selection, edits);
      throw;
    } catch (const PageMoved&) {
      TakeBackDeletions(selection, edits);
      if (edits_ != edits || tries == kMostTries) throw;
      surroundings_.CatchUp();
      // What others have put between the selected records was not selected.
      if (CountRecords(view_.GetSelection()) != CountRecords(selection)) throw;
    }
  }
}

void Editor::TakeBackDeletions(const Selection& selection, uint64_t edits) {
  if (steps_.CountNew() == 0) return;
  const LongWork::WayBack wayBack(work_, 0);
  while (steps_.CountNew() > 0 && steps_.Newest().replacement) {
    Position anchor = selection.anchor, caret = selection.caret;
    if (const Step* const before = steps_.CountNew() > 1 ? &steps_.Newest(1) : nullptr;
        before && before->replacement)
      anchor = caret = before->replacement->to;
    TakeBackReplacement(anchor, caret);
  }
  if (steps_.CountNew() == 0) edits_ = edits;
}

void Editor::TakeBackReplacement(const Position& anchor, const Position& caret) {
  for (;;) {
    surroundings_.CatchUp();
    Step step = steps_.Newest();
    const uint32_t moved = view_.GetSelection().caret.record - step.replacement->to.record;
    const auto now = [moved](const Position& then) { return Position{then.record + moved, then.offset}; };
    step.replacement->from = now(step.replacement->from);
    step.replacement->to = now(step.replacement->to);
    try {
      UndoReplacement(step);
    } catch (const PageMoved&) {
      continue;
    }
    view_.TextChanged(now(anchor), now(caret));
    return steps_.DropNewest();
  }
}

void Editor::LockSelection() {
  store_.Lock(view_.GetSelection().start.record, view_.GetSelection().end.record);
}

void Editor::Change(uint32_t index, Record record) {
  LoadedRecord* const before = Records().Find(index);
  if (before && !before->isModified && !before->stored) before->stored = before->layout.Text();
  LoadedRecord& loaded = Records().Put(index, std::move(record));
  loaded.isModified = true;
  loaded.hasFailed = false;
  store_.GetOwnEdits().Note(loaded.layout.Text());
  ++edits_;
}

Neighbours Editor::LockedRecords(const Replacement& replacement) {
  store_.Lock(replacement.from.record, replacement.to.record);
  const uint64_t upheavals = Records().Upheavals();
  Neighbours records;
  // They are read, and then joined.
  const uint32_t count = replacement.to.record - replacement.from.record + 1;
  if (count > 1) work_.Expect(2 * uint64_t{count});
  for (uint32_t index = replacement.from.record; index <= replacement.to.record; ++index) {
    work_.Step();
    Record record = Records().Peek(index);
    NeedSound(record);
    store_.GetOwnEdits().NoteOvertaken(record);
    records.Add(std::move(record));
  }
  // Reading has taken in what others saved: they may have been other records than those that are locked.
  if (Records().Upheavals() != upheavals) throw PageMoved();
  return records;
}

Neighbours Editor::Packed(std::vector<Record> records) {
  const uint64_t upheavals = Records().Upheavals();
  Neighbours packed;
  // They are packed, and then stored.
  if (records.size() > 1) work_.Expect(2 * records.size());
  for (Record& record : records) {
    work_.Step();
    packed.Add(std::move(record));
  }
  if (Records().Upheavals() != upheavals) throw PageMoved();
  return packed;
}

uint32_t Editor::PutInPlace(uint32_t first, const Neighbours& old, Neighbours made, bool comesBack) {
  if (old.size() > 1 || made.size() > 1) {
    const uint32_t last = store_.Exchange(first, old, std::move(made), comesBack);
    ++edits_;
    return last;
  }
  lastTyping_.Note(old.ends[0]);
  Record& record = made.ends[0];
  record.id = old.ends[0].id;
  record.isTagged = old.ends[0].isTagged;
  Change(first, std::move(record));
  return first;
}

void Editor::Replace(UndoKind kind, const Replacement& replacement, std::optional<Position> caret) {
  const Neighbours old = LockedRecords(replacement);
  Replaced done = document::Replace(old.ends, replacement);
  if (old.size() > 1 || std::ranges::any_of(replacement.fragment, HasTable))
    std::ranges::for_each(done.records, NeedLoadable);
  if (old.size() == 1 && done.records.size() == 1)
    done.records[0] = WithHeadingWhole(std::move(done.records[0]), replacement.from.offset, done.end.offset);
  Step step{.kind = kind,
            .caret = caret.value_or(replacement.from),
            .place = place_,
            .replacement = std::move(done.inverse),
            .middle = old.middle,
            .headingsBefore = UndoSteps::HeadingsOf(old.ends),
            .headingsAfter = UndoSteps::HeadingsOf(done.records),
            .typedAt = platform::Milliseconds()};
  steps_.BeginEdit();
  done.end.record = PutInPlace(replacement.from.record, old, Packed(std::move(done.records)));
  view_.TextChanged(done.end, done.end);
  steps_.Push(std::move(step));
}

void Editor::Restyle(UndoKind kind, Scope scope, const RecordChange& change) {
  const Selection selection = view_.GetSelection();
  const uint32_t first = selection.start.record, last = scope == Scope::kMarks ? first : selection.end.record;
  store_.Lock(first, last);
  steps_.BeginEdit();
  Step step{.kind = kind, .caret = selection.start, .place = place_, .scope = scope};
  const auto finish = [&] {
    if (kind != UndoKind::kNone && !step.restyled.empty()) steps_.Push(std::move(step));
    view_.TextChanged(view_.GetSelection().anchor, view_.GetSelection().caret);
  };
  try {
    ChangeEach(
        first, last,
        [&](const Record& record, Restyled& noted) {
          noted.extent = ExtentOf(scope, selection, noted.index);
          return change(record, noted.extent);
        },
        step.restyled);
  } catch (...) {
    finish();
    throw;
  }
  finish();
}

void Editor::ChangeEach(uint32_t first, uint32_t last, const EachChange& change,
                        std::vector<Restyled>& done) {
  const uint64_t edits = edits_;
  try {
    if (first < last) work_.Expect(last - first + 1);
    uint64_t upheavals = Records().Upheavals();
    const tagTAVID end = first < last ? store_.IdAt(last) : tagTAVID{};
    for (uint32_t index = first, at = first; index <= last; ++index, ++at) {
      work_.Step();
      LoadedRecord* loaded = &Records().Get(at);
      for (; Records().Upheavals() != upheavals; loaded = &Records().Get(at)) {
        if (done.empty()) throw PageMoved();
        surroundings_.CatchUp();
        upheavals = Records().Upheavals();
        at = Follow(done.back(), end, last - index + 1);
      }
      loaded->isLocked = true;
      Restyled& record = done.emplace_back(index, loaded->layout.Text());
      NeedSound(record.before);
      store_.GetOwnEdits().NoteOvertaken(record.before);
      if (Record changed = change(record.before, record); !IsSame(changed, record.before)) {
        record.isChanged = true;
        Change(at, std::move(changed));
      }
      if (index == last) return;
      store_.Write(Records().Get(at));
      if (index % kRecordsBetweenPrunes == 0) view_.Prune();
    }
  } catch (...) {
    TakeBack(done);
    if (done.empty()) edits_ = edits;
    throw;
  }
}

uint32_t Editor::Follow(const Restyled& before, const tagTAVID& last, uint32_t distance) {
  const std::optional<uint32_t> index = store_.IndexOf(before.before.id), end = store_.IndexOf(last);
  if (!store_.ShowsEveryRecord() || !index || !end || *end - *index != distance) throw PageMoved();
  return *index + 1;
}

void Editor::TakeBack(std::vector<Restyled>& done) {
  const LongWork::WayBack wayBack(work_, done.size());
  for (; !done.empty(); done.pop_back()) {
    work_.Step();
    const Restyled& last = done.back();
    if (last.isChanged && controls::Guarded([&] { store_.Restore(last.before); }) != ZRCTRL_OK) return;
  }
}

void Editor::Rewrite(uint32_t index, const std::function<Record(const Record&)>& change) {
  Records().Get(index);
  store_.Lock(index, index);
  Change(index, change(Records().Text(index)));
  view_.TextChanged(view_.GetSelection().anchor, view_.GetSelection().caret);
}

// ---- Undo

// A lock brings another user's text before the window has heard of the save.
void Editor::NeedOwnText(const Step& step) {
  if (store_.GetOwnEdits().NotedOvertaken() >= step.edit)
    controls::Fail(ZRCTRL_REFUSED, msg::kChangedByOtherUser);
}

uint32_t Editor::UndoReplacement(const Step& step) {
  const Neighbours old = LockedRecords(*step.replacement);
  NeedOwnText(step);
  auto [made, end, redo] = document::Replace(old.ends, *step.replacement);
  if (step.headingsBefore && UndoSteps::HeadingsOf(old.ends) == step.headingsAfter) {
    made.front() = WithHeading(std::move(made.front()), step.headingsBefore->first);
    made.back() = WithHeading(std::move(made.back()), step.headingsBefore->last);
  } else if (made.size() == 1) {
    made[0] = WithHeadingWhole(std::move(made[0]), step.replacement->from.offset, end.offset);
  }
  const uint32_t first = step.replacement->from.record;
  const bool isOne = made.size() == 1;
  Neighbours back{std::move(made), step.middle};
  if (!isOne) work_.Expect(back.size());
  const uint32_t last = PutInPlace(first, old, std::move(back), true);
  return isOne ? last - first : 0;
}

void Editor::UndoRestyling(const Step& step) {
  const uint32_t first = step.restyled.front().index, last = step.restyled.back().index;
  store_.Lock(first, last);
  if (!steps_.AreCurrent()) throw PageMoved();
  std::vector<Restyled> done;
  ChangeEach(
      first, last,
      [&](const Record& record, const Restyled& noted) {
        NeedOwnText(step);
        const auto& [index, before, extent, isChanged] = step.restyled[noted.index - first];
        if (!isChanged) return record;
        if (record.id != before.id || record.Length() != before.Length())
          controls::Fail(ZRCTRL_REFUSED, msg::kChangedByOtherUser);
        return IsSame(record, before) ? record : Restored(record, before, extent, step.scope);
      },
      done);
}

void Editor::UndoStep() {
  const Step& step = steps_.Newest();
  Position caret = step.caret;
  step.replacement ? void(caret.record += UndoReplacement(step)) : UndoRestyling(step);
  view_.TextChanged(caret, caret);
  steps_.DropNewest();
}

bool Editor::NeedStep() {
  const bool hadStep = !steps_.IsEmpty();
  steps_.DropOutdated();
  if (!steps_.IsEmpty()) return true;
  if (hadStep) controls::Fail(ZRCTRL_REFUSED, msg::kChangedByOtherUser);
  return false;
}

void Editor::Undo() {
  if (!NeedStep()) return;
  const uint64_t hits = steps_.Newest().hits;
  UndoStep();
  if (hits != steps_.Hits()) surroundings_.NoteStaleHits();
}

void Editor::UndoCommand() {
  if (!NeedStep()) return;
  const uint64_t command = steps_.Newest().command, hits = steps_.Newest().hits;
  Position caret = steps_.Newest().caret, place = steps_.Newest().place;
  const auto moved = [&] { return view_.GetSelection().caret.record - caret.record; };
  UndoStep();
  // What is half undone can't be cancelled, nor be left to what others save meanwhile.
  const LongWork::WayBack wayBack(work_, 0);
  bool isWhole = true;
  while (!steps_.IsEmpty() && steps_.Newest().command == command) {
    const bool isFoundAgain = steps_.MayHaveMoved();
    if (isFoundAgain && !steps_.FindAgain()) {
      isWhole = false;
      break;
    }
    const uint32_t byOthers = isFoundAgain ? 0 : moved();
    caret = steps_.Newest().caret;
    place = steps_.Newest().place;
    if (!steps_.Newest().replacement) {
      UndoStep();
      continue;
    }
    Position end = steps_.Newest().replacement->to;
    end.record += byOthers;
    view_.TextChanged(end, end);
    TakeBackReplacement(caret, caret);
  }
  place.record += moved();
  view_.TextChanged(place, place);
  if (hits != steps_.Hits()) surroundings_.NoteStaleHits();
  if (!isWhole) controls::Fail(ZRCTRL_REFUSED, msg::kChangedByOtherUser);
}

}  // namespace document
