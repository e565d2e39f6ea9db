/*
 * Builds the frame's default settings, reads and writes stored ones, and combines the changes of
 * several running readers. Loading and reading either return a complete set or fail with the
 * current error set. Merging takes three sets: the current one, an original one to compare it
 * with, and the stored one, which receives the differences between the first two. Writing clears
 * the old toolbars and frame values before it stores the new ones. Default toolbars are recognized
 * by their English names, whatever the user's language is.
 */
#include "reader/shell/model/main_window_settings.h"

#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "platform/code_page.h"
#include "reader/shell/model/customizable_menu_builder.h"
#include "reader/shell/model/default_settings_checksum.h"
#include "reader/shell/model/list_valued_settings.h"
#include "reader/shell/resources/commands.enu.h"
#include "reader/shell/resources/frame.enu.h"
#include "uikit/base/locale_resources.h"
#include "uikit/commands/command_manager.h"
#include "uikit/error/current_error.h"

namespace reader::shell {
namespace {

using uikit::Key;

constexpr std::string_view kMenuKey = "UI\\Menus\\Frame", kKeysKey = "UI\\Accels\\Frame";
constexpr std::string_view kToolBarsKey = "UI\\ToolBars", kRecentFilesKey = "Frame\\RecentFileList";
constexpr std::string_view kSeparator = "Separator";
constexpr int32_t kMaxCoordinate = 32767;  // largest absolute value of stored positions and sizes

// Each flag in this table is read, written and merged by the loops below. A missing value counts
// as true, whatever the default in the structure says.
constexpr std::pair<const char*, bool tagFRAMEPREF::*> kFlags[] = {
    {"ShowShortCuts", &tagFRAMEPREF::showShortCuts},         {"ShowToolTips", &tagFRAMEPREF::showToolTips},
    {"ShowStatusBar", &tagFRAMEPREF::showStatusBar},         {"RecycleView", &tagFRAMEPREF::recycleView},
    {"ShowWelcomeDialog", &tagFRAMEPREF::showWelcomeDialog},
};
constexpr std::pair<const char*, std::string tagFRAMEPREF::*> kTexts[] = {
    {"WebBrowser", &tagFRAMEPREF::webBrowser},
    {"NaturalLanguageQueryComponent", &tagFRAMEPREF::naturalQueryComponent},
    {"AdvancedQueryComponent", &tagFRAMEPREF::advancedQueryComponent},
};

enum Shown { kHidden, kExceptInHelp, kAlways };
// `name` is a string ID. Its English text identifies the toolbar in the settings. `commands` lists
// the names of commands, and "Separator" stands for a gap.
struct DefaultToolBar {
  uint32_t name;
  DockSide side;
  int32_t y;
  Shown shown;
  std::string_view commands;
};
constexpr DefaultToolBar kDefaultToolBars[] = {
    {msg::kTablesBar, kLeft, 0, kHidden,
     "Insert Table,Table Format,Table Border,Cell Format,Cell Border,Insert Row,Insert Column,Delete Row,"
     "Delete Column,Merge Cells,Split Cells"},
    {msg::kLinksBar, kLeft, 0, kHidden,
     "Jump Link,Query Link,Popup Link,Named Popup Link,End Note Link,Object Link,Data Link,Program Link,"
     "Separator,Jump Destination,Remove Link"},
    {msg::kStandardBar, kTop, 0, kExceptInHelp,
     "New,Open,Save,Separator,Import URL,Explore Infobases,Find Infobases,Separator,Print"},
    {msg::kNavigationBar, kTop, 0, kAlways, "Go Back,Go Forward,Show History,Go To,Synchronize Contents"},
    {msg::kAnnotationsBar, kTop, 0, kExceptInHelp, "Highlighter Control,Separator,Bookmark,Note,Highlighter"},
    {msg::kFormattingBar, kTop, 50, kHidden,
     "Style Control,Separator,Font Control,Separator,Font Size Control,Separator,Bold,Italic,Underline,"
     "Separator,Align Left,Align Center,Align Right,Separator,Undo"},
    {msg::kQueryBar, kBottom, 0, kAlways,
     "Advanced Query,Query Selection,Clear Query,Separator,Query Tool,Separator,Previous Hit,Next Hit,"
     "Separator,Previous Partition Hit,Next Partition Hit"},
};

// The parameter has 64 bits so that large numbers are limited before they are narrowed. 70000
// becomes 32767, and INT32_MIN, the mark for an unset position, becomes -32767.
int32_t ClampCoordinate(int64_t number) {
  return static_cast<int32_t>(std::clamp<int64_t>(number, -kMaxCoordinate, kMaxCoordinate));
}

std::string GetEnglishText(uint32_t number) {
  return std::string(desk::Res_Text(GetEnglishResourceModule(), number).value_or(""));
}

// Returns the user's folder for documents. The desktop stores its path in a line such as
// XDG_DOCUMENTS_DIR="$HOME/Dokumente".
std::string GetDocumentsFolder() {
  constexpr std::string_view kLine = "XDG_DOCUMENTS_DIR=\"", kHome = "$HOME";
  const std::string home = getenv("HOME") ? getenv("HOME") : "/";
  const char* configuration = getenv("XDG_CONFIG_HOME");
  std::ifstream file((configuration && *configuration ? configuration : home + "/.config") +
                     "/user-dirs.dirs");
  std::string folder = home + "/Documents";
  for (std::string line; std::getline(file, line);) {
    if (!line.starts_with(kLine)) continue;
    // With HOME=/home/me the example gives /home/me/Dokumente. The loop has no early exit, so the
    // last matching line wins.
    folder = line.substr(kLine.size(), line.rfind('"') - kLine.size());
    if (folder.starts_with(kHome)) folder.replace(0, kHome.size(), home);
  }
  std::error_code ignored;
  return std::filesystem::is_directory(folder, ignored) ? folder : home;
}

tagFRAMELAYOUT ReadLayout(const Key& key) {
  tagFRAMELAYOUT layout;
  const std::string position = key.Read("AppPosition").value_or("");
  std::string_view rest = position;
  // Each missing number is set to the default on its own. "10,20" gives a position without a size,
  // and `GetFrameRect` then chooses the size.
  for (int32_t* number : {&layout.x, &layout.y, &layout.width, &layout.height}) {
    *number = ConsumeNumber(rest).value_or(tagFRAMELAYOUT::kDefault);
  }
  layout.maximizeApp = key.ReadNumber("MaximizeApp").value_or(0);
  layout.maximizeChild = key.ReadNumber("MaximizeChild").value_or(1);
  return layout;
}

bool WriteLayout(const tagFRAMELAYOUT& layout, const Key& key) {
  // Unset numbers are written as they are, as -2147483648, and are read back as unset.
  return key.Write("AppPosition",
                   common::FormatPrintf("%d,%d,%d,%d", {layout.x, layout.y, layout.width, layout.height})) &&
         key.WriteNumber("MaximizeApp", layout.maximizeApp) &&
         key.WriteNumber("MaximizeChild", layout.maximizeChild);
}

tagFRAMEPREF ReadPreferences(const Key& key) {
  tagFRAMEPREF preferences;
  for (const auto& [name, member] : kFlags) preferences.*member = key.ReadNumber(name).value_or(1);
  // A missing text keeps the default from the structure. The folder for infobases isn't read here,
  // because it can lie under another key.
  for (const auto& [name, member] : kTexts)
    preferences.*member = key.Read(name).value_or(preferences.*member);
  preferences.queryDialog = {ClampCoordinate(key.ReadNumber("QueryDialogWidth").value_or(0)),
                             ClampCoordinate(key.ReadNumber("QueryDialogHeight").value_or(0))};
  return preferences;
}

bool WritePreferences(const tagFRAMEPREF& preferences, const Key& key) {
  bool written = key.WriteNumber("QueryDialogWidth", preferences.queryDialog.width) &&
                 key.WriteNumber("QueryDialogHeight", preferences.queryDialog.height);
  for (const auto& [name, member] : kFlags) written = written && key.WriteNumber(name, preferences.*member);
  for (const auto& [name, member] : kTexts) written = written && key.Write(name, preferences.*member);
  return written;
}

std::vector<uint32_t> ParseCommands(const std::vector<std::string>& names) {
  std::vector<uint32_t> commands;
  for (const std::string& name : names) {
    const uint32_t command = uikit::CmdMgr_GetCommandID(name);
    // An unknown name also gives 0, the value of a separator, so 0 is accepted only for the name
    // "Separator". Names of commands that no longer exist disappear without leaving a gap.
    if (command || platform::EqualNoCase(name, kSeparator)) commands.push_back(command);
  }
  return commands;
}

std::vector<std::string> FormatCommands(const std::vector<uint32_t>& commands) {
  std::vector<std::string> names;
  for (const uint32_t command : commands) {
    if (command == 0) names.emplace_back(kSeparator);
    // Commands without a name are left out. The buttons and the digest of the defaults both pass
    // through here, so an unchanged toolbar matches its digest.
    if (const char* name = uikit::CmdMgr_GetCommandName(command)) names.push_back(name);
  }
  return names;
}

// Returns the commands of a default toolbar, or nullopt for a toolbar that the user has created.
std::optional<std::vector<uint32_t>> GetDefaultCommands(const std::string& toolBar) {
  for (const DefaultToolBar& defaultBar : kDefaultToolBars) {
    if (toolBar != GetEnglishText(defaultBar.name)) continue;
    std::vector<std::string> names;
    for (std::string_view rest = defaultBar.commands; !rest.empty();) names.emplace_back(ConsumeField(rest));
    return ParseCommands(names);
  }
  return std::nullopt;
}

ToolBarSettings ReadToolBar(const Key& key) {
  ToolBarSettings bar{.name = key.Read("Name").value_or("").substr(0, kMaxToolBarNameLength)};
  const std::vector<std::string> names = ReadNumberedValues(key, "Button");
  const auto defaults = GetDefaultCommands(bar.name);
  // Toolbars that the user has created have no defaults, so their stored buttons are used without
  // looking at a digest.
  bar.commands = defaults && MatchesDefaultSettingsDigest(key, names) ? *defaults : ParseCommands(names);
  const int64_t side = key.ReadNumber("DockID").value_or(kFloating);
  // The range is checked in 64 bits before the conversion, so a number outside it leaves the
  // toolbar floating.
  bar.side = side >= kLeft && side <= kBottom ? static_cast<DockSide>(side) : kFloating;
  bar.width = std::max(0, ClampCoordinate(key.ReadNumber("Width").value_or(0)));
  const std::string position = key.Read("Position").value_or("");
  std::string_view rest = position;
  // Braces guarantee evaluation from left to right, so x takes the first number and y the second.
  bar.position = {ClampCoordinate(ConsumeNumber(rest).value_or(0)),
                  ClampCoordinate(ConsumeNumber(rest).value_or(0))};
  bar.visible = key.ReadNumber("Visible").value_or(0);
  return bar;
}

bool WriteToolBar(const ToolBarSettings& bar, const Key& key) {
  // The digest covers the program's commands, not those of this bar. After the user removes a
  // button, the stored buttons no longer match it.
  const auto defaults = GetDefaultCommands(bar.name);
  return WriteNumberedValues(key, "Button", FormatCommands(bar.commands)) &&
         (!defaults || WriteDefaultSettingsDigest(key, FormatCommands(*defaults))) &&
         key.WriteNumber("Width", bar.width) && key.WriteNumber("DockID", bar.side) &&
         key.Write("Position", common::FormatPrintf("%d,%d", {bar.position.x, bar.position.y})) &&
         key.WriteNumber("Visible", bar.visible) && key.Write("Name", bar.name);
}

Key GetToolBarKey(const Key& key, size_t index) {
  return key.GetSubkey(kToolBarsKey).GetSubkey(std::to_string(index + 1));
}

void Merge(const auto& current, const auto& original, auto* stored) {
  // A value that hasn't changed here keeps what another reader may have stored.
  if (!(current == original)) *stored = current;
}

// Adds the changes from this instance of the reader to the stored toolbars. If two instances have each
// created a toolbar with the same name, both toolbars are kept.
void MergeToolBars(const std::vector<ToolBarSettings>& current, const std::vector<ToolBarSettings>& original,
                   std::vector<ToolBarSettings>* stored) {
  const auto find = [](auto& bars, const std::string& name) {
    return std::ranges::find(bars, name, &ToolBarSettings::name);
  };
  for (const ToolBarSettings& bar : original) {
    const auto ours = find(current, bar.name);
    const auto theirs = find(*stored, bar.name);
    // Another reader has deleted this toolbar. It stays deleted, even if it was changed here.
    if (theirs == stored->end()) continue;
    // A changed toolbar replaces the stored one as a whole. A renamed one counts as deleted here
    // and is added under its new name below.
    if (ours == current.end())
      stored->erase(theirs);
    else
      Merge(*ours, bar, &*theirs);
  }
  for (const ToolBarSettings& bar : current) {
    if (find(original, bar.name) == original.end()) stored->push_back(bar);
  }
}

std::nullopt_t Fail(uint32_t text) {
  uikit::Brevio_Error(text);
  return std::nullopt;
}

}  // namespace

ZRECT GetFrameRect(const tagFRAMELAYOUT& layout, const std::vector<ZRECT>& workAreas) {
  constexpr int32_t kMinWidth = 200, kMinVisibleTitle = 60, kTitleHeight = 32;
  constexpr ZSIZE kDefaultSize{1400, 1050};
  const auto getSizeOn = [&](const ZRECT& area) {
    // An unset size is INT32_MIN and so falls below the minimum. A work area of 1920 by 1080 then
    // gives 1400 by 972: nine tenths are 1728 and 972, and the width is limited to 1400.
    if (layout.width < kMinWidth || layout.height < kMinWidth / 2)
      return ZSIZE{std::min(area.Width() * 9 / 10, kDefaultSize.width),
                   std::min(area.Height() * 9 / 10, kDefaultSize.height)};
    return ZSIZE{std::min(layout.width, area.Width()), std::min(layout.height, area.Height())};
  };
  // An unset position fails this test, as does one that is far out of range. Within the range, the
  // sums below can't overflow.
  if (layout.x == ClampCoordinate(layout.x) && layout.y == ClampCoordinate(layout.y)) {
    for (const ZRECT& area : workAreas) {
      // The strip reaches from 32 above y to 1 below it. At x = 1900 only 20 of it would show on a
      // screen that ends at 1920, so the next screen is tried.
      const ZRECT title{layout.x, layout.y - kTitleHeight, layout.x + getSizeOn(area).width, layout.y + 1};
      if (title.Intersected(area).Width() >= kMinVisibleTitle)
        return ZRECT::FromPositionAndSize({layout.x, layout.y}, getSizeOn(area));
    }
  }
  // Without a usable position the frame is centered on the first screen: 1400 by 972 in 1920 by
  // 1080 starts at 260, 54. Without screens it gets an empty area.
  const ZRECT area = workAreas.empty() ? ZRECT{} : workAreas.front();
  const ZSIZE size = getSizeOn(area);
  return ZRECT::FromPositionAndSize(area.Center() - ZPOINT{size.width / 2, size.height / 2}, size);
}

std::string TranslateToolBarName(const std::string& name) {
  for (const DefaultToolBar& bar : kDefaultToolBars) {
    if (name == GetEnglishText(bar.name)) return uikit::FastString(bar.name);
  }
  return name;
}

Key GetDirectoriesKey() {
  return {uikit::KeyRoot::kUser, "Software\\Brixa\\4\\Directories"};
}

std::optional<ZRFRAMEMGR> Frame_Load(bool isForHelp) {
  const std::unique_ptr<tagPZRMENU> menu = MenuMgr_Load(kFrameMenu, false);
  if (!menu) return Fail(msg::kCannotLoadMenus);
  const std::optional<ZRACCEL> keys = AccelMgr_Load(kDefaultKeys);
  if (!keys) return Fail(msg::kCannotLoadKeys);

  // The layout stays unset, so the frame gets a default size on the first screen.
  ZRFRAMEMGR settings{.menu = *menu, .keys = *keys};
  settings.preferences.infobaseDirectory = GetDocumentsFolder();
  for (const DefaultToolBar& defaultBar : kDefaultToolBars) {
    const std::string name = GetEnglishText(defaultBar.name);
    // The commands are always found, because the name comes from the same table that is searched.
    settings.toolBars.push_back(
        {.name = name,
         .commands = *GetDefaultCommands(name),
         .side = defaultBar.side,
         .position = {0, defaultBar.y},
         .visible = defaultBar.shown == kAlways || (defaultBar.shown == kExceptInHelp && !isForHelp)});
  }
  return settings;
}

std::optional<ZRFRAMEMGR> Frame_Read(const Key& key) {
  const std::optional<Key> frame = key.Open("Frame");
  if (!frame) return Fail(msg::kCannotReadFrameSettings);
  const std::unique_ptr<tagPZRMENU> menu = MenuMgr_Read(key, kMenuKey, kFrameMenu);
  if (!menu) return Fail(msg::kCannotReadStoredMenus);
  const std::optional<ZRACCEL> keys = AccelMgr_Read(key, kKeysKey);
  if (!keys) return Fail(msg::kCannotReadStoredKeys);

  ZRFRAMEMGR settings{.layout = ReadLayout(frame->GetSubkey("Layout")),
                      .preferences = ReadPreferences(frame->GetSubkey("Preferences")),
                      .menu = *menu,
                      .keys = *keys};
  // Under the default key the folder is shared between programs, so `Frame_Write` stores it
  // elsewhere. A value under this key has priority.
  std::optional<std::string> directory = key.Read("Infobase");
  if (!directory) directory = GetDirectoriesKey().Read("Infobase");
  settings.preferences.infobaseDirectory = directory ? *directory : GetDocumentsFolder();
  settings.recentFiles.Read(key, kRecentFilesKey);
  // Reading ends at the first gap in the numbers, so the toolbars must be stored without one.
  for (size_t i = 0; GetToolBarKey(key, i).Exists(); ++i)
    settings.toolBars.push_back(ReadToolBar(GetToolBarKey(key, i)));
  return settings;
}

ZRFRAMEMGR Frame_MergeSettings(const ZRFRAMEMGR& current, const ZRFRAMEMGR& original, ZRFRAMEMGR stored) {
  const auto merge = [&](auto member) {
    Merge(current.preferences.*member, original.preferences.*member, &(stored.preferences.*member));
  };
  for (const auto& [name, member] : kFlags) merge(member);
  for (const auto& [name, member] : kTexts) merge(member);
  merge(&tagFRAMEPREF::queryDialog);
  merge(&tagFRAMEPREF::infobaseDirectory);
  Merge(current.layout, original.layout, &stored.layout);
  MergeToolBars(current.toolBars, original.toolBars, &stored.toolBars);
  // The menu is merged as a whole. If two readers have changed it, the menu of this one replaces
  // the other's.
  Merge(current.menu, original.menu, &stored.menu);
  stored.keys = AccelMgr_Merge(current.keys, original.keys, std::move(stored.keys));
  if (current.recentFiles.GetSize() != original.recentFiles.GetSize())
    stored.recentFiles.SetSize(current.recentFiles.GetSize());
  stored.recentFiles.ReplayChangesOf(current.recentFiles);
  return stored;
}

bool Frame_Write(const ZRFRAMEMGR& settings, const Key& key, const Key& directories) {
  // The recent files are below "Frame" and go with it, so they have to be written again below.
  key.Delete("Frame");
  // Without this, a toolbar that was removed would return: if eight were stored and seven are
  // left, "8" would still exist and be read.
  key.Delete(kToolBarsKey);
  // Only the reader's default key puts its folder where other programs share it. A configuration
  // under another key keeps its own.
  const bool isDefaultKey = platform::EqualNoCase(key.GetPath(), Key(key.GetRoot(), kReaderKey).GetPath());
  bool written =
      WriteLayout(settings.layout, key.GetSubkey("Frame\\Layout")) &&
      WritePreferences(settings.preferences, key.GetSubkey("Frame\\Preferences")) &&
      (isDefaultKey ? directories : key).Write("Infobase", settings.preferences.infobaseDirectory) &&
      settings.recentFiles.Write(key, kRecentFilesKey);
  for (size_t i = 0; i < settings.toolBars.size(); ++i)
    written = written && WriteToolBar(settings.toolBars[i], GetToolBarKey(key, i));
  return written && MenuMgr_Write(settings.menu, key, kMenuKey, kFrameMenu) &&
         AccelMgr_Write(settings.keys, key, kKeysKey);
}

}  // namespace reader::shell
