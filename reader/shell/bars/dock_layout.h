// Arranges docked toolbars in strips along the four sides of the frame. Each strip contains rows of toolbars,
// and on the left and right, these rows are vertical. All lengths are in bar units. This code doesn't access
// any windows.
#pragma once

#include <array>
#include <vector>

#include "platform/desk/types.h"
#include "reader/shell/model/frame_settings.h"

namespace reader::shell {

constexpr ZPOINT kBarMargin{7, 5};  // the margin around each toolbar, whether docked or floating
constexpr DockSide kDockSides[] = {kLeft, kTop, kRight, kBottom};

constexpr bool IsVertical(DockSide side) {
  return side == kLeft || side == kRight;
}

class CControlBar {
 public:
  virtual ~CControlBar() = default;

  // Arranges the items in one row or, for the left or right side, in one column. Returns the size of the
  // toolbar.
  virtual ZSIZE LayOutForSide(DockSide side) = 0;

  bool IsDocked() const { return visible && side != kFloating; }
  bool IsFloating() const { return visible && side == kFloating; }

  // A hidden toolbar keeps its side and position, and appears there again later.
  DockSide side = kFloating;
  // For a docked toolbar, the position in its strip, in bar units. For a floating one, the position of its
  // window on the screen, in pixels.
  ZPOINT position;
  bool visible = false;
};

class CDockBar {
 public:
  struct DockedBar {
    CControlBar* bar;
    int32_t row, offset;
    ZSIZE size;
    // Where the toolbar is displayed. If the strip is too short for a row of toolbars, the rest of the row
    // continues on further lines. So this position and line can differ from `row` and `offset`.
    ZPOINT position;
    int32_t line;
  };

  // Docks the toolbar in the row at this point. If the point is before the strip, the toolbar gets a new
  // first row. If the distance of the point from the beginning of the row is 0, the toolbar is added at the
  // end of the row.
  void Dock(CControlBar* bar, DockSide side, ZPOINT point);
  void Remove(CControlBar* bar);  // also hides the toolbar
  // Updates the positions after toolbars have changed their size. A toolbar that would begin after the end of
  // the strip moves to a new row.
  void RepositionBars(DockSide side);
  // If a long row is displayed on several lines, makes each of these lines a row of its own. Call this before
  // you dock a toolbar that the user has dropped in this strip.
  void ConvertLinesToRows(DockSide side);

  // Sets the size of the area that the frame provides for docked toolbars and the client window. As long as
  // this area is empty, no toolbar moves to a new row, and long rows aren't divided into several lines.
  void SetFrameArea(ZSIZE area);
  ZRECT GetStripRect(DockSide side) const;
  ZRECT GetClientRect() const;
  // Returns the side where a toolbar is docked if the user drops it at this point. Returns kFloating if the
  // toolbar isn't docked there.
  DockSide HitTest(ZPOINT point) const;

  const std::vector<DockedBar>& GetBars(DockSide side) const { return bars_[side]; }

 private:
  int32_t CalcDockSpacing(DockSide side, int32_t row) const;
  int32_t GetStripLength(DockSide side) const;
  void LayOutStrip(DockSide side);
  void LayOutAllStrips();
  void UpdateDockOfs(DockSide side);
  void MoveOverflowingBarsToNewRows(DockSide side);

  ZSIZE area_;
  std::array<int32_t, std::size(kDockSides)> thickness_{};
  std::array<std::vector<DockedBar>, std::size(kDockSides)> bars_;  // sorted by row, then by offset
};

}  // namespace reader::shell
