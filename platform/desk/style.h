// The colors and metrics of the desktop's style, and functions that draw its parts, such as arrows and tabs.
// They are for windows that paint themselves. On a printer, everything is black on white, regardless of the
// palette.
#pragma once

#include <string_view>

#include "platform/desk/types.h"

namespace desk {

enum class SystemColor {
  kNone,
  kWindow,  // background of lists and text fields
  kWindowText,
  kAlternateWindow,
  kDimText,  // less noticeable than normal text, but readable on `kWindow`
  kDisabledText,
  kHighlight,
  kHighlightText,
  kInactiveHighlight,  // a selection in a window that doesn't have the focus
  kInactiveHighlightText,
  kFace,  // background of dialogs and toolbars
  kFaceText,
  kButton,
  kLight,
  kShadow,  // lines that separate parts of a window
  kLink,
  kTip,
  kTipText,
};

DESK_EXPORT ZCOLOR Style_Color(SystemColor color);
DESK_EXPORT ZCOLOR Style_Color(ZDC surface, SystemColor color);
DESK_EXPORT bool Style_IsDark();

enum class Metric {
  kBranchWidth,  // width of the arrow in a tree, and indentation of each level
  kCheckBoxSize,
  kItemHeight,  // height of a line in a list, in the desktop's font
  kItemMargin,  // space to the left and right of a line's text
  kFrameWidth,
  kScrollBarWidth,
  kFieldHeight,  // height of a text field or combo box
  kSmallIconSize,
};

DESK_EXPORT int32_t Style_Metric(Metric metric);

// The state in which a part is drawn. These flags can be combined.
constexpr uint32_t kStateDisabled = 0x01;
constexpr uint32_t kStateSelected = 0x02;
constexpr uint32_t kStateFocused = 0x04;  // the part's window has the focus
constexpr uint32_t kStateHovered = 0x08;
constexpr uint32_t kStatePressed = 0x10;
// The part is drawn on a light picture, so it gets the same colors as on a printer.
constexpr uint32_t kStateOnPaper = 0x20;

enum class Check { kOff, kOn, kPartly };
enum class Direction { kLeft, kUp, kRight, kDown };

// Draws the background of a line in a list. It is only visible if the line is selected or hovered.
DESK_EXPORT void Style_DrawItem(ZDC surface, const ZRECT& rect, uint32_t state);
// Returns the color for the text of a line in this state.
DESK_EXPORT ZCOLOR Style_ItemTextColor(ZDC surface, uint32_t state);
DESK_EXPORT void Style_DrawFocus(ZDC surface, const ZRECT& rect, uint32_t state = 0);

// These four parts are centered in the rectangle, and their size depends on its shorter side. They can
// therefore be drawn at any zoom level and on printers.
DESK_EXPORT void Style_DrawBranch(ZDC surface, const ZRECT& rect, bool open, uint32_t state = 0);
DESK_EXPORT void Style_DrawCheckBox(ZDC surface, const ZRECT& rect, Check check, uint32_t state = 0);
DESK_EXPORT void Style_DrawArrow(ZDC surface, const ZRECT& rect, Direction direction, uint32_t state = 0);
DESK_EXPORT void Style_DrawCloseMark(ZDC surface, const ZRECT& rect, uint32_t state = 0);

// Draws a frame like that of a list, along the inside of the rectangle.
DESK_EXPORT void Style_DrawFrame(ZDC surface, const ZRECT& rect, uint32_t state = 0);
// These three parts are vertical if the rectangle is taller than it is wide.
DESK_EXPORT void Style_DrawSplitter(ZDC surface, const ZRECT& rect, uint32_t state = 0);
DESK_EXPORT void Style_DrawGrip(ZDC surface, const ZRECT& rect);  // the handle for dragging a toolbar
DESK_EXPORT void Style_DrawSeparator(ZDC surface, const ZRECT& rect);
// Draws the background of a flat button. It is only visible if the button is hovered, pressed or selected.
DESK_EXPORT void Style_DrawToolButton(ZDC surface, const ZRECT& rect, uint32_t state);
// Draws a tab without its text. `direction` is `kUp` if the tab is above its page, and `kDown` if it is
// below.
DESK_EXPORT void Style_DrawTab(ZDC surface, const ZRECT& rect, Direction direction, uint32_t state);
// Draws the background and the frame of a tool tip.
DESK_EXPORT void Style_DrawTipPanel(ZDC surface, const ZRECT& rect);

}  // namespace desk
