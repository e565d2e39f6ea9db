// Manages all toolbars in the frame. A toolbar is hidden, floating, or docked in one of the strips along the
// four sides. The client window gets the area between the strips. Points are in screen coordinates.
#pragma once

#include <map>
#include <memory>
#include <vector>

#include "reader/shell/toolbars/floating_toolbar_window.h"
#include "reader/shell/toolbars/tool_bar.h"

namespace reader::shell {

class ToolbarManager {
 public:
  ToolbarManager(ZWND frame, std::function<std::string(uint32_t command)> getToolTip);
  ~ToolbarManager();
  ToolbarManager(const ToolbarManager&) = delete;
  ToolbarManager& operator=(const ToolbarManager&) = delete;

  // Creates a toolbar, and displays it if `settings.visible` is true. A toolbar without a name gets one that
  // isn't used yet.
  CToolBar* CreateToolBar(ToolBarSettings settings);
  // Creates the toolbars whose settings were stored at the end of an earlier session.
  void CreateToolBars(std::vector<ToolBarSettings> settings);
  void DestroyToolBar(CToolBar* bar);
  void RenameToolBar(CToolBar* bar, std::string_view name);
  std::vector<CToolBar*> GetToolBars() const;
  std::vector<ToolBarSettings> Settings() const;

  // Shows or hides a toolbar. It appears where it was before it was hidden.
  void ShowControlBar(CToolBar* bar, bool show);
  // Docks a toolbar in the strip on this side of the frame. `point` is relative to the strip, in bar units. A
  // toolbar that can't be docked on this side becomes a floating one.
  void DockControlBar(CToolBar* bar, DockSide side, ZPOINT point);
  void FloatControlBar(CToolBar* bar, ZPOINT corner);
  // Updates a toolbar after its buttons have changed: removes superfluous separators and arranges the items
  // again.
  void Refresh(CToolBar* bar);
  // Call this after the area between the menu bar and the status bar has changed.
  void RecalcLayout();
  // Call this when the frame has become visible and has its final size. Before that, floating toolbars are
  // hidden, and long rows of docked toolbars aren't divided into several lines.
  void OnFrameShown();
  void IgnoreInput(bool ignore);

  // --- Customizing ---

  CToolBar* FindToolBarAt(ZPOINT point) const;
  // Adds a command to the toolbar at this point. If there is none, creates a new toolbar for the command.
  void AddCommandAt(uint32_t command, ZPOINT point);
  // Call this when the user presses the mouse button on a toolbar button. The user can then drag the button
  // to another position, or drag it off the toolbar to remove it. A very short movement adds or removes the
  // separator before the button.
  void DragToolBarButton(CToolBar* bar, ZPOINT startPoint);

 private:
  void Track(CToolBar* bar, ZPOINT startPoint);
  void DragFloatingEdge(CToolBar* bar, FloatFramePart edge, ZPOINT startPoint);
  ZRECT GetDragOutline(const CToolBar& bar, DockSide side, ZPOINT startPoint) const;
  void DropButton(CToolBar* bar, size_t index, ZPOINT startPoint, ZPOINT endPoint);

  DockSide GetDockSideAt(ZPOINT point) const;
  ZPOINT ToStripCoordinates(DockSide side, ZPOINT point) const;
  ZRECT InPixels(const ZRECT& partOfArea) const;
  ZRECT GetOuterRect(const CToolBar& bar) const;
  void LayOutFloatingToolBar(CToolBar* bar, ToolbarLayout layout);
  void DestroyFloatFrame(CToolBar* bar);
  std::string MakeUnusedToolBarName() const;
  // Adds a number to the preferred name, as in "Mine 2", if a toolbar other than `ignoredBar` already has
  // this name. Names must be unique, because the settings identify toolbars by name.
  std::string MakeUnusedToolBarName(std::string_view preferredName, const CToolBar* ignoredBar) const;
  bool IsNameTaken(std::string_view name, const CToolBar* ignoredBar) const;

  CToolBar::Host host_;
  CDockBar dock_;
  std::array<ZWND, std::size(kDockSides)> strips_;
  std::vector<std::unique_ptr<CToolBar>> bars_;
  std::map<const CToolBar*, ZWND> floatFrames_;
  bool frameIsShown_ = false;
};

}  // namespace reader::shell
