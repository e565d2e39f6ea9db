/*
 * Carries out the layout commands and the arrow keys by computing new places for the selected
 * controls and handing them to the editor. `ApplyLayout` checks `CanApplyLayout` first, because
 * the helpers dereference the primary control or divide by the number of gaps, and then holds one
 * undo block while they run. A `Direction` lets the same helper work on either axis. Aligning,
 * sizing, arranging and spacing pass pixels to `editor.Move`, while centering and the arrow keys
 * send `CMove` in dialog units.
 */
#include "template_editor/editing/control_layout.h"

#include <algorithm>

namespace template_editor {
namespace {

// Horizontal or vertical. `near` and `far` are the edges where a rectangle begins and ends in this direction.
struct Direction {
  int32_t ZRECT::*near, ZRECT::*far;

  int Length(const ZRECT& rect) const { return rect.*far - rect.*near; }
  ZRECT Moved(ZRECT rect, int by) const {
    rect.*near += by;
    rect.*far += by;
    return rect;
  }
};
constexpr Direction kAcross{&ZRECT::left, &ZRECT::right}, kDown{&ZRECT::top, &ZRECT::bottom};

// Filters by window class and not by kind, so group boxes can be among the results. Code that
// places the buttons has to skip them.
std::vector<size_t> SelectedButtons(const TemplateEditor& editor) {
  std::vector<size_t> selected = editor.GetSelectedControls();
  std::erase_if(selected, [&](size_t position) {
    return editor.GetControls()[position].item.className != templates::kButtonClass;
  });
  return selected;
}

bool IsGroupBox(const TemplateEditor& editor, size_t position) {
  return editor.GetControls()[position].kind == Kind::kGroupBox;
}

// Shifts each control until its edge is on the line given by the primary control, and keeps its
// size. With the line at 40, a control from 55 to 95 moves by -15 and ends up from 40 to 80.
void Align(TemplateEditor& editor, Direction direction, int32_t ZRECT::*edge) {
  const int line = editor.GetControlRect(*editor.GetPrimaryControl()).*edge;
  for (const size_t position : editor.GetSelectedControls()) {
    const ZRECT rect = editor.GetControlRect(position);
    editor.Move(position, direction.Moved(rect, line - rect.*edge));
  }
}

void MakeSame(TemplateEditor& editor, Direction direction) {
  const int length = direction.Length(editor.GetControlRect(*editor.GetPrimaryControl()));
  for (const size_t position : editor.GetSelectedControls()) {
    ZRECT rect = editor.GetControlRect(position);
    rect.*direction.far = rect.*direction.near + length;
    editor.Move(position, rect);
  }
}

// Treats the selection as one block and returns how many pixels it has to move. With a client area
// from 6 to 206 and a block from 26 to 66, `room` is 200 - 40 = 160 and the result is 6 + 80 - 26
// = 60, which leaves 80 pixels on both sides.
int DistanceToCenter(const TemplateEditor& editor, Direction direction) {
  ZRECT bounds = editor.GetControlRect(*editor.GetPrimaryControl());
  for (const size_t position : editor.GetSelectedControls())
    bounds = bounds.United(editor.GetControlRect(position));
  const ZRECT client = editor.GetDocumentRect();
  // The union keeps `room` from becoming negative if the block is longer than the client area.
  const int room = direction.Length(client.United(bounds)) - direction.Length(bounds);
  return client.*direction.near + room / 2 - bounds.*direction.near;
}

// Moves the selected controls by the same distance. The distance is in dialog units, because rounding the
// position of each control in pixels would change the distances between them.
void MoveTogether(TemplateEditor& editor, UnitSize by) {
  for (const size_t position : editor.GetSelectedControls())
    editor.ProcessToken(CMove{position, editor.GetControls()[position].GetUnitRect().Moved(by)});
}

void ArrangeRight(TemplateEditor& editor) {
  constexpr int kGap = 8;
  const ZRECT client = editor.GetDocumentRect();
  const ZSIZE gap{editor.GetCoordinateConverter().ToPixelsX(kGap),
                  editor.GetCoordinateConverter().ToPixelsY(kGap)};
  // `y` is the bottom edge of the last button placed. With a top of 26, a gap of 16 and buttons 28
  // high, the buttons start at 42 and 86.
  int y = client.top;
  for (const size_t position : SelectedButtons(editor)) {
    if (IsGroupBox(editor, position)) continue;
    const ZSIZE size = editor.GetControlRect(position).Size();
    editor.Move(position,
                ZRECT::FromPositionAndSize({client.right - gap.width - size.width, y + gap.height}, size));
    y += gap.height + size.height;
  }
}

void ArrangeBottom(TemplateEditor& editor) {
  constexpr int kGap = 6;
  const ZRECT client = editor.GetDocumentRect();
  const ZSIZE gap{editor.GetCoordinateConverter().ToPixelsX(kGap),
                  editor.GetCoordinateConverter().ToPixelsY(kGap)};
  const std::vector<size_t> buttons = SelectedButtons(editor);
  // Counts a gap at both ends as well as between the buttons. Two buttons of 75 with gaps of 12
  // need 186, so in a client area of 300 the row starts 57 from the left, and the first button at
  // 69.
  int width = gap.width;
  for (const size_t position : buttons) width += editor.GetControlRect(position).Width() + gap.width;
  int x = client.left + std::max(0, client.Width() - width) / 2;
  for (const size_t position : buttons) {
    if (IsGroupBox(editor, position)) continue;
    const ZSIZE size = editor.GetControlRect(position).Size();
    editor.Move(position,
                ZRECT::FromPositionAndSize({x + gap.width, client.bottom - gap.height - size.height}, size));
    x += gap.width + size.width;
  }
}

// The first and last controls mark the ends, and the space left between them is divided equally.
// For controls at 0 to 20, 30 to 50 and 100 to 120, `room` is 80 - 20 = 60 and `gap` is 30, so the
// middle one moves to 50.
void SpaceEvenly(TemplateEditor& editor, Direction direction) {
  const auto near = [&](size_t position) { return editor.GetControlRect(position).*direction.near; };
  const auto far = [&](size_t position) { return editor.GetControlRect(position).*direction.far; };
  std::vector<size_t> selected = editor.GetSelectedControls();
  const size_t first = std::ranges::min(selected, {}, far), last = std::ranges::max(selected, {}, near);
  int room = near(last) - far(first);
  for (const size_t position : selected) {
    if (position != first && position != last) room -= far(position) - near(position);
  }
  // A single control would cause a division by zero here, but `CanApplyLayout` demands three. If
  // the controls don't fit, the gap is negative and they overlap.
  const int gap = room / static_cast<int>(selected.size() - 1);

  // The last control stays in place, so the remainder of the division ends up in the gap before
  // it.
  std::erase(selected, last);
  std::ranges::stable_sort(selected, {}, near);
  int next = near(selected.front());
  for (const size_t position : selected) {
    const ZRECT rect = direction.Moved(editor.GetControlRect(position), next - near(position));
    editor.Move(position, rect);
    // Continues from the requested rectangle and not from the stored one, so that rounding to
    // dialog units doesn't add up from control to control.
    next = rect.*direction.far + gap;
  }
}

void StepEach(TemplateEditor& editor, UnitSize by, const std::function<UnitRect(UnitRect)>& step) {
  for (const size_t position : editor.GetSelectedControls()) {
    const ZRECT old = editor.GetControlRect(position);
    if ((by.cx < 0 || by.cy < 0) && (old.Width() <= 1 || old.Height() <= 1)) continue;
    const UnitRect place = editor.GetControls()[position].GetUnitRect(), wanted = step(place);
    const ZRECT rect = editor.GetCoordinateConverter().ToPixels(wanted);
    // A step that would cross the edge of the canvas is dropped, not shortened. Positions left of
    // the client area are still possible: with an origin of 6 and 2 pixels per unit, an x of -3 is
    // accepted and -4 is not.
    if (wanted != place && rect.left >= 0 && rect.top >= 0) editor.ProcessToken(CMove{position, wanted});
  }
}

}  // namespace

bool CanApplyLayout(const TemplateEditor& editor, LayoutCommand command) {
  using enum LayoutCommand;
  if (command == kArrangeRight || command == kArrangeBottom) return !SelectedButtons(editor).empty();
  // Centering works on a single control, spacing needs one between two others, and the rest need
  // another control besides the primary one.
  const size_t least = command == kCenterVertical || command == kCenterHorizontal ? 1
                       : command == kSpaceAcross || command == kSpaceDown         ? 3
                                                                                  : 2;
  return editor.GetSelectedControls().size() >= least;
}

void ApplyLayout(TemplateEditor& editor, LayoutCommand command) {
  if (!CanApplyLayout(editor, command)) return;
  const UndoBlock block = editor.StartUndoBlock();
  const CoordinateConverter& metrics = editor.GetCoordinateConverter();
  switch (command) {
    using enum LayoutCommand;
    case kAlignLeft:
      return Align(editor, kAcross, &ZRECT::left);
    case kAlignRight:
      return Align(editor, kAcross, &ZRECT::right);
    case kAlignTop:
      return Align(editor, kDown, &ZRECT::top);
    case kAlignBottom:
      return Align(editor, kDown, &ZRECT::bottom);
    case kCenterVertical:
      return MoveTogether(editor, {0, metrics.ToUnitsY(DistanceToCenter(editor, kDown))});
    case kCenterHorizontal:
      return MoveTogether(editor, {metrics.ToUnitsX(DistanceToCenter(editor, kAcross)), 0});
    case kArrangeRight:
      return ArrangeRight(editor);
    case kArrangeBottom:
      return ArrangeBottom(editor);
    case kSameWidth:
      return MakeSame(editor, kAcross);
    case kSameHeight:
      return MakeSame(editor, kDown);
    case kSameSize:
      // The second call reads the rectangles again, so it keeps the widths that the first has set.
      MakeSame(editor, kAcross);
      return MakeSame(editor, kDown);
    case kSpaceAcross:
      return SpaceEvenly(editor, kAcross);
    case kSpaceDown:
      return SpaceEvenly(editor, kDown);
  }
}

void MoveSelected(TemplateEditor& editor, UnitSize offset) {
  StepEach(editor, offset, [&](UnitRect place) { return place.Moved(offset); });
}

void ResizeSelected(TemplateEditor& editor, UnitSize change) {
  StepEach(editor, change, [&](UnitRect place) {
    // A change of 0 must leave the length alone, because `ClampLength` would turn a stored length
    // of 0 into 1.
    if (change.cx != 0) place.cx = ClampLength(place.cx + change.cx);
    if (change.cy != 0) place.cy = ClampLength(place.cy + change.cy);
    return place;
  });
}

}  // namespace template_editor
