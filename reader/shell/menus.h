// The reader's menus, which the user can change: flat lists of items, stored with the commands' names. The
// resource module has all twelve. A command that is not registered does not show.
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

// A submenu's items stand between its own and an end; one more end closes the list.
struct tagZRMENUITEM {
  enum Type { kCommand, kSeparator, kPopup, kEnd };  // the numbers are stored

  Type type = kCommand;
  uint32_t command = 0;
  std::string text;  // of a submenu; in English until the user renames it

  bool operator==(const tagZRMENUITEM&) const = default;
};

struct tagPZRMENU {
  bool popup = false;  // a context menu, not a menu bar
  std::vector<tagZRMENUITEM> items;

  bool operator==(const tagPZRMENU&) const = default;
};

// From the reader's resource module; null when it lacks the menu.
std::unique_ptr<tagPZRMENU> MenuMgr_Load(uint32_t menuId, bool popup);
// Null when it is missing or damaged, and that of the resource module when the user has not changed it. Both
// need the commands to be registered.
std::unique_ptr<tagPZRMENU> MenuMgr_Read(const uikit::Key& key, std::string_view subkey, uint32_t menuId);
bool MenuMgr_Write(const tagPZRMENU& menu, const uikit::Key& key, std::string_view subkey, uint32_t menuId);

}  // namespace reader
