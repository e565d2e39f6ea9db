// The reader's menus, which users can customize. Each menu is a flat list of items. Settings store the names
// of the commands, not their IDs. The resource module contains the defaults for all twelve menus. Commands
// that aren't registered are not displayed.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "uikit/base/key.h"

namespace reader {

enum MenuId : uint32_t {
  kFrameMenu = 102,
  kDocumentMenu = 103,
  kContentsMenu = 104,
  kHitListMenu = 105,
  kObjectMenu = 106,
  kPopupMenu = 109,
  kHitListContextMenu = 112,
  kDocumentContextMenu = 113,
  kContentsContextMenu = 114,
  kDocumentObjectContextMenu = 115,
  kDocumentTableContextMenu = 116,
  kExtensionMenu = 117,
};

constexpr size_t kMaxMenuTextLength = 63;

// An item in the flat list that describes a menu. A submenu begins with a kPopup item and ends with a kEnd
// item. The whole list ends with another kEnd item.
struct tagZRMENUITEM {
  enum Type { kCommand, kSeparator, kPopup, kEnd };  // the settings store these numbers

  Type type = kCommand;
  uint32_t command = 0;
  std::string text;  // only for submenus; in English until the user renames the submenu

  bool operator==(const tagZRMENUITEM&) const = default;
};

struct tagPZRMENU {
  bool popup = false;  // true for a context menu, false for a menu bar
  std::vector<tagZRMENUITEM> items;

  bool operator==(const tagPZRMENU&) const = default;
};

// Loads the default menu from the reader's resource module. Returns null if there is no such menu.
std::unique_ptr<tagPZRMENU> MenuMgr_Load(uint32_t menuId, bool popup);
// Reads a menu from the user's settings. If the user hasn't changed the menu, loads the current default menu
// instead. Returns null if the stored menu is missing or damaged. Register all commands before you read or
// write a menu.
std::unique_ptr<tagPZRMENU> MenuMgr_Read(const uikit::Key& key, std::string_view subkey, uint32_t menuId);
bool MenuMgr_Write(const tagPZRMENU& menu, const uikit::Key& key, std::string_view subkey, uint32_t menuId);

}  // namespace reader
