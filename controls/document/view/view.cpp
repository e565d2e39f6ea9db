/*
 * Ties the loaded records, the viewport and the selection together, and carries a change in one of
 * them over to the others. Showing a text goes through StartOver, which resets scrolling,
 * selection and goal. Whatever breaks the lines anew goes through Rearrange, which notes the place
 * before the change and returns to it afterwards. Select drops everything that depends on the old
 * selection, including the cached variety.
 */
#include "controls/document/view/view.h"

#include <cmath>

#include "controls/document/view/geometry.h"

namespace document {

const Variety& View::GetVariety() {
  if (!variety_) variety_ = VarietyOf(records_, typesetter_, selection_);
  return *variety_;
}

void View::Show(Record record) {
  records_.Show(std::move(record));
  StartOver();
}

void View::Show(tagTAVPAGE* page) {
  records_.Show(page);
  StartOver();
}

void View::TextChanged(Position anchor, Position caret) {
  Select(anchor, caret);
  viewport_.MoveTo(std::min(viewport_.TopRecord(), records_.Count() - 1), viewport_.TopDistance());
}

void View::StartOver() {
  ++textsShown_;
  viewport_.MoveLeftTo(0);
  viewport_.Leap(0, 0);
  Select({}, {});
  goal_ = {};
}

void View::Prune() {
  const uint32_t last = viewport_.VisibleRecords().back().index;
  // With records 10 to 12 in view, the caret in 40 and the anchor in 3, this holds for 3, 10, 11,
  // 12 and 40, but not for the selected records in between.
  records_.Prune([&](uint32_t index) {
    return (index >= viewport_.TopRecord() && index <= last) || index == selection_.caret.record ||
           index == selection_.anchor.record;
  });
  typesetter_.Trim();
}

void View::Change(const Setting& setting) {
  if (setting != typesetter_.GetSetting()) Rearrange([&] { typesetter_.Change(setting); });
}

void View::Resize(ZSIZE size, int32_t margin) {
  // Width and margin decide where lines break. If only the height differs, the lines stay valid
  // and it is enough to place the same top again.
  if (size.width != viewport_.Size().width || margin != viewport_.Margin())
    return Rearrange([&] { viewport_.SetFrame(size, margin); });
  viewport_.SetFrame(size, margin);
  viewport_.Leap(viewport_.TopRecord(), viewport_.TopDistance());
}

void View::SetMostTextWidth(int32_t twips) {
  Rearrange([&] { viewport_.SetMostTextWidth(twips); });
}

void View::Rearrange(const std::function<void()>& change) {
  // Both values must be taken before `change` runs, because they are measured in the old lines.
  const Viewport::Anchor anchor = viewport_.GetAnchor();
  const bool caretWasInView = CaretRect().has_value();
  change();
  variety_.reset();
  records_.ResetLayout(viewport_.Room());
  viewport_.Restore(anchor);
  if (!caretWasInView) return;
  if (!CaretRect()) viewport_.Reveal(selection_.caret, kAnywhere);
  RememberColumn();
  RememberLine();
}

void View::Select(Position anchor, Position caret) {
  selection_ = Selection::Between(records_, records_.Clamped(anchor), records_.Clamped(caret));
  variety_.reset();
  typing_.reset();
  isFound_ = false;
}

Place View::Reported() {
  Place place = ReportedPlace(records_, selection_);
  // The place now points into `typing_`, so it must be used before the next Select resets that.
  if (typing_) place.run = &*typing_;
  return place;
}

void View::RevealCaret(Band band) {
  viewport_.Reveal(selection_.caret, band);
  RememberColumn();
  RememberLine();
}

void View::RememberColumn() {
  const LineBox line = records_.Layout(selection_.caret.record).LineOf(selection_.caret.offset);
  goal_.x = std::llround(XOf(line.Characters(typesetter_), selection_.caret.offset));
}

void View::RememberLine() {
  if (const std::optional<ZRECT> caret = CaretRect()) goal_.y = caret->top;
}

std::optional<ZRECT> View::CaretRect() {
  return CaretRectAt(*this, selection_.caret);
}

}  // namespace document
