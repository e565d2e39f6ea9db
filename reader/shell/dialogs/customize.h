// The Customize dialog. What is done to toolbars, keys and texts takes effect at once, what is done to menus
// when it closes; nothing is taken back.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "reader/shell/menus.h"
#include "uikit/dialog/zr_dialog.h"

namespace reader::shell {

struct tagMENUINFO {
  uint32_t resource;
  tagPZRMENU* menu;
  std::string name;
};

// `pages` has a bit each for toolbars, menus and keys.
void CustomUIDialog(ZWND parent, const std::vector<tagMENUINFO>& menus, uint32_t pages);

// What the three pages share: the list of categories, and a line that describes a command.
class CustomizePage : public uikit::CZRPage {
 protected:
  enum { kCategories = 100, kCommands, kDescription };

  // The commands with that flag are not offered.
  CustomizePage(uint32_t dialogId, uint32_t excludedFlag) : CZRPage(dialogId), excludedFlag_(excludedFlag) {}

  void OnInitDialog() override;
  void OnCommand(int id, int code) override;
  virtual void ShowCommands(const std::vector<uint32_t>& commands) = 0;

  // Into the list `kCommands`, with their ids as data.
  void AddCommands(const std::vector<uint32_t>& commands);
  // Its tool tip, or else its name.
  static std::string GetCommandLabel(uint32_t command);
  void EditToolTip(uint32_t command);
  void EditQuickHelp(uint32_t command);

 private:
  uint32_t excludedFlag_;
};

std::unique_ptr<uikit::CZRPage> MakeToolBarsPage();
std::unique_ptr<uikit::CZRPage> MakeMenusPage(const std::vector<tagMENUINFO>& menus);
std::unique_ptr<uikit::CZRPage> MakeKeyboardPage();

}  // namespace reader::shell
