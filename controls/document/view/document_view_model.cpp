/*
 * Keeps the records, selection, scroll position and caret goal of a document view consistent with
 * each other. New content passes through `ResetView`, edits through `OnTextChanged`, and both set
 * the selection with `Select`, which discards what was derived from the old one. Changes that can
 * move line breaks run inside `ChangeLayout`, which notes the place in view first and restores it
 * afterward.
 */
#include "controls/document/view/document_view_model.h"

#include <cmath>

#include "controls/document/view/text_coordinates.h"

namespace document {

// The result is computed on demand. The reference is only good until `Select` or `ChangeLayout`
// clears the cache.
const MixedAttributes& DocumentViewModel::GetMixedAttributes() {
  if (!mixedAttributes_) mixedAttributes_ = FindMixedAttributes(records_, typesetter_, selection_);
  return *mixedAttributes_;
}

void DocumentViewModel::ShowSingleRecord(Record record) {
  records_.ShowSingleRecord(std::move(record));
  ResetView();
}

void DocumentViewModel::ShowPage(tagTAVPAGE* page) {
  records_.ShowPage(page);
  ResetView();
}

void DocumentViewModel::OnTextChanged(Position anchor, Position caret) {
  Select(anchor, caret);
  // An edit can remove records: if 5 remain, a top record of 7 becomes 4.
  viewport_.MoveTo(std::min(viewport_.TopRecord(), records_.Count() - 1), viewport_.DistanceIntoTopRecord());
}

void DocumentViewModel::ResetView() {
  ++textsShown_;
  viewport_.MoveLeftTo(0);
  viewport_.JumpToRecord(0, 0);
  Select({}, {});
  goal_ = {};
}

void DocumentViewModel::FreeUnusedRecords() {
  const uint32_t last = viewport_.VisibleRecords().back().index;
  records_.FreeUnusedRecords([&](uint32_t index) {
    // The selection can end far outside the visible records, so both of its ends are kept too.
    return (index >= viewport_.TopRecord() && index <= last) || index == selection_.caret.record ||
           index == selection_.anchor.record;
  });
  typesetter_.TrimCache();
}

void DocumentViewModel::ApplySettings(const LayoutSettings& settings) {
  if (settings != typesetter_.GetSettings()) ChangeLayout([&] { typesetter_.ApplySettings(settings); });
}

void DocumentViewModel::Resize(ZSIZE size, int32_t margin) {
  if (size.width != viewport_.Size().width || margin != viewport_.Margin())
    return ChangeLayout([&] { viewport_.SetSizeAndMargin(size, margin); });
  // Only the height can differ here, so the line breaks stay valid and no new layout is needed.
  viewport_.SetSizeAndMargin(size, margin);
  viewport_.JumpToRecord(viewport_.TopRecord(), viewport_.DistanceIntoTopRecord());
}

void DocumentViewModel::SetMaxTextWidth(int32_t twips) {
  ChangeLayout([&] { viewport_.SetMaxTextWidth(twips); });
}

void DocumentViewModel::ChangeLayout(const std::function<void()>& change) {
  // The anchor and the caret must be read before `change` runs, while the old layout still exists.
  const Viewport::Anchor anchor = viewport_.GetAnchor();
  const std::optional<ZRECT> caret = CaretRect();
  // If the headers are no longer frozen afterward, don't scroll back to the start of the table.
  const bool isInFrozenHeader =
      caret && GetPointInfo(*this, caret->left, caret->top).zone == Zone::kFrozenRows;
  change();
  mixedAttributes_.reset();
  records_.ResetLayout(viewport_.GetTextAreaWidth());
  viewport_.Restore(anchor);
  // A caret that was already out of view stays there, and its goal is kept.
  if (!caret) return;
  if (!isInFrozenHeader && !CaretRect()) viewport_.RevealPosition(selection_.caret, kAnywhere);
  RememberCaretColumn();
  RememberCaretLine();
}

void DocumentViewModel::Select(Position anchor, Position caret) {
  selection_ = Selection::Between(records_, records_.ClampPosition(anchor), records_.ClampPosition(caret));
  mixedAttributes_.reset();
  // Formats chosen for typing belong to the old caret position.
  typing_ = {};
  isFound_ = false;
}

TextLocation DocumentViewModel::GetReportedLocation() {
  TextLocation location = document::GetReportedLocation(records_, selection_);
  // A chosen format takes precedence over that of deleted text. `run` then points into `typing_`,
  // so it must not be used after `Select`.
  if (typing_.chosenRun)
    location.run = &*typing_.chosenRun;
  else if (typing_.deleted.run)
    location.run = &*typing_.deleted.run;
  if (!selection_.IsEmpty() || typing_.chosenRun) return location;
  typing_.besideSymbols = ReplaceSymbolFont(records_, typesetter_, selection_.caret, *location.run);
  if (typing_.besideSymbols) location.run = &*typing_.besideSymbols;
  return location;
}

void DocumentViewModel::RevealCaret(Band band) {
  viewport_.RevealPosition(selection_.caret, band);
  RememberCaretColumn();
  RememberCaretLine();
}

void DocumentViewModel::RememberCaretColumn() {
  const LineBox line = records_.GetLayout(selection_.caret.record).FindLine(selection_.caret.offset);
  goal_.x = std::llround(GetCaretX(line.GetPlacedCharacters(typesetter_), selection_.caret.offset));
}

void DocumentViewModel::RememberCaretLine() {
  // Out of view, the caret has no rectangle, and the last height remains the goal for
  // `MoveByPage`.
  if (const std::optional<ZRECT> caret = CaretRect()) goal_.y = caret->top;
}

std::optional<ZRECT> DocumentViewModel::CaretRect() {
  return GetCaretRect(*this, selection_.caret);
}

}  // namespace document
