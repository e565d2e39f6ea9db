// The settings of the frame, which are stored under the reader's configuration key:
//
//   Frame\Layout            position and size of the window
//   Frame\Preferences       options, such as whether tool tips appear
//   Frame\RecentFileList    recently used infobases
//   UI\ToolBars\1 ...       one key for each toolbar
//   UI\Menus\Frame          the menu bar that appears while no infobase is open
//   UI\Accels\Frame         keyboard shortcuts
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "platform/desk/types.h"
#include "reader/shell/menus.h"
#include "reader/shell/model/keyboard_shortcuts.h"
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

// Returns the position and size of the frame on the screen. The stored position is used if part of the title
// bar would be visible there. Otherwise, the frame is centered on the first screen.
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
  std::string name;                // default toolbars are stored with their English names
  std::vector<uint32_t> commands;  // 0 is a separator
  DockSide side = kFloating;
  // The width of the toolbar in bar units (see reader/shell/toolbars/toolbar_units.h). While the toolbar is
  // floating, its items are arranged in rows that fit into this width.
  int32_t width = 0;
  // The position in the strip of docked toolbars at this side of the frame, in bar units. For a floating
  // toolbar, the position on the screen, in pixels.
  ZPOINT position;
  bool visible = false;

  bool operator==(const ToolBarSettings&) const = default;
};
// Translates the name of a default toolbar to the user's language. Returns any other name unchanged.
std::string TranslateToolBarName(const std::string& name);

struct ZRFRAMEMGR {
  tagFRAMELAYOUT layout;
  tagFRAMEPREF preferences;
  CRecentFileList recentFiles;
  std::vector<ToolBarSettings> toolBars;
  tagPZRMENU menu;
  ZRACCEL keys;
};

// `Frame_Load` returns the default settings, and `Frame_Read` the stored ones. Register all commands first.
// If some of the settings are missing, the functions set the current error and return nullopt. For the help
// viewer, some toolbars are hidden by default, because they are only useful for other infobases.
std::optional<ZRFRAMEMGR> Frame_Load(bool isForHelp = false);
std::optional<ZRFRAMEMGR> Frame_Read(const uikit::Key& key);
// Applies all differences between `original` and `current` to the stored settings, and returns the result.
// Thus, changes that another instance of the reader has stored in the meantime aren't lost.
ZRFRAMEMGR Frame_MergeSettings(const ZRFRAMEMGR& current, const ZRFRAMEMGR& original, ZRFRAMEMGR stored);
// `directories` is the key under which the reader and other programs store their folders (see
// `GetDirectoriesKey`). It must belong to the same `uikit::KeyBatch` as `key`, so that both are saved
// together.
bool Frame_Write(const ZRFRAMEMGR& settings, const uikit::Key& key, const uikit::Key& directories);
uikit::Key GetDirectoriesKey();

}  // namespace reader::shell
