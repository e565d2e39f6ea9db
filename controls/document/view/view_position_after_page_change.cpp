// Keeps the position of the view and the selection when the page changes.
#include <limits>

#include "controls/document/text/plain_record_text.h"
#include "controls/document/view/document_view_model.h"

namespace document {
namespace {

// Returns the new offset of a position after others have changed the text of a record. If possible, it is
// between the same characters as before.
uint32_t FindNewOffset(uint32_t offset, const std::string& before, const std::string& now) {
  constexpr size_t kMaxContext = 64;
  // An offset at the end of the old text has no character after it to follow. It is kept, and
  // Select later limits it to the new text.
  if (offset >= before.size()) return offset;
  // `start` is the length of the beginning that both texts share. Positions up to there are
  // unaffected by the change.
  const size_t start = static_cast<size_t>(std::ranges::mismatch(before, now).in1 - before.begin());
  if (offset <= start) return offset;
  // The shared end is measured backwards, but not into the shared beginning. Otherwise, for "aaa"
  // and "aa", the same characters would be counted twice.
  const auto end = std::mismatch(before.rbegin(), before.rend() - static_cast<ptrdiff_t>(start), now.rbegin(),
                                 now.rend() - static_cast<ptrdiff_t>(std::min(start, now.size())));
  // In the shared end, the distance from the end of the text stays the same. If "one two" becomes
  // "one big two", offset 5 is 2 before the end, so the result is 11 - 2 = 9, again before "wo".
  if (before.size() - offset <= static_cast<size_t>(end.first - before.rbegin()))
    return static_cast<uint32_t>(now.size() - (before.size() - offset));
  // The text has changed on both sides of the position. Search for the text that was directly after or before
  // it.
  for (size_t context = kMaxContext; context > 1; context /= 2) {
    size_t found = now.find(before.substr(offset, context), start);
    if (found != now.npos) return static_cast<uint32_t>(found);
    const size_t length = std::min<size_t>(context, offset);
    // Starts up to `length` characters before `start`, because the text before the position may
    // reach into the shared beginning. With `start` 100 and `length` 64, the search begins at 36,
    // and the result is at least 100.
    found = now.find(before.substr(offset - length, length), start - std::min(start, length));
    if (found != now.npos) return static_cast<uint32_t>(found + length);
  }
  // Nothing around the position has survived, so it goes to where the texts begin to differ.
  return static_cast<uint32_t>(start);
}

}  // namespace

tagTAVID DocumentViewModel::GetRecordId(uint32_t index) {
  const LoadedRecord* const record = records_.Page() ? records_.Find(index) : nullptr;
  return record ? record->layout.Text().id : tagTAVID{};
}

tagDOCUMENTVIEWPOS DocumentViewModel::GetViewPosition() {
  return {GetRecordId(viewport_.TopRecord()),
          static_cast<int32_t>(viewport_.HorizontalOrigin()),
          static_cast<int32_t>(
              std::min<int64_t>(viewport_.DistanceIntoTopRecord(), std::numeric_limits<int32_t>::max())),
          GetRecordId(selection_.caret.record),
          selection_.caret.offset,
          GetRecordId(selection_.anchor.record),
          selection_.anchor.offset};
}

std::optional<Position> DocumentViewModel::Find(const tagTAVID& recordId, uint32_t offset) {
  if (!records_.Page()) return Position{0, offset};
  uint32_t index = 0;
  int32_t flag = 0;
  if (IsNone(recordId) || Tav_FindRecordByID(records_.Page(), &recordId, &index, &flag) != TAV_OK)
    return std::nullopt;
  // A nonzero flag means that the index is that of a neighbour, in which the old offset has no
  // meaning.
  return Position{index < records_.Count() ? index : 0, flag == 0 ? offset : 0};
}

void DocumentViewModel::SetViewPosition(const tagDOCUMENTVIEWPOS& position) {
  const std::optional<Position> top =
      Find(position.topRecord, static_cast<uint32_t>(std::max(position.topDistance, 0)));
  std::optional<Position> caret = Find(position.caretRecord, position.caretOffset);
  const std::optional<Position> anchor = Find(position.anchorRecord, position.anchorOffset);
  if (!caret) caret = anchor;
  if (!caret && !top) return;
  if (!caret) caret = Position{top->record};
  Select(anchor.value_or(*caret), *caret);
  const Position shown = top.value_or(Position{caret->record});
  // Limits the stored distance to the height of the record, which may be laid out differently now.
  // A distance of 500 in a record 200 high becomes 200.
  viewport_.JumpToRecord(
      shown.record,
      std::min<int64_t>(shown.offset, records_.GetLayout(shown.record).MeasureHeightUpTo(shown.offset)));
  viewport_.MoveLeftTo(position.horizontalOrigin);
  // The goal is taken last, because the line of the caret in the window depends on the scrolling
  // above.
  RememberCaretColumn();
  RememberCaretLine();
}

void DocumentViewModel::OnRecordsInserted(uint32_t first, uint32_t count) {
  // If the page was empty, no existing record moves, so the indexes stay. This is checked before
  // `records_` learns of the insertion.
  if (!records_.IsEmptyPage()) {
    const auto correctIndex = [&](uint32_t index) { return index >= first ? index + count : index; };
    for (Position* end : {&selection_.anchor, &selection_.caret, &selection_.start, &selection_.end})
      end->record = correctIndex(end->record);
    viewport_.UpdateTopRecord(correctIndex(viewport_.TopRecord()), viewport_.DistanceIntoTopRecord());
  }
  records_.OnRecordsInserted(first, count);
}

void DocumentViewModel::OnRecordsRemoved(uint32_t first, uint32_t count) {
  const auto isGone = [&](uint32_t index) { return index >= first && index - first < count; };
  const auto correctIndex = [&](uint32_t index) {
    // The first record after the removed ones takes over index `first`, so positions in removed
    // records go to its start. If nothing follows, the index is past the end until
    // UpdateRecordCount or ReloadRecords limits it.
    return isGone(index) ? first : index > first ? index - count : index;
  };
  for (Position* end : {&selection_.anchor, &selection_.caret, &selection_.start, &selection_.end})
    *end = {correctIndex(end->record), isGone(end->record) ? 0 : end->offset};
  const uint32_t top = viewport_.TopRecord();
  viewport_.UpdateTopRecord(correctIndex(top), isGone(top) ? 0 : viewport_.DistanceIntoTopRecord());
  records_.OnRecordsRemoved(first, count);
}

void DocumentViewModel::UpdateRecordCount() {
  records_.UpdateRecordCount();
  // Select resets the run for typed text. It is put back here because the user hasn't moved the
  // caret; only the record count has been updated.
  const auto typing = typing_;
  Select(selection_.anchor, selection_.caret);
  typing_ = typing;
  viewport_.JumpToRecord(viewport_.TopRecord(), viewport_.DistanceIntoTopRecord());
}

void DocumentViewModel::ReloadRecords() {
  const tagDOCUMENTVIEWPOS viewPosition = GetViewPosition();
  const Selection before = selection_;
  // Returns a copy of the text, since it is still needed for the comparison after ReloadRecords
  // has replaced what is loaded.
  const auto textAt = [this](const Position& position) {
    LoadedRecord* const record = records_.Find(position.record);
    return record ? std::optional(record->layout.Text()) : std::nullopt;
  };
  const std::optional<Record> anchorText = textAt(before.anchor), caretText = textAt(before.caret);
  const uint32_t topBefore = viewport_.TopRecord();
  records_.ReloadRecords();
  const Position top = Find(viewPosition.topRecord, static_cast<uint32_t>(viewPosition.topDistance))
                           .value_or(Position{topBefore});
  const auto find = [this](const tagTAVID& id, const Position& old, const std::optional<Record>& text) {
    Position now = Find(id, old.offset).value_or(Position{old.record});
    // A neighbour or a record taken by its old index comes with offset 0. It is skipped here, so
    // that its text isn't compared with that of a different record.
    if (now.offset > 0 && text)
      now.offset = FindNewOffset(now.offset, GetCharacters(*text), GetCharacters(records_.Text(now.record)));
    return now;
  };
  const auto typing = typing_;
  Select(find(viewPosition.anchorRecord, before.anchor, anchorText),
         find(viewPosition.caretRecord, before.caret, caretText));
  // The run for typed text survives only if the caret is still in the same record. In a neighbour,
  // it would apply to unrelated text.
  if (GetRecordId(selection_.caret.record) == viewPosition.caretRecord) typing_ = typing;
  // If the record is now shorter than the distance from its top to the view, show its start, so that the view
  // doesn't move to the next record.
  const uint32_t index = std::min(top.record, records_.Count() - 1);
  // Measuring one unit beyond the offset shows whether the offset is inside the record. With
  // offset 300 and a height of 200, 300 < 200 is false, so the view starts at 0.
  viewport_.JumpToRecord(
      index,
      top.offset < records_.GetLayout(index).MeasureHeightUpTo(int64_t{top.offset} + 1) ? top.offset : 0);
}

}  // namespace document
