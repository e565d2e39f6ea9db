// What the frame keeps from one run to the next, below the configuration key: "Frame" with "Layout",
// "Preferences" and "RecentFileList", and "UI" with "ToolBars\1" and so on, "Menus\Frame" and "Accels\Frame".
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "platform/desk/types.h"
#include "reader/shell/menus.h"
#include "reader/shell/model/accelerators.h"
#include "reader/shell/model/recent_files.h"

namespace reader::shell {

constexpr std::string_view kReaderKey = "Software\\Brixa\\4\\Brevio";
constexpr std::string_view kHelpReaderKey = "Software\\Brixa\\4\\BrixaHelp";

struct tagFRAMELAYOUT {
  static constexpr int32_t kDefault = INT32_MIN;

  int32_t x = kDefault, y = kDefault, width = kDefault, height = kDefault;
  bool maximizeApp = false;
  bool maximizeChild = true;

  bool operator==(const tagFRAMELAYOUT&) const = default;
};

// Where the frame goes: as stored, unless its title bar would be on none of the screens, of which the first
// is the default one.
ZRECT GetFrameRect(const tagFRAMELAYOUT& layout, const std::vector<ZRECT>& workAreas);

struct tagFRAMEPREF {
  bool showToolTips = true;
  bool showShortCuts = true;
  bool showStatusBar = true;
  bool showWelcomeDialog = true;
  bool recycleView = true;
  ZSIZE queryDialog;
  std::string infobaseDirectory;
  std::string webBrowser;
  std::string advancedQueryComponent = "Brixa Advanced Query Component";
  std::string naturalQueryComponent = "Brixa Natural Language Query Component";
};

enum DockSide : int32_t { kFloating = -1, kLeft, kTop, kRight, kBottom };

constexpr size_t kMaxToolBarNameLength = 63;

struct ToolBarSettings {
  std::string name;                // of a default toolbar in English
  std::vector<uint32_t> commands;  // 0 is a separator
  DockSide side = kFloating;
  int32_t width = 0;  // bar units
  ZPOINT position;    // bar units within the side's strip; on the screen when floating
  bool visible = false;

  bool operator==(const ToolBarSettings&) const = default;
};
// In the user's language, when it is that of a default toolbar.
std::string TranslateToolBarName(const std::string& name);

struct ZRFRAMEMGR {
  tagFRAMELAYOUT layout;
  tagFRAMEPREF preferences;
  CRecentFileList recentFiles;
  std::vector<ToolBarSettings> toolBars;
  tagPZRMENU menu;
  ZRACCEL keys;
};

// These need the commands to be registered. None, with the current error set, when a part is missing.
// The help has no toolbars for what one does to books.
std::optional<ZRFRAMEMGR> Frame_Load(bool isForHelp = false);
std::optional<ZRFRAMEMGR> Frame_Read(const uikit::Key& key);
// What is stored, with that in which `now` differs from `before`: another reader may have changed the rest.
ZRFRAMEMGR Frame_Merge(const ZRFRAMEMGR& current, const ZRFRAMEMGR& original, ZRFRAMEMGR stored);
// `directories` is the key that all programs share for their folders, in the batch of `key`.
bool Frame_Write(const ZRFRAMEMGR& settings, const uikit::Key& key, const uikit::Key& directories);
uikit::Key GetDirectoriesKey();

}  // namespace reader::shell
