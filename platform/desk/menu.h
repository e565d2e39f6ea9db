// Menus are lists of items. The toolkit's menu is made from the list each time it opens, and never takes the
// focus.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/desk/types.h"

namespace desk {

class Picture;

struct MenuItem {
  enum Kind { kCommand, kSeparator, kPopup };
  enum Mark { kNoMark, kChecked, kRadio };

  Kind kind = kCommand;
  uint32_t id = 0;
  std::string text;  // "&" marks the mnemonic
  std::string key;   // only shown: "Ctrl+O"
  bool enabled = true;
  Mark mark = kNoMark;
  bool listsWindows = false;    // a popup of the menu bar that ends with the frame's child windows
  std::vector<MenuItem> items;  // a popup's
};
using Menu = std::vector<MenuItem>;

// Each may be missing.
struct MenuHooks {
  // A menu or submenu is about to open with this copy of its items: set texts, keys and states, add and
  // remove.
  std::function<void(Menu* items)> prepare;
  std::function<Picture(uint32_t id)> getPicture;
  // The item under the mouse or the keys; 0 for a separator or a submenu.
  std::function<void(uint32_t id)> onHighlighted;
  std::function<void()> onClosed;
  std::function<void(uint32_t id)> onHelp;  // F1; the menu has closed
};

DESK_EXPORT std::optional<Menu> Menu_Load(void* module, uint32_t resourceId);
// Doubles the "&" of a name, so that it shows as it is.
DESK_EXPORT std::string Menu_EscapeText(std::string_view text);

// Gives the frame (frame.h) its menu bar. A chosen item is posted to it as WM_COMMAND.
DESK_EXPORT void Menu_SetBar(ZWND frame, const Menu& menu, MenuHooks hooks = {});
// Shows a context menu at a point of the screen. Answers the chosen item, or 0.
DESK_EXPORT uint32_t Menu_ShowContextMenu(ZWND owner, const Menu& menu, ZPOINT position,
                                          MenuHooks hooks = {});

// For tests: is called with the prepared items of each context menu in place of showing it, and answers the
// choice.
DESK_EXPORT void Menu_SetContextMenuObserver(std::function<uint32_t(const Menu& items)> observer);
// The menu bar as the user would find it, with every submenu prepared.
DESK_EXPORT Menu Menu_PreparedBar(ZWND frame);

}  // namespace desk
