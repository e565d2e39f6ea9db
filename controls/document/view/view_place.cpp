// How a view keeps its place while the page changes.
#include <limits>

#include "controls/document/view/view.h"

namespace document {

// Gives an empty ID if there is no page or Find has no record for the index. View::Find turns such
// an ID into nothing.
tagTAVID View::IdOf(uint32_t index) {
  const LoadedRecord* const record = records_.Page() ? records_.Find(index) : nullptr;
  return record ? record->layout.Text().id : tagTAVID{};
}

tagDOCUMENTVIEWPOS View::GetPlace() {
  // The distance is 64 bits wide here but 32 in the struct, so 3,000,000,000 is stored as
  // 2,147,483,647 instead of wrapping to a negative number.
  return {
      IdOf(viewport_.TopRecord()),
      static_cast<int32_t>(viewport_.Left()),
      static_cast<int32_t>(std::min<int64_t>(viewport_.TopDistance(), std::numeric_limits<int32_t>::max())),
      IdOf(selection_.caret.record),
      selection_.caret.offset,
      IdOf(selection_.anchor.record),
      selection_.anchor.offset};
}

std::optional<Position> View::Find(const tagTAVID& id, uint32_t offset) {
  // Without a page, there are no IDs to look up, so the position is taken to be in record 0.
  if (!records_.Page()) return Position{0, offset};
  uint32_t index = 0;
  int32_t flag = 0;
  if (IsNone(id) || Tav_FindRecordByID(records_.Page(), &id, &index, &flag) != TAV_OK) return std::nullopt;
  return Position{index < records_.Count() ? index : 0, flag == 0 ? offset : 0};
}

void View::SetPlace(const tagDOCUMENTVIEWPOS& place) {
  const std::optional<Position> top =
      Find(place.topRecord, static_cast<uint32_t>(std::max(place.topDistance, 0)));
  std::optional<Position> caret = Find(place.caretRecord, place.caretOffset);
  const std::optional<Position> anchor = Find(place.anchorRecord, place.anchorOffset);
  // Each missing place borrows from another: the caret from the anchor, then from the top record;
  // the anchor from the caret. If neither caret, anchor nor top is found, the view stays as it is.
  if (!caret) caret = anchor;
  if (!caret && !top) return;
  if (!caret) caret = Position{top->record};
  Select(anchor.value_or(*caret), *caret);
  const Position shown = top.value_or(Position{caret->record});
  viewport_.Leap(shown.record,
                 std::min<int64_t>(shown.offset, records_.Layout(shown.record).HeightUpTo(shown.offset)));
  viewport_.MoveLeftTo(place.horizontalOrigin);
  RememberColumn();
  RememberLine();
}

void View::Inserted(uint32_t first, uint32_t count) {
  if (!records_.IsEmptyPage()) {
    // Inserting 2 records at 5 turns index 5 into 7 and leaves 4 alone. All four ends are shifted
    // by hand, because Select would read records, which must wait until CatchUp or Reload.
    const auto corrected = [&](uint32_t index) { return index >= first ? index + count : index; };
    for (Position* end : {&selection_.anchor, &selection_.caret, &selection_.start, &selection_.end})
      end->record = corrected(end->record);
    viewport_.Renumber(corrected(viewport_.TopRecord()), viewport_.TopDistance());
  }
  records_.Inserted(first, count);
}

void View::Removed(uint32_t first, uint32_t count) {
  // Subtracting first avoids an overflow of `first + count`. With 2 records removed at 3, indexes
  // 3 and 4 become 3 with offset 0, 5 becomes 3 with its offset kept, and 2 stays.
  const auto is_gone = [&](uint32_t index) { return index >= first && index - first < count; };
  const auto corrected = [&](uint32_t index) {
    return is_gone(index) ? first : index > first ? index - count : index;
  };
  for (Position* end : {&selection_.anchor, &selection_.caret, &selection_.start, &selection_.end})
    *end = {corrected(end->record), is_gone(end->record) ? 0 : end->offset};
  const uint32_t top = viewport_.TopRecord();
  viewport_.Renumber(corrected(top), is_gone(top) ? 0 : viewport_.TopDistance());
  records_.Removed(first, count);
}

void View::CatchUp() {
  records_.Recount();
  // Needs the new count: after the last 2 of 5 records are removed, an end may be at index 3,
  // although 2 is now the last.
  Select(selection_.anchor, selection_.caret);
  viewport_.Leap(viewport_.TopRecord(), viewport_.TopDistance());
}

void View::Reload() {
  // Must come before the records are read again, since the IDs are those of the records loaded so
  // far.
  const tagDOCUMENTVIEWPOS place = GetPlace();
  const Selection before = selection_;
  const uint32_t top_before = viewport_.TopRecord();
  records_.Reload();
  const Position top =
      Find(place.topRecord, static_cast<uint32_t>(place.topDistance)).value_or(Position{top_before});
  Select(Find(place.anchorRecord, place.anchorOffset).value_or(Position{before.anchor.record}),
         Find(place.caretRecord, place.caretOffset).value_or(Position{before.caret.record}));
  // A record that has become shorter does not push the view on into the next ones.
  const uint32_t index = std::min(top.record, records_.Count() - 1);
  viewport_.Leap(index,
                 top.offset < records_.Layout(index).HeightUpTo(int64_t{top.offset} + 1) ? top.offset : 0);
}

}  // namespace document
