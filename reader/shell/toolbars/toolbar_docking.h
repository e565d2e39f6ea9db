// Arranges docked toolbars in strips along the four sides of the frame. Each strip contains rows of toolbars,
// and on the left and right, these rows are vertical. All lengths are in bar units. This code doesn't access
// any windows.
#pragma once

#include <array>
#include <vector>

#include "platform/desk/types.h"
#include "reader/shell/model/main_window_settings.h"

namespace reader::shell {

constexpr ZPOINT kBarMargin{7, 5};  // the margin around each toolbar, whether docked or floating
constexpr DockSide kDockSides[] = {kLeft, kTop, kRight, kBottom};

constexpr bool IsVertical(DockSide side) {
  return side == kLeft || side == kRight;
}

class CControlBar {
 public:
  virtual ~CControlBar() = default;

  // Arranges the items for this side of the frame: in one column on the left or right, otherwise in one row.
  // Returns the size of the toolbar.
  virtual ZSIZE LayOutForSide(DockSide side) = 0;

  bool IsDocked() const { return visible && side != kFloating; }
  bool IsFloating() const { return visible && side == kFloating; }

  // A hidden toolbar keeps its side and position, so that it reappears in the same place.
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
    // Where the toolbar is displayed. If the strip is too short for a row of toolbars, the row continues on
    // additional lines. Therefore, this position and line can differ from `row` and `offset`.
    ZPOINT position;
    int32_t line;
  };

  // Docks the toolbar in the row at this point, which is relative to the strip. If the point is before the
  // strip, the toolbar gets a new first row. If the point is exactly at the beginning of a row, the toolbar
  // is added at the end of this row.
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
  // Returns the side on which a toolbar is docked if the user drops it at this point, or kFloating if it
  // isn't docked there.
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
