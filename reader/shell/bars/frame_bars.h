// All toolbars of the frame: hidden, docked on its four strips, or floating. It shares the frame's area out
// between the strips and the client. Points are on the screen.
#pragma once

#include <map>
#include <memory>
#include <vector>

#include "reader/shell/bars/float_frame.h"
#include "reader/shell/bars/tool_bar.h"

namespace reader::shell {

class FrameBars {
 public:
  FrameBars(ZWND frame, std::function<std::string(uint32_t command)> getToolTip);
  ~FrameBars();
  FrameBars(const FrameBars&) = delete;
  FrameBars& operator=(const FrameBars&) = delete;

  // Shown when its settings say so. Without a name it gets a free one.
  CToolBar* CreateToolBar(ToolBarSettings settings);
  // All of an earlier run.
  void CreateToolBars(std::vector<ToolBarSettings> settings);
  void DestroyToolBar(CToolBar* bar);
  void RenameToolBar(CToolBar* bar, std::string_view name);
  std::vector<CToolBar*> ToolBars() const;
  std::vector<ToolBarSettings> Settings() const;

  // A bar comes back where it was.
  void ShowControlBar(CToolBar* bar, bool show);
  // `point` is in units of the strip. A bar that can't stand there floats.
  void DockControlBar(CToolBar* bar, DockSide side, ZPOINT point);
  void FloatControlBar(CToolBar* bar, ZPOINT corner);
  // Tidies a bar whose buttons have changed, and lays it out again.
  void Refresh(CToolBar* bar);
  // When the frame's area has changed.
  void RecalcLayout();
  // The frame shows, and has its real size: from now on floating bars show too, and docked ones may wrap.
  void OnFrameShown();
  void IgnoreInput(bool ignore);

  // --- Customizing ---

  CToolBar* BarAt(ZPOINT point) const;
  // Onto the bar that lies there, or else into a new one.
  void DropCommand(uint32_t command, ZPOINT point);
  // With the mouse down on a button: drags it elsewhere, or off. A nudge adds or removes the separator before
  // it.
  void TrackButton(CToolBar* bar, ZPOINT startPoint);

 private:
  void Track(CToolBar* bar, ZPOINT startPoint);
  void TrackEdge(CToolBar* bar, FloatFramePart edge, ZPOINT startPoint);
  ZRECT DragOutline(const CToolBar& bar, DockSide side, ZPOINT startPoint) const;
  void DropButton(CToolBar* bar, size_t index, ZPOINT startPoint, ZPOINT endPoint);

  DockSide SideAt(ZPOINT point) const;
  ZPOINT ToStrip(DockSide side, ZPOINT point) const;
  ZRECT InPixels(const ZRECT& partOfArea) const;
  ZRECT OuterRect(const CToolBar& bar) const;
  void LayOutFloating(CToolBar* bar, BarLayout layout);
  void EndFloating(CToolBar* bar);
  std::string MakeFreeName() const;
  // "Mine 2" when another bar than `own` is called "Mine": settings know each by its name.
  std::string MakeFreeName(std::string_view preferredName, const CToolBar* ignoredBar) const;
  bool IsNameTaken(std::string_view name, const CToolBar* ignoredBar) const;

  CToolBar::Host host_;
  CDockBar dock_;
  std::array<ZWND, std::size(kDockSides)> strips_;
  std::vector<std::unique_ptr<CToolBar>> bars_;
  std::map<const CToolBar*, ZWND> floatFrames_;
  bool frameIsShown_ = false;
};

}  // namespace reader::shell
