// From a menu's list of items to what the user sees.
#pragma once

#include <string>

#include "platform/desk/menu.h"
#include "reader/shell/menus.h"

namespace reader::shell {

// The items without those of unknown commands.
std::vector<tagZRMENUITEM> MenuMgr_CreateList(const tagPZRMENU& menu);
// The index behind the item, and for a submenu behind its end.
size_t MenuMgr_FindItemEnd(const std::vector<tagZRMENUITEM>& items, size_t index);
// Commands have their present texts, and the first submenu called "Window" lists the windows.
desk::Menu MenuMgr_CreateMenu(const tagPZRMENU& menu);
// A submenu's text in the user's language, when it is one of the resource module's.
std::string MenuMgr_TranslateText(const std::string& text);

// The resource module in whose language texts are stored.
void* GetEnglishModule();

}  // namespace reader::shell
