#include "controls/document/editor/insertion_point.h"

#include "controls/document/changes/table_of_contents_text_marking.h"
#include "controls/document/editor/notes_of_joined_paragraphs.h"
#include "controls/document/editor/text_deletion_rules.h"

namespace document {
namespace {

// Divides a record that is inserted between two others, so that these stay separate. The end of its first or
// its last complete paragraph becomes a record end.
void DivideRecord(Fragment& fragment, bool afterFirstParagraph) {
  const TextPieceList<Block> blocks = std::exchange(fragment[0].blocks, {});
  size_t end = afterFirstParagraph ? 1 : blocks.size() - 1;
  while (end > 0 && blocks[end - 1].table) --end;
  fragment[0].blocks.Append(blocks, end, blocks.size());
  Record first = Record::MakeEmpty();
  if (end > 0) first.blocks = {}, first.blocks.Append(blocks, 0, end);
  fragment.insert(fragment.begin(), std::move(first));
}

size_t CountMarksAtEnd(const Record& record) {
  const Paragraph& last = *record.blocks.back().paragraph;
  return last.GetMarksBetween(last.Length() - 1, last.Length()).size();
}

}  // namespace

std::optional<UndoSteps::Step> FindDeletionAtCaret(Editor& editor) {
  const UndoSteps& steps = editor.GetUndoSteps();
  const Selection& selection = editor.GetView().GetSelection();
  if (!selection.IsEmpty() || steps.IsEmpty() || !steps.IsPageUnchanged() || steps.MayNewestStepHaveMoved())
    return std::nullopt;
  const UndoSteps::Step& step = steps.GetNewestStep();
  const bool isHere = step.kind == UndoKind::kDelete && step.replacement->from == selection.caret &&
                      step.replacement->to == selection.caret;
  return isHere ? std::optional(step) : std::nullopt;
}

InsertionPoint::InsertionPoint(Editor& editor, const std::optional<UndoSteps::Step>& deletion)
    : editor_(editor),
      caret_(editor.GetView().GetSelection().caret),
      isInCell_(editor.Records().Locate(caret_).cell),
      records_{editor.Records().Text(caret_.record)},
      from_(caret_),
      to_(caret_) {
  // After the last line above a table was deleted, the caret is in the table, but the deleted text wasn't.
  if (!deletion || deletion->replacement->isInCell != isInCell_) return;
  ReplaceResult restored = UndoSteps::RestoreRecords(records_, *deletion);
  records_ = std::move(restored.records);
  to_ = restored.end;
}

// Text below a heading in the same record isn't a heading itself.
tagTAVID InsertionPoint::GetLevelAfter() const {
  const Record& record = records_.back();
  return HasTextAfter() && GetHeadingText(record).to <= to_.offset ? tagTAVID{} : record.level;
}

void InsertionPoint::SeparateLevels(Fragment& fragment) {
  if (fragment.size() == 1) return;
  if (HasTextAfter() && fragment.back().Length() > 1 && fragment.back().level != GetLevelAfter()) {
    fragment.push_back(Record::MakeEmpty());
    addsEnd_ = true;
  }
  if (!HasTextBefore() || fragment.front().level == records_.front().level) return;
  // If the user started the selection at the end of a heading, the first record is empty.
  if (fragment.front().Length() == 1) fragment.erase(fragment.begin());
  fragment.insert(fragment.begin(), Record::MakeEmpty());
  // If the caret is at the start of a paragraph, for example because the user has pressed Enter before
  // pasting, no empty paragraph is left.
  const TextLocation place = records_.front().Locate(from_.offset);
  replacesEnd_ = place.offset == place.paragraphStart && !records_.front().Locate(place.offset - 1).table;
  if (replacesEnd_) --from_.offset;
}

void InsertionPoint::KeepParagraphBefore(Replacement& replacement) {
  const TextLocation before = records_.front().Locate(from_.offset),
                     after = records_.back().Locate(to_.offset);
  if (before.offset == before.paragraphStart) return;
  Record& first = replacement.fragment.front();
  if (first.blocks[0].table) {
    TextPieceList<Block> blocks({{EmptyParagraph()}});
    blocks.Append(first.blocks, 0, first.blocks.size());
    first.blocks = std::move(blocks);
  }
  LinkPtr note = before.paragraph->note;
  if (note && IsInOneRecord() && before.paragraphStart == after.paragraphStart) {
    const Record& record = editor_.Records().Text(caret_.record);
    if (editor_.GetNewlyTypedTextDetector().IsNewTextAboveNote(record, record.Locate(caret_.offset)))
      note = nullptr;
    else
      replacement.note = LinkPtr();
  }
  first = TransformParagraphs(first, {0, 1}, [&](const ParagraphPtr& paragraph, uint32_t) {
    auto changed = std::make_shared<Paragraph>(*paragraph);
    changed->attributes = before.paragraph->attributes;
    if (note) changed->note = changed->note ? JoinNotes(note, changed->note) : note;
    return changed;
  });
}

void InsertionPoint::KeepRecords(Replacement& replacement) {
  const Record &before = records_.front(), &after = records_.back();
  Record &first = replacement.fragment.front(), &last = replacement.fragment.back();
  for (Record& record : replacement.fragment) record.isTagged = false;
  bool isBelow = true;  // the last new record takes over the ID and the groups of the record after it
  if (IsInOneRecord()) {
    // Usually, the first new record gets the ID of the divided record. If all old text ends up in the last
    // one, that one gets the ID instead.
    const Record& record = editor_.Records().Text(caret_.record);
    isBelow = HasTextAfter() ? editor_.GetNewlyTypedTextDetector().IsNewTextAbove(record, 0, caret_.offset)
                             : !HasTextBefore() && last.Length() == 1 && !IsNone(first.id);
    if (HasTextBefore()) first.id = {};
    if (HasTextAfter()) last.id = {};
    (isBelow ? last : first).id = record.id;
  } else {
    // If the page hides records, deleted ones may have been far away from the new text. If the new text got
    // their IDs, Undo would restore them here instead of at their old positions.
    const tagTAVID& current = editor_.Records().Text(caret_.record).id;
    const bool keepsAllIds = editor_.GetRecordWriter().ShowsAllRecords();
    const auto getId = [&](const Record& old) {
      return keepsAllIds || old.id == current ? old.id : tagTAVID{};
    };
    if (HasTextBefore() || IsNone(first.id)) first.id = getId(before);
    last.id = getId(after);
    first.isTagged = HasTextBefore() && before.isTagged;
    last.isTagged = HasTextAfter() && after.isTagged;
  }
  if (HasTextBefore()) {
    first.level = before.level;
    first.groups = before.groups;
  } else if (!HasTextAfter() && !isBelow) {
    std::ranges::copy_if(before.groups, std::back_inserter(first.groups),
                         [&](const tagTAVID& group) { return std::ranges::count(first.groups, group) == 0; });
  }
  if (HasTextAfter() || (isBelow && last.level == after.level)) return;
  // Nothing is left of the record after the new text, so the last new record replaces it.
  replacement.recordEnd =
      GetRecordEnd(after, last.level == after.level ? *after.blocks.back().paragraph : *EmptyParagraph());
  replacement.recordEnd->level = last.level;
  replacement.recordEnd->groups.clear();
}

void InsertionPoint::Insert(UndoKind undoKind, Fragment fragment) {
  if (!IsInOneRecord() && fragment.size() == 1 && HasTextBefore())
    DivideRecord(fragment, !IsNone(records_.front().level));
  const bool isDivided = fragment.size() > 1;
  Replacement between{.from = from_, .to = to_, .isInCell = isInCell_, .fragment = std::move(fragment)};
  KeepParagraphBefore(between);
  if (isDivided) KeepRecords(between);
  if (const Record& after = records_.back();
      (isDivided || !IsInOneRecord()) && GetLevelAfter() != after.level) {
    between.recordEnd = GetRecordEnd(after, *after.blocks.back().paragraph);
    between.recordEnd->level = {};
    between.recordEnd->run.isHeading = false;
  }
  const auto [records, end, undone] = document::Replace(records_, between);
  // The replacement that restores the new text after its removal is also the one that inserts it.
  Replacement removal{.from = from_,
                      .to = end,
                      .isInCell = isInCell_,
                      .movedMarkCount = CountMarksAtEnd(between.fragment.back())};
  std::optional<UndoSteps::Headings> headings;
  if (isDivided || between.recordEnd)
    removal.recordEnd = GetRecordEnd(records.back(), *records.back().blocks.back().paragraph);
  if (isDivided) headings = UndoSteps::GetHeadings(records);
  Replacement insertion = document::Replace(records, removal).inverse;
  if (replacesEnd_) insertion.to = caret_;
  SetMarksAtNewText(editor_, insertion);
  editor_.Replace(undoKind, insertion, caret_, headings);

  // Make sure that the user continues to write in the inserted text, and not in the record after it. If the
  // page is sorted or shows only some records, the previous record may be a different one, so the caret
  // stays.
  const uint32_t next = editor_.GetView().GetSelection().caret.record;
  if (addsEnd_ && next > 0 && editor_.GetRecordWriter().ShowsAllRecords())
    editor_.GetView().MoveCaret({next - 1, editor_.Records().Text(next - 1).Length() - 1}, false);
}

}  // namespace document
