// Menus, which are described by lists of items. Each time a menu opens, the Qt menu is filled again from its
// list. The focus remains in the window while a menu is open.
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
  std::string text;  // "&" precedes the mnemonic
  std::string key;   // the displayed shortcut, such as "Ctrl+O"; has no other effect
  bool enabled = true;
  Mark mark = kNoMark;
  // Only for popups in the menu bar: adds the list of child windows at the end of this menu.
  bool listsWindows = false;
  std::vector<MenuItem> items;  // only for popups
};
using Menu = std::vector<MenuItem>;

// All of these functions are optional.
struct MenuHooks {
  // Called when a menu or submenu is about to open. `items` is a copy of its items. The function can change
  // their texts, shortcuts and states, and can add or remove items.
  std::function<void(Menu* items)> prepareItems;
  std::function<Picture(uint32_t id)> getPicture;
  // Called when the mouse or the keyboard highlights an item. `id` is 0 for separators and submenus.
  std::function<void(uint32_t id)> onHighlighted;
  std::function<void()> onClosed;
  // Called when the user presses F1 in a menu. The menu has already closed.
  std::function<void(uint32_t id)> onHelp;
};

DESK_EXPORT std::optional<Menu> Menu_Load(void* module, uint32_t resourceId);
// Doubles each "&" in a name, so that menus display it unchanged.
DESK_EXPORT std::string Menu_EscapeText(std::string_view text);

// Sets the menu bar of a main window (see main_window.h). When the user chooses an item, WM_COMMAND is posted
// to this window.
DESK_EXPORT void Menu_SetBar(ZWND frame, const Menu& menu, MenuHooks hooks = {});
// Opens a context menu at a point on the screen. Returns the ID of the chosen item, or 0 if the user closes
// the menu without choosing an item.
DESK_EXPORT uint32_t Menu_ShowContextMenu(ZWND owner, const Menu& menu, ZPOINT position,
                                          MenuHooks hooks = {});

// For tests. Instead of opening a context menu, calls `observer` with the items that the menu would show.
// `observer` returns the ID of the item to choose.
DESK_EXPORT void Menu_SetContextMenuObserver(std::function<uint32_t(const Menu& items)> observer);
// Returns the menu bar as the user would see it, after calling `prepareItems` for all submenus.
DESK_EXPORT Menu Menu_PreparedBar(ZWND frame);

}  // namespace desk
