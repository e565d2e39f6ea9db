// The colours, measures and parts of the desktop's style, for windows that paint themselves. On a printer the
// colours are black on white, whatever the palette.
#pragma once

#include <string_view>

#include "platform/desk/types.h"

namespace desk {

enum class SystemColor {
  kNone,
  kWindow,  // the ground of lists and fields
  kWindowText,
  kAlternateWindow,
  kDimText,  // of less weight, but readable on `kWindow`
  kDisabledText,
  kHighlight,
  kHighlightText,
  kInactiveHighlight,  // a selection without the focus
  kInactiveHighlightText,
  kFace,  // the ground of dialogs and bars
  kFaceText,
  kButton,
  kLight,
  kShadow,  // lines that part things
  kLink,
  kTip,
  kTipText,
};

DESK_EXPORT ZCOLOR Style_Color(SystemColor color);
DESK_EXPORT ZCOLOR Style_Color(ZDC surface, SystemColor color);
DESK_EXPORT bool Style_IsDark();

enum class Metric {
  kBranchWidth,  // the room of a tree's arrow, and one step of its indent
  kCheckBoxSize,
  kItemHeight,  // of a list's line in the desktop's font
  kItemMargin,  // left and right of a line's text
  kFrameWidth,
  kScrollBarWidth,
  kFieldHeight,  // of a text field or combo box
  kSmallIconSize,
};

DESK_EXPORT int32_t Style_Metric(Metric metric);

// The state of a part.
constexpr uint32_t kStateDisabled = 0x01;
constexpr uint32_t kStateSelected = 0x02;
constexpr uint32_t kStateFocused = 0x04;  // its window has the focus
constexpr uint32_t kStateHovered = 0x08;
constexpr uint32_t kStatePressed = 0x10;
constexpr uint32_t kStateOnPaper = 0x20;  // a mark on a light picture: in the colours of a printer

enum class Check { kOff, kOn, kPartly };
enum class Direction { kLeft, kUp, kRight, kDown };

// The ground of a list's line, when it is selected or hovered; and the colour of the text on it.
DESK_EXPORT void Style_DrawItem(ZDC surface, const ZRECT& rect, uint32_t state);
DESK_EXPORT ZCOLOR Style_ItemTextColor(ZDC surface, uint32_t state);
DESK_EXPORT void Style_DrawFocus(ZDC surface, const ZRECT& rect, uint32_t state = 0);

// These four are centred in the rectangle and grow with its shorter side, so that they can zoom and print.
DESK_EXPORT void Style_DrawBranch(ZDC surface, const ZRECT& rect, bool open, uint32_t state = 0);
DESK_EXPORT void Style_DrawCheckBox(ZDC surface, const ZRECT& rect, Check check, uint32_t state = 0);
DESK_EXPORT void Style_DrawArrow(ZDC surface, const ZRECT& rect, Direction direction, uint32_t state = 0);
DESK_EXPORT void Style_DrawCloseMark(ZDC surface, const ZRECT& rect, uint32_t state = 0);

// Along the inside of the rectangle, as around a list.
DESK_EXPORT void Style_DrawFrame(ZDC surface, const ZRECT& rect, uint32_t state = 0);
// These three are upright when the rectangle is higher than wide.
DESK_EXPORT void Style_DrawSplitter(ZDC surface, const ZRECT& rect, uint32_t state = 0);
DESK_EXPORT void Style_DrawGrip(ZDC surface, const ZRECT& rect);  // of a toolbar
DESK_EXPORT void Style_DrawSeparator(ZDC surface, const ZRECT& rect);
// The ground of a flat button, which shows when it is hovered, pressed or selected.
DESK_EXPORT void Style_DrawToolButton(ZDC surface, const ZRECT& rect, uint32_t state);
// The shape of a tab that points up or down from its page, without a text.
DESK_EXPORT void Style_DrawTab(ZDC surface, const ZRECT& rect, Direction direction, uint32_t state);
// The ground and frame of a tool tip.
DESK_EXPORT void Style_DrawTipPanel(ZDC surface, const ZRECT& rect);

}  // namespace desk
