// The Customize dialog for toolbars, menus and keyboard shortcuts. Changes to menus take effect when the
// dialog closes, and all other changes immediately. The user can't cancel them.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "reader/shell/menus.h"
#include "uikit/dialog/base_dialog.h"

namespace reader::shell {

struct tagMENUINFO {
  uint32_t resource;
  tagPZRMENU* menu;
  std::string name;
};

// Displays the dialog with the pages whose bits are set: 1 for toolbars, 2 for menus and 4 for keys.
void CustomUIDialog(ZWND parent, const std::vector<tagMENUINFO>& menus, uint32_t pages);

// The part that all three pages have in common: a list of categories, and a line that describes a command.
class CustomizePage : public uikit::CZRPage {
 protected:
  enum { kCategories = 100, kCommands, kDescription };

  // Commands with the flag `excludedFlag` are not offered.
  CustomizePage(uint32_t dialogId, uint32_t excludedFlag) : CZRPage(dialogId), excludedFlag_(excludedFlag) {}

  void OnInitDialog() override;
  void OnCommand(int id, int code) override;
  virtual void ShowCommands(const std::vector<uint32_t>& commands) = 0;

  // Adds commands to the list `kCommands`. Each list item has the ID of its command as data.
  void AddCommands(const std::vector<uint32_t>& commands);
  // Returns the command's tool tip, or its name if it has no tool tip.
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
