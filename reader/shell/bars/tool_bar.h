// One toolbar: flat buttons, separators and the controls of commands. Its window includes the margin around
// it, where the grip is.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "manager/tav.h"
#include "reader/shell/bars/bar_units.h"
#include "reader/shell/bars/dock_layout.h"

namespace reader::shell {

class CToolBar : public CControlBar {
 public:
  struct Host {
    ZWND frame;  // gets the commands
    BarUnits units;
    std::function<std::string(uint32_t command)> getToolTip;        // empty for none
    std::function<void(CToolBar* bar, ZPOINT onScreen)> onPressed;  // beside the buttons
  };

  CToolBar(const Host& host, const ToolBarSettings& settings);
  ~CToolBar() override;
  CToolBar(const CToolBar&) = delete;
  CToolBar& operator=(const CToolBar&) = delete;

  ZWND Window() const { return window_; }
  ToolBarSettings Settings() const;
  std::string GetDisplayName() const { return TranslateToolBarName(name_); }
  void SetName(std::string_view name);

  // Command 0 is a separator. After these four, lay the bar out again. False when the command is unknown or
  // has no form for a toolbar.
  bool Insert(size_t index, uint32_t command);
  void Delete(size_t index);
  void Move(size_t from, size_t to);
  // No separator stands at an end or beside another, and one stands on both sides of a control.
  void FixupToolBar();

  size_t GetCount() const { return entries_.size(); }
  uint32_t IndexToCommand(size_t index) const { return entries_.at(index).command; }
  ZWND GetCommandHwnd(size_t index) const { return entries_.at(index).window; }
  // A bar with a control can't stand upright.
  bool EnableDocking(DockSide side) const;

  // These three on the screen. Separators are not hit.
  ZRECT GetItemRect(size_t index) const;
  std::optional<size_t> HitTest(ZPOINT point) const;
  size_t PointToIndex(ZPOINT point) const;

  std::vector<BarItem> Items() const;
  // Its width is then the one that it has when it floats.
  void Commit(BarLayout layout);
  BarLayout FloatingLayout() const { return LayOutForWidth(Items(), width_ > 0 ? width_ : kSingleRow); }
  ZSIZE LayOutForSide(DockSide side) override;
  ZSIZE WindowSize(const BarLayout& layout) const;  // in pixels

  void UpdateCommandUI();
  void EnableAll();  // for customizing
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
  BarLayout layout_;
};

}  // namespace reader::shell
