/*
 * Implements the border control and draws the same sketch as a small SVG picture for buttons. The
 * window owns a tagBORDERCTRL with the border, the kind of object and the selected sides. Painting
 * and clicks both calculate the layout anew from this state and the client area, so they agree
 * about where each line is. Clicks and arrow keys go through `Select`, which stores the new sides
 * and then notifies the parent. DrawSketch leaves the actual filling to a callback, which is how
 * the window and the picture share it.
 */
#include "reader/editing/borders/border_preview.h"

#include <algorithm>
#include <string>

#include "platform/desk/dialog.h"
#include "platform/desk/drawing.h"
#include "platform/desk/keys.h"
#include "platform/desk/window.h"
#include "reader/editing/borders/border_preview_layout.h"
#include "reader/editing/format_preview/color_drop_down_list.h"
#include "reader/editing/format_preview/color_swatches.h"

namespace reader {
namespace {

using namespace desk;

constexpr ZCOLOR kSilver = 0xC0C0C0, kGray = 0x808080;

struct tagBORDERCTRL {
  tagFULLBORDER border{};
  BorderKind kind = BorderKind::kParagraph;
  // One bit per side, `1u << side`. It can contain sides that the current kind lacks, so readers
  // mask it with GetSides.
  uint32_t selection = 0;
};

// The window data is only a tagBORDERCTRL if the window has this class. For other windows the
// result is null, and the public functions then neither read nor change a control.
tagBORDERCTRL* GetControl(ZWND window) {
  return Wnd_IsClass(window, kBorderClass) ? Wnd_GetDataAs<tagBORDERCTRL>(window) : nullptr;
}

tagBORDERRECTS GetRects(ZWND window, const tagBORDERCTRL& control) {
  return CalcBorderRects(control.border, control.kind, Wnd_GetClientRect(window));
}

// Calls `fill` with the position and color of each part of the sketch, starting with the background.
void DrawSketch(const tagBORDERRECTS& rects, const tagFULLBORDER& border, BorderKind kind, auto fill) {
  // A pattern of 0 means no shading, even if the mask specifies the shading.
  const bool isShaded = (border.mask & kShading) && border.shade.pattern != 0;
  const ZCOLOR background = isShaded ? GetTavColor(border.shade.color, ColorUse::kBackground) : kWhite;
  for (const ZRECT& area : rects.shadedAreas) fill(area, background);

  // At least 1, because the loop below advances by twice the bar height and would never end if
  // that were 0.
  const auto scaled = [&](int32_t pixels) { return std::max(1, static_cast<int32_t>(pixels * rects.scale)); };
  const int32_t bar = scaled(3), indent = scaled(kind == BorderKind::kParagraph ? 15 : 7);
  for (const ZRECT& text : rects.textAreas) {
    // The bars imitate lines of text, with gaps as high as the bars. At full scale, a text area 33
    // pixels high gets six bars, at offsets 0, 6, 12, 18, 24 and 30. Only the first is indented.
    // On a silver background the bars are gray, since silver ones would be invisible.
    for (int32_t top = text.top; top + bar <= text.bottom; top += 2 * bar) {
      fill(ZRECT{text.left + (top == text.top ? indent : 0), top, text.right, top + bar},
           background == kSilver ? kGray : kSilver);
    }
  }
  // The lines come last because in cells and tables they overlap the edges of the shaded areas.
  for (int side = 0; side < kSideCount; ++side) {
    if (!rects.lines[side].IsEmpty())
      fill(rects.lines[side], GetTavColor(border.lines[side].color, ColorUse::kForeground));
  }
}

// Draws dotted lines from the edges of the window to both ends of a side. If the side is selected, the lines
// have arrowheads.
void PaintMarkers(ZDC surface, const tagBORDERRECTS& rects, int side, bool isSelected) {
  constexpr double kDistance = 5, kHeadLength = 7, kHeadHalfWidth = 3.5;
  const bool isVertical = IsVertical(1u << side);
  const ZRECT& line = rects.lines[side];
  const double across = isVertical ? (line.left + line.right) / 2.0 : (line.top + line.bottom) / 2.0;
  // Swaps the coordinates for vertical sides, so that the code below can treat both directions
  // alike: `along` runs parallel to the side, `aside` at right angles to it.
  const auto point = [&](double along, double aside = 0) {
    return isVertical ? PointF(across + aside, along) : PointF(along, across + aside);
  };
  // `outwards` is -1 towards the left or top edge and 1 towards the right or bottom edge. With
  // `end` at 40 and -1, the tip is at 35 and the base of the arrowhead at 28, so the arrow points
  // at the border.
  const auto mark = [&](double edge, double end, int outwards) {
    const double tip = end + outwards * kDistance, base = tip + outwards * kHeadLength;
    Draw_Line(surface, point(edge), point(tip), {.color = kGray, .dashes = Dashes::kDot});
    const PointF head[] = {point(tip), point(base, -kHeadHalfWidth), point(base, kHeadHalfWidth)};
    if (isSelected) Draw_Path(surface, Path().AddPolygon(head), {}, {.color = kBlack});
  };
  // The top and bottom lines include the corners, so their ends are the outer limits of the whole
  // border. Vertical lines end inside them and can't be used here. A line without a width still
  // has a valid position.
  const ZRECT &top = rects.lines[1], &bottom = rects.lines[3];
  if (isVertical)
    mark(rects.area.top, top.top, -1);
  else
    mark(rects.area.left, top.left, -1);
  if (isVertical)
    mark(rects.area.bottom, bottom.bottom, 1);
  else
    mark(rects.area.right, top.right, 1);
}

void Paint(ZWND window, const tagBORDERCTRL& control, ZDC surface) {
  const tagBORDERRECTS rects = GetRects(window, control);
  Draw_Fill(surface, rects.area, kWhite);
  DrawSketch(rects, control.border, control.kind,
             [&](const ZRECT& rect, ZCOLOR color) { Draw_Fill(surface, rect, color); });
  for (int side = 0; side < kSideCount; ++side) {
    if (GetSides(control.kind) & 1u << side)
      PaintMarkers(surface, rects, side, control.selection & 1u << side);
  }
  if (Wnd_GetFocus() == window) Draw_Frame(surface, rects.area, Style_Color(SystemColor::kHighlight), 2);
}

// Only a real change is reported. The selection is stored first, so a parent that calls
// BorderCtrl_GetSelection while handling the notification gets the new sides.
void Select(ZWND window, tagBORDERCTRL& control, uint32_t sides) {
  if (sides == control.selection) return;
  BorderCtrl_SetSelection(window, sides);
  Wnd_NotifyParent(window, kSelectionChanged);
}

void OnClick(ZWND window, tagBORDERCTRL& control, ZPOINT point, uintptr_t keys) {
  uint32_t sides = HitTest(GetRects(window, control), control.kind, point);
  // With Shift or Ctrl, a click removes all the sides it hits if at least one of them is selected,
  // and otherwise adds them. If it hits nothing, the selection stays as it is, whereas a plain
  // click there clears it.
  if (keys & (MK_SHIFT | MK_CONTROL))
    sides = control.selection & sides ? control.selection & ~sides : control.selection | sides;
  Wnd_SetFocus(window);
  Select(window, control, sides);
}

intptr_t BorderCtrl_WindowProc(ZWND window, uint32_t message, uintptr_t wparam, intptr_t lparam) {
  auto* control = Wnd_GetDataAs<tagBORDERCTRL>(window);
  switch (message) {
    case WM_CREATE:
      Wnd_SetData(window, new tagBORDERCTRL);
      return 0;
    case WM_NCDESTROY:
      delete control;
      return 0;
    case WM_PAINT:
      Paint(window, *control, GetPaintSurface(wparam));
      return 0;
    case WM_SIZE:
    case WM_SETFOCUS:
    case WM_KILLFOCUS:
      Wnd_Invalidate(window);
      return 0;
    case WM_GETDLGCODE:
      // Without this, the dialog would use the arrow keys to move the focus to another control.
      return DLGC_WANTARROWS;
    case WM_LBUTTONDOWN:
      OnClick(window, *control, GetPointParam(lparam), wparam);
      return 0;
    case WM_KEYDOWN:
      // The codes of the four arrow keys are consecutive: left, up, right, down. Up and right go
      // forwards through the selections, left and down backwards.
      if (wparam < VK_LEFT || wparam > VK_DOWN) break;
      Select(window, *control,
             GetNextSelectedSides(control->selection, control->kind,
                                  wparam == VK_UP || wparam == VK_RIGHT ? 1 : -1));
      return 0;
  }
  return Wnd_CallDefault(window, message, wparam, lparam);
}

}  // namespace

void BorderCtrl_Initialize() {
  Wnd_RegisterClass({.name = kBorderClass, .procedure = BorderCtrl_WindowProc});
}

void BorderCtrl_SetBorder(ZWND window, const tagFULLBORDER& border, BorderKind kind) {
  tagBORDERCTRL* control = GetControl(window);
  if (!control) return;
  control->border = border;
  control->kind = kind;
  Wnd_Invalidate(window);
}

uint32_t BorderCtrl_GetSelection(ZWND window) {
  const tagBORDERCTRL* control = GetControl(window);
  // BorderCtrl_SetBorder can change the kind but keeps the selection. If the lines between rows
  // and columns were selected in a table and the kind is now a paragraph, the result is 0.
  return control ? control->selection & GetSides(control->kind) : 0;
}

// Doesn't notify the parent, unlike a selection made by the user.
void BorderCtrl_SetSelection(ZWND window, uint32_t sides) {
  if (tagBORDERCTRL* control = GetControl(window)) control->selection = sides;
  Wnd_Invalidate(window);
}

Picture MakeBorderPicture(const tagFULLBORDER& border, BorderKind kind) {
  // The picture is displayed at half its size. So all lines are twice as wide here, and even the thinnest one
  // remains visible.
  constexpr ZRECT kPictureRect = {0, 0, 80, 80},
                  kArea = kPictureRect.Inflated(kPictureRect.right, kPictureRect.bottom);
  tagFULLBORDER bold = border;
  for (tagTAVBORDER& line : bold.lines) line.width *= 2;
  std::string svg;
  const auto fill = [&](const ZRECT& rect, ZCOLOR color) {
    // Round to even coordinates. When the picture is displayed at half its size, odd ones would fall between
    // two pixels.
    const auto even = [](int32_t at) { return at & ~1; };
    svg += MakeSvgRect({even(rect.left), even(rect.top), even(rect.right), even(rect.bottom)}, color);
  };
  fill(kPictureRect, kWhite);
  // `kArea` has the same center as the picture but is much larger, so that ScaleToFit doesn't
  // reserve space for markers within the picture. A paragraph with the `kBox` preset is 51 + 2 * 3
  // + 2 * 4 = 65 pixels wide here, and would be shrunk if only 80 - 23 = 57 were available.
  DrawSketch(CalcBorderRects(bold, kind, kArea), bold, kind, fill);
  return MakeSvgPicture(svg, kPictureRect.Width());
}

}  // namespace reader
