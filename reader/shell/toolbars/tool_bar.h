// A toolbar with flat buttons, separators, and controls such as the search box. Its window has a margin
// around these items. To move a docked toolbar, the user drags this margin.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "manager/tav.h"
#include "reader/shell/toolbars/toolbar_docking.h"
#include "reader/shell/toolbars/toolbar_units.h"
#include "uikit/commands/command_manager.h"

namespace reader::shell {

class CToolBar : public CControlBar {
 public:
  struct Host {
    ZWND frame;  // receives the commands
    ToolbarUnits units;
    // Returns an empty string if the command has no tool tip.
    std::function<std::string(uint32_t command)> getToolTip;
    // Called when the user presses the left mouse button on the toolbar, but not on one of its buttons or
    // controls.
    std::function<void(CToolBar* bar, ZPOINT onScreen)> onPressed;
  };

  CToolBar(const Host& host, const ToolBarSettings& settings);
  ~CToolBar() override;
  CToolBar(const CToolBar&) = delete;
  CToolBar& operator=(const CToolBar&) = delete;

  ZWND Window() const { return window_; }
  ToolBarSettings Settings() const;
  std::string GetDisplayName() const { return TranslateToolBarName(name_); }
  void SetName(std::string_view name);

  // Inserts a command, or a separator if `command` is 0. Returns false if the command is unknown or can't be
  // used in a toolbar. After you have inserted, deleted or moved items, update the layout with
  // `ToolbarManager::Refresh`.
  bool Insert(size_t index, uint32_t command);
  void Delete(size_t index);
  void Move(size_t from, size_t to);
  // Removes separators at the beginning and the end, and all but one of several separators in a row. Adds
  // missing separators between a control and the items next to it.
  void FixupToolBar();

  size_t GetCount() const { return entries_.size(); }
  uint32_t IndexToCommand(size_t index) const { return entries_.at(index).command; }
  ZWND GetCommandHwnd(size_t index) const { return entries_.at(index).window; }
  // Reports whether the toolbar can be docked on this side. A toolbar with a control can't be vertical.
  bool EnableDocking(DockSide side) const;

  // These functions use screen coordinates. `HitTest` ignores separators. `PointToIndex` returns the index at
  // which a button is inserted if the user drops it at `point`.
  ZRECT GetItemRect(size_t index) const;
  std::optional<size_t> HitTest(ZPOINT point) const;
  size_t PointToIndex(ZPOINT point) const;

  std::vector<BarItem> GetItems() const;
  // Arranges the items according to this layout. `GetFloatingLayout` later uses the width of this layout.
  void Commit(ToolbarLayout layout);
  ToolbarLayout GetFloatingLayout() const {
    return LayOutItemsForWidth(GetItems(), width_ > 0 ? width_ : kSingleRow);
  }
  ZSIZE LayOutForSide(DockSide side) override;
  ZSIZE GetWindowSize(const ToolbarLayout& layout) const;  // in pixels, including the margin

  // Updates all buttons and controls. `getState` returns the state of a command. The second argument is the
  // command's control, or null for a button.
  void UpdateCommandUI(const std::function<uikit::CommandState(uint32_t command, ZWND control)>& getState);
  void EnableAllItems();  // lets the user drag disabled buttons, too, while customizing toolbars
  void SetInfobase(tagTAV* infobase);

 private:
  class Widget;
  class Button;
  struct Entry {
    uint32_t command = 0;
    BarItem item{BarItem::kSeparator, kSeparatorWidth};
    ZWND window = nullptr;
  };

  ZRECT GetRectInWindow(size_t index) const;
  bool IsSeparator(size_t index) const { return entries_[index].item.kind == BarItem::kSeparator; }

  Host host_;
  ZWND window_;
  std::string name_;
  int32_t width_;
  std::vector<Entry> entries_;
  ToolbarLayout layout_;
};

}  // namespace reader::shell
