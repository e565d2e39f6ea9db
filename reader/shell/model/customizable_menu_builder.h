// Converts the list of items that describes a menu to the menu that the user sees.
#pragma once

#include <string>

#include "platform/desk/menu.h"
#include "reader/shell/menus.h"

namespace reader::shell {

// Returns the items, except for commands that aren't registered.
std::vector<tagZRMENUITEM> MenuMgr_CreateList(const tagPZRMENU& menu);
// Returns the index after this item. If the item is a submenu, returns the index after the end of the
// submenu.
size_t MenuMgr_FindNextSibling(const std::vector<tagZRMENUITEM>& items, size_t itemIndex);
// Creates a menu with the current captions of its commands. In a menu bar, the first submenu named "Window"
// also lists all windows.
desk::Menu MenuMgr_CreateMenu(const tagPZRMENU& menu);
// Translates the text of a submenu to the user's language if it is one of the default texts. Returns any
// other text unchanged.
std::string MenuMgr_TranslateSubmenuText(const std::string& text);

// Returns the resource module with the English strings. Settings store the names of default menus and
// toolbars in English.
void* GetEnglishResourceModule();

}  // namespace reader::shell
