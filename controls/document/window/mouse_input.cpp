// Mouse input of the document window. Dragging selects text, and scrolls while the pointer is outside the
// view.
#include "controls/document/editor/formatting_and_link_commands.h"
#include "controls/document/view/caret_movement.h"
#include "controls/document/window/document_window.h"
#include "controls/handles/resize_handles.h"
#include "platform/clock.h"
#include "platform/desk/desktop.h"

namespace document {

using namespace desk;

namespace {

// While the user drags outside the view, it scrolls every 50 ms: at first by 1/8 inch, and by 1/32 inch more
// after every 200 ms, up to 3 inches.
constexpr int32_t kDragMilliseconds = 50;
constexpr int32_t kStepsPerSpeed = 4;
constexpr int32_t kFirstStepsPerInch = 8;
constexpr int32_t kIncreasesPerInch = 32;
constexpr int32_t kMaxStepInches = 3;

// Returns the zero point for a zone not named here, which `ExtendDrag` takes as a sign not to
// scroll. The frozen rows and columns count as outside, so a drag onto them scrolls up or left. In
// the last line, each comparison gives 0 or 1.
ZPOINT ScrollDirection(Zone zone) {
  if (zone == Zone::kLeftOfView || zone == Zone::kFrozenColumns) return {-1, 0};
  if (zone == Zone::kAboveView || zone == Zone::kFrozenRows) return {0, -1};
  return {zone == Zone::kRightOfView, zone == Zone::kBelowView};
}

std::optional<LinkOccurrence> FindLinkAt(DocumentViewModel& view, const PointInfo& spot) {
  const auto [record, offset] = spot.character;
  RecordLayout& layout = view.Records().GetLayout(record);
  if (spot.zone == Zone::kLink)
    return LinkOccurrence{layout.Text().Locate(offset).run->link, record,
                          FindLinkRange(layout.Text(), offset)};
  if (spot.zone != Zone::kNote) return std::nullopt;
  const ParagraphLines& passage = *layout.FindLine(offset).passage;
  return LinkOccurrence{passage.Note(), record, {offset, offset + passage.paragraphs.Length()}, true};
}

bool IsOnSelectedObject(const DocumentViewModel& view, const PointInfo& spot) {
  const Selection& selection = view.GetSelection();
  return spot.zone == Zone::kObject && selection.kind == Selection::Kind::kObject &&
         selection.start == spot.character;
}

void SelectObject(DocumentViewModel& view, Position object) {
  view.Select(object, {object.record, object.offset + 1});
}

// The selected part is half-open: with `from` 3 and `to` 5, characters 3 and 4 are selected. If
// only some cells of a table are selected, the character's cell must be one of them too.
bool IsSelected(DocumentViewModel& view, Position character) {
  const SelectedPart part = view.GetSelection().GetSelectedPart(character.record);
  if (character.offset < part.from || character.offset >= part.to) return false;
  return !part.cells || part.cells->Contains(*view.Records().Locate(character).cell);
}

// Returns the new frame of an object after one of its resize handles was dragged to the point. An edge never
// moves past the opposite one.
ZRECT MoveHandle(ZRECT frame, uint32_t handle, ZPOINT point) {
  using namespace controls;
  // Each bit is tested separately, so one handle can move two edges. If the left edge of a frame
  // from 100 to 200 is dragged to 250, it stops at 200 and the width is 0.
  if (handle & kHandleLeft) frame.left = std::min(point.x, frame.right);
  if (handle & kHandleRight) frame.right = std::max(point.x, frame.left);
  if (handle & kHandleTop) frame.top = std::min(point.y, frame.bottom);
  if (handle & kHandleBottom) frame.bottom = std::max(point.y, frame.top);
  return frame;
}

// Returns the width or height of a picture in twips. `units` is the size of its frame in device units,
// including the borders on both sides.
int32_t ToPictureSize(int32_t units, int32_t resolution, const tagTAVBORDER& one, const tagTAVBORDER& other) {
  // Rounds up to whole twips in 64 bits, because the product may not fit in 32. At 96 units per
  // inch, 100 units are 1500 twips; borders that take up 15 on each side leave 1470. The lower
  // limit is 1 because 0 would mean that the size is calculated.
  const int64_t frame = (int64_t{units} * kTwipsPerInch + resolution - 1) / resolution;
  return static_cast<int32_t>(
      std::clamp<int64_t>(frame - one.space - one.width - other.space - other.width, 1, INT16_MAX));
}

}  // namespace

bool DocumentWindow::OnMouse(uint32_t message, uintptr_t keys, ZPOINT point) {
  if (message == WM_RBUTTONDOWN) OnRightButtonDown(point);
  if (!Exists()) return true;
  const bool isSelecting = drag_ && drag_->isSelecting;
  // Ctrl and a running text selection keep the message from the object. If the object takes the
  // release of the button, the drag still has to end, or the capture and the timer would remain.
  if (!isSelecting && !(keys & MK_CONTROL) && SendMouseToObject(message, keys, point)) {
    if (message == WM_LBUTTONUP) EndDrag();
    return true;
  }
  if (!Exists()) return true;
  if (message == WM_MOUSEMOVE) OnMouseMove(point);
  if (message == WM_LBUTTONDOWN) OnButtonDown(keys, point);
  if (message == WM_LBUTTONUP) OnButtonUp(keys, point);
  if (message == WM_LBUTTONDBLCLK) OnDoubleClick(keys, point);
  // The mouse messages up to `WM_LBUTTONDBLCLK` are the four handled above. Right-button messages
  // have higher codes and return false, although `OnRightButtonDown` may have moved the caret.
  return message <= WM_LBUTTONDBLCLK;
}

void DocumentWindow::OnMouseMove(ZPOINT point) {
  ChooseCursor(point);
  if (!drag_ || !Exists()) return;
  drag_->last = point;
  const ZPOINT distance = point - drag_->press;
  // Once the distance is reached, the drag stays a selection even if the pointer returns to where
  // it was pressed.
  drag_->isSelecting |= std::abs(distance.x) + std::abs(distance.y) >= Desk_DragDistance();
  if (drag_->isSelecting) ExtendDrag();
}

void DocumentWindow::ChooseCursor(ZPOINT point) {
  ApplyPendingChanges();
  const PointInfo spot = GetPointInfo(view_, point.x, point.y);
  std::pair<uint32_t, Cursor> choice{DOCUMENT_CURSOR_OTHER, Cursor::kArrow};
  if (spot.zone == Zone::kText) choice = {DOCUMENT_CURSOR_TEXT, Cursor::kText};
  if (spot.zone == Zone::kLink) choice = {DOCUMENT_CURSOR_LINK, Cursor::kHand};
  if (spot.zone == Zone::kObject) choice.first = DOCUMENT_CURSOR_OBJECT;
  // Only an object that is already selected has handles, so only there can the cursor show a
  // resize direction. The host is still told that the pointer is on an object.
  if (const auto rects =
          IsOnSelectedObject(view_, spot) ? GetObjectRects(view_, spot.character) : std::nullopt)
    choice.second =
        controls::SizeHandles_GetCursor(controls::SizeHandles_HitTest(rects->frame, kHandleSize, point));
  if (Notify(DOCUMENT_EVENT_CURSOR, choice.first) == 0) Wnd_SetCursor(Window(), choice.second);
}

void DocumentWindow::OnButtonDown(uintptr_t keys, ZPOINT point) {
  Wnd_SetFocus(Window());
  if (!Exists() || TryResizeObject(point)) return;
  if (IsThirdClick(point)) return SelectParagraph();
  UpdateView([&] {
    const PointInfo spot = GetPointInfo(view_, point.x, point.y);
    if (spot.zone == Zone::kFrozenRows || spot.zone == Zone::kFrozenColumns) return;
    const bool extend = keys & MK_SHIFT;
    const bool mayWrite = binding_.Infobase() && (Tav_GetSecurity(binding_.Infobase()) & TAV_RIGHT_WRITE);
    if (mayWrite && IsOnSelectedObject(view_, spot)) return;
    if (mayWrite && spot.zone == Zone::kObject && !extend) {
      SelectObject(view_, spot.character);
    } else {
      view_.MoveCaret(spot.nearest, extend);
    }
    view_.RememberCaretColumn();
    view_.RememberCaretLine();
    // With the capture, the window also gets the moves and the release outside its area, which the
    // drag depends on.
    Wnd_SetCapture(Window());
    drag_ = Drag{point, point};
  });
}

// Moves the caret to the text under the pointer, or selects the object there, because the context menu that
// opens next refers to it. A selection that contains the point is kept.
void DocumentWindow::OnRightButtonDown(ZPOINT point) {
  UpdateView([&] {
    const PointInfo spot = GetPointInfo(view_, point.x, point.y);
    if (IsSelected(view_, spot.character)) return;
    const bool isOnText = spot.zone == Zone::kLink || spot.zone == Zone::kObject;
    // A link can consist of an object, such as a picture. The zone is then `kLink`, so the
    // character itself tells whether to select it.
    if (isOnText && view_.Records().Locate(spot.character).Character() == kObject) {
      SelectObject(view_, spot.character);
    } else if (spot.zone == Zone::kLink) {
      // Put the caret after the first character of the link. Before that character, the caret could also
      // touch the end of another link.
      view_.MoveCaret({spot.character.record, spot.character.offset + 1}, false);
    } else {
      view_.MoveCaret(spot.nearest, false);
    }
    view_.RememberCaretColumn();
    view_.RememberCaretLine();
  });
}

// Returns whether this click follows a double click on a word so closely that it is a triple click.
bool DocumentWindow::IsThirdClick(ZPOINT point) {
  // The stored click is cleared whatever the outcome, so a fourth click can't count as a third.
  const auto second = std::exchange(wordClick_, std::nullopt);
  if (!second) return false;
  const ZPOINT distance = point - second->point;
  return std::abs(distance.x) + std::abs(distance.y) < Desk_DragDistance() &&
         platform::GetMonotonicMilliseconds() - second->time < static_cast<uint64_t>(Desk_DoubleClickTime());
}

void DocumentWindow::SelectParagraph() {
  UpdateView([this] {
    // The double click left a word selected, and its start tells which paragraph is meant. The
    // paragraph's last character stays outside the selection.
    const Position word = view_.GetSelection().start;
    const TextLocation place = view_.Records().Locate(word);
    view_.Select({word.record, place.paragraphStart}, {word.record, place.ParagraphEnd() - 1});
  });
}

bool DocumentWindow::TryResizeObject(ZPOINT point) {
  ApplyPendingChanges();
  const ObjectPtr object = SelectedObject();
  const auto rects = object ? GetObjectRects(view_, view_.GetSelection().start) : std::nullopt;
  const uint32_t handle = rects ? controls::SizeHandles_HitTest(rects->frame, kHandleSize, point) : 0;
  if (handle == controls::kHandleOutside || handle >= controls::kHandleFrame) return false;
  CheckEditable();

  ZRECT frame = rects->frame;
  desk::Overlay outline(Window());
  const TrackEnd end = Wnd_TrackDrag(Window(), [&](const TrackStep& step) {
    // Until the pointer first moves, the frame stays as it is. Otherwise a press slightly beside
    // an edge would already shift that edge. Each step starts from the original frame, so earlier
    // steps leave no trace.
    if (step.point != point || frame != rects->frame) frame = MoveHandle(rects->frame, handle, step.point);
    outline.ShowFrame(Wnd_ToScreen(Window(), frame), 1);
    return true;
  });
  outline.Hide();
  if (end != TrackEnd::kReleased || frame == rects->frame || !Exists()) return true;

  const ZSIZE natural = GetNaturalSize(object);
  tagTAVXPICTURE picture = object->picture;
  // If the width or height is 0, it is calculated from the other one. So set both, even if the user has
  // changed only one.
  const ZSIZE shown = rects->twips;
  // A side that wasn't changed keeps its exact size in twips, which the way through device units
  // would round.
  picture.width = frame.Width() == rects->frame.Width()
                      ? shown.width
                      : ToPictureSize(frame.Width(), Resolution(), picture.leftBorder, picture.rightBorder);
  picture.height = frame.Height() == rects->frame.Height()
                       ? shown.height
                       : ToPictureSize(frame.Height(), Resolution(), picture.topBorder, picture.bottomBorder);
  if (ZSIZE{picture.width, picture.height} == natural) picture.width = picture.height = 0;
  Edit(Right::kText, [&](Editor& editor) {
    // The selection may have changed since the drag began, so the format is set only if the same
    // object is still selected.
    if (const ObjectPtr selected = SelectedObject(); selected && selected->id == object->id)
      SetPictureFormat(editor, picture);
  });
  return true;
}

void DocumentWindow::ExtendDrag() {
  UpdateView([this] {
    const PointInfo spot = GetPointInfo(view_, drag_->last.x, drag_->last.y);
    view_.MoveCaret(spot.nearest, true);
    view_.RememberCaretColumn();
    view_.RememberCaretLine();
    const bool scrolls = ScrollDirection(spot.zone) != ZPOINT{};
    // The timer and the step count are touched only when scrolling starts or stops. If each move
    // restarted them, the scrolling would never get faster while the pointer moves.
    if (scrolls == std::exchange(drag_->isScrolling, scrolls)) return;
    drag_->steps = 0;
    if (scrolls)
      Wnd_SetTimer(Window(), kDragTimer, kDragMilliseconds);
    else
      Wnd_KillTimer(Window(), kDragTimer);
  });
}

void DocumentWindow::ScrollDrag() {
  if (!drag_) return;
  ApplyPendingChanges();
  const int64_t inch = Resolution();
  // The division by `kStepsPerSpeed` comes first, so the speed rises only after each fourth step.
  // At 96 units per inch, steps 0 to 3 scroll by 12, steps 4 to 7 by 15, and the limit is 288.
  const int64_t step =
      std::min(inch / kFirstStepsPerInch + drag_->steps++ / kStepsPerSpeed * inch / kIncreasesPerInch,
               kMaxStepInches * inch);
  const ZPOINT direction = ScrollDirection(GetPointInfo(view_, drag_->last.x, drag_->last.y).zone);
  view_.GetViewport().ScrollBy(direction.x * step, direction.y * step);
  // The text has moved under a pointer that may be still, so the selection must be extended again.
  ExtendDrag();
}

void DocumentWindow::EndDrag() {
  if (!std::exchange(drag_, std::nullopt)) return;
  Wnd_KillTimer(Window(), kDragTimer);
  if (Wnd_GetCapture() == Window()) Wnd_ReleaseCapture();
}

void DocumentWindow::OnButtonUp(uintptr_t keys, ZPOINT point) {
  if (!drag_) return;
  // Kept because `EndDrag` clears `drag_`. The click counts where the button was pressed, not
  // where it was released.
  const ZPOINT press = drag_->press;
  drag_->last = point;
  if (drag_->isSelecting) ExtendDrag();
  EndDrag();
  if (!Exists()) return;
  ApplyPendingChanges();
  if (!view_.GetSelection().IsEmpty()) return void(Notify(DOCUMENT_EVENT_SELECTED));
  ReportClick(DOCUMENT_EVENT_CLICK, FindLinkAt(view_, GetPointInfo(view_, press.x, press.y)), keys);
}

void DocumentWindow::OnDoubleClick(uintptr_t keys, ZPOINT point) {
  PointInfo spot;
  std::optional<LinkOccurrence> link;
  UpdateView([&] {
    spot = GetPointInfo(view_, point.x, point.y);
    // The link is found before the verb runs, because the verb can change the text.
    link = FindLinkAt(view_, spot);
    if (spot.zone == Zone::kText || spot.zone == Zone::kAfterLine) {
      SelectWord(view_, spot.character);
      wordClick_ = WordClick{point, platform::GetMonotonicMilliseconds()};
    }
    if (spot.zone == Zone::kObject) SelectObject(view_, spot.character);
  });
  if (spot.zone == Zone::kObject && Exists()) {
    if (const int32_t failure = controls::Guarded([this] { ExecuteVerb(0); }))
      Notify(DOCUMENT_EVENT_ERROR, static_cast<uintptr_t>(failure));
  }
  ReportClick(DOCUMENT_EVENT_DOUBLECLICK, link, keys);
}

}  // namespace document
