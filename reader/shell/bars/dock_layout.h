// Where docked bars lie: in rows on four strips around the frame's client. All lengths are bar units, and
// nothing here knows a window. On the left and right strips the rows stand upright.
#pragma once

#include <array>
#include <vector>

#include "platform/desk/types.h"
#include "reader/shell/model/frame_settings.h"

namespace reader::shell {

constexpr ZPOINT kBarMargin{7, 5};  // around every bar, docked or floating
constexpr DockSide kDockSides[] = {kLeft, kTop, kRight, kBottom};

constexpr bool IsVertical(DockSide side) {
  return side == kLeft || side == kRight;
}

class CControlBar {
 public:
  virtual ~CControlBar() = default;

  // Lays itself out in one row, or one column, and answers its size.
  virtual ZSIZE LayOutForSide(DockSide side) = 0;

  bool IsDocked() const { return visible && side != kFloating; }
  bool IsFloating() const { return visible && side == kFloating; }

  DockSide side = kFloating;  // a hidden bar keeps both of these
  ZPOINT position;            // in its strip; when floating its frame's on the screen, in pixels
  bool visible = false;
};

class CDockBar {
 public:
  struct DockedBar {
    CControlBar* bar;
    int32_t row, offset;
    ZSIZE size;
    // Where it shows: the strip may be too short for its row, whose end then folds into further lines.
    ZPOINT position;
    int32_t line;
  };

  // In the row that holds the point, or in a new first one when that lies before the strip. With an offset of
  // 0 it follows the others of its row.
  void Dock(CControlBar* bar, DockSide side, ZPOINT point);
  void Remove(CControlBar* bar);  // it is hidden then
  // After bars have changed their size. One that begins beyond the strip's end gets a row of its own.
  void RepositionBars(DockSide side);
  // Makes rows of the lines that the user sees, for a bar that is dropped among them.
  void ConvertLinesToRows(DockSide side);

  // What the frame has for strips and client. Nothing wraps or folds while that is empty.
  void SetArea(ZSIZE area);
  ZRECT StripRect(DockSide side) const;
  ZRECT ClientRect() const;
  // The side that takes a bar which is dropped at this point of the area; kFloating when none does.
  DockSide HitTest(ZPOINT point) const;

  const std::vector<DockedBar>& GetBars(DockSide side) const { return bars_[side]; }

 private:
  int32_t CalcDockSpacing(DockSide side, int32_t row) const;
  int32_t StripLength(DockSide side) const;
  void Fold(DockSide side);
  void FoldAll();
  void UpdateDockOfs(DockSide side);
  void Wrap(DockSide side);

  ZSIZE area_;
  std::array<int32_t, std::size(kDockSides)> thickness_{};
  std::array<std::vector<DockedBar>, std::size(kDockSides)> bars_;  // by row, then by offset
};

}  // namespace reader::shell
