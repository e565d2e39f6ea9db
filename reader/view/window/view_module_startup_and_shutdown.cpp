// Initializes and terminates what all views share: window classes, default settings and menus.
#include <algorithm>

#include "platform/desk/desktop.h"
#include "platform/desk/window.h"
#include "platform/temp_folder.h"
#include "reader/editing/highlighter_pen/highlighter_pen.h"
#include "reader/editing/proofing/spelling_dialog.h"
#include "reader/editing/style_list/style_list.h"
#include "reader/shell/extension_notifications.h"
#include "reader/shell/main_window_api.h"
#include "reader/view/link_navigation.h"
#include "reader/view/resources/view.enu.h"
#include "reader/view/tabs/tab_strip.h"
#include "reader/view/window/view_window.h"
#include "uikit/base/help_topic_display.h"
#include "uikit/base/measurement_formatting.h"
#include "uikit/error/current_error.h"

namespace reader {
namespace {

// Keeps one set of default settings and menus for all views, from startup until termination.
// Initialization reads it from the settings key, or loads the built-in set if that fails, and then
// takes a copy. Termination compares the current values with this copy to decide what to write,
// and only then clears them. The code also opens the help topics that query dialogs ask for.
constexpr char kViewsKey[] = "TavView";

struct MenuKind {
  MenuId number;
  const char* subkey;
  bool popup;
};
// The position in this table links a menu to its entries in menus and firstMenus, so both lists
// must be filled in this order.
constexpr MenuKind kMenus[] = {
    {kDocumentMenu, "UI\\Menus\\Document", false},
    {kDocumentContextMenu, "UI\\Menus\\DocumentContext", true},
    {kDocumentObjectContextMenu, "UI\\Menus\\DocumentObjectContext", true},
    {kDocumentTableContextMenu, "UI\\Menus\\DocumentTableContext", true},
    {kHitListMenu, "UI\\Menus\\HitList", false},
    {kHitListContextMenu, "UI\\Menus\\HitListContext", true},
    {kContentsMenu, "UI\\Menus\\Contents", false},
    {kContentsContextMenu, "UI\\Menus\\ContentsContext", true},
    {kObjectMenu, "UI\\Menus\\Object", false},
    {kPopupMenu, "UI\\Menus\\Popup", true},
    {kExtensionMenu, "UI\\Menus\\Extension", false},
};

struct Subsystem {
  ZRTAVVIEWMGR defaults{};
  std::vector<std::unique_ptr<tagPZRMENU>> menus;  // in the same order as kMenus
  ZRTAVVIEWMGR firstDefaults{};  // the defaults when the program started, used to detect changes
  // These are copies, because callers can change the menus through the pointers that
  // TavView_GetMenu returns.
  std::vector<tagPZRMENU> firstMenus;
};

// The object is never deleted, so no destructor runs when the program exits. TavView_Terminate
// empties it instead.
Subsystem& TheSubsystem() {
  static auto* subsystem = new Subsystem;
  return *subsystem;
}

// While this is false, TavView_Write does nothing. TavView_Initialize sets it to true again.
bool writesSettings = true;

std::optional<ZRTAVVIEWMGR> ReadDefaults(const uikit::Key& key) {
  return TavViewMgr_Read(key, kViewsKey, [](std::string_view module) { return ExtMgr_FindModule(module); });
}

bool TavView_Read(const uikit::Key& key) {
  auto defaults = ReadDefaults(key);
  if (!defaults) return false;
  // Everything is collected in a local object first. If a single menu can't be read, the shared
  // state remains as it was, and TavView_Initialize loads the complete built-in set instead of
  // mixing both.
  Subsystem read{std::move(*defaults)};
  for (const MenuKind& kind : kMenus) {
    if (!read.menus.emplace_back(MenuMgr_Read(key, kind.subkey, kind.number))) return false;
    // Whether a menu is a popup comes from the table and not from the stored settings.
    read.menus.back()->popup = kind.popup;
  }
  TheSubsystem() = std::move(read);
  return true;
}

bool TavView_Load() {
  Subsystem loaded{TavViewMgr_Load()};
  if (desk::Desk_UsesMetricUnits()) loaded.defaults.preferences.units = uikit::kUnitCentimeter;
  if (g_bBrixaHelp) {  // the help is read more often than it is searched
    loaded.defaults.tabs.defaultTab = kReadingView;
    loaded.defaults.preferences.checkedBranches = 0;
  }
  for (const MenuKind& kind : kMenus) {
    if (!loaded.menus.emplace_back(MenuMgr_Load(kind.number, kind.popup)))
      return uikit::Brevio_Fail(msg::kCannotLoadMenu, {static_cast<uint32_t>(kind.number)});
  }
  TheSubsystem() = std::move(loaded);
  return true;
}

// Writes the settings. The key belongs to a batch, which reports errors when it is committed. Changes that
// other instances of the reader have stored in the meantime are kept.
void TavView_Write(const uikit::Key& key) {
  if (!writesSettings) return;
  const Subsystem& now = TheSubsystem();
  // If the stored settings can't be read, the defaults from startup take their place, so the merge
  // sees no changes by other instances.
  const ZRTAVVIEWMGR stored = ReadDefaults(key).value_or(now.firstDefaults);
  TavViewMgr_Write(TavViewMgr_MergeSettings(now.defaults, now.firstDefaults, stored), key, kViewsKey);
  for (size_t i = 0; i < std::size(kMenus); ++i) {
    // Menus aren't merged: a changed menu replaces the stored one as a whole. An unchanged menu is
    // written only if the key has no readable one, so that another instance's version survives.
    if (*now.menus[i] != now.firstMenus[i] || !MenuMgr_Read(key, kMenus[i].subkey, kMenus[i].number))
      MenuMgr_Write(*now.menus[i], key, kMenus[i].subkey, kMenus[i].number);
  }
}

// Searches with a temporary binder of its own, so the hits of an open view don't change. A query
// that can't be translated or run counts as finding nothing.
bool FindsRecords(tagTAV* infobase, const std::string& query) {
  const std::optional<std::string> server = TranslateQuery({query}, kCurrentQuerySyntax, false);
  const char* hits = "[include:[hitrecords]]";
  tagTAVPAGE* page = nullptr;
  tagTAVBINDER* binder = nullptr;
  if (!server || Tav_CreateBinderA(infobase, server->c_str(), 1, &hits, &page, &binder) != TAV_OK)
    return false;
  // The page was created together with the binder, so its hits are counted before the binder is
  // destroyed.
  const bool hasHits = GetCount(page).hits > 0;
  Tav_DestroyBinder(binder);
  return hasHits;
}

// Shows the help for a query template. The topic may be in the infobase that contains the template.
// Otherwise, it is in the reader's help.
void ShowTemplateHelp(const std::string& query) {
  constexpr uint32_t kQueryTemplateCommand = 1551;
  const tagTAVVIEW* view = TavView_GetActive();
  if (query.empty()) {
    uikit::Help(uikit::kHelpForCommand, kQueryTemplateCommand);
  } else if (view && FindsRecords(view->infobase.get(), query)) {
    uikit::HelpEx(query, GetLocator(view->infobase.get()));
  } else {
    uikit::HelpEx(query);
  }
}

int32_t QueryDlgEventProc(void*, uint32_t event, uint32_t kind, const char* text) {
  if (event != QUERYDLG_EVENT_HELP) return 1;
  if (kind == QUERYDLG_TEMPLATE) {
    // A template without a help query passes an empty string, which opens the general help for the
    // template command.
    ShowTemplateHelp(text ? text : "");
  } else {
    uikit::Help(uikit::kHelpForText, kind == QUERYDLG_NATURAL ? 11029
                                     : kind == QUERYDLG_LINK  ? 11027
                                                              : 11028);
  }
  return 1;
}

}  // namespace

bool TavView_Register() {
  desk::Wnd_RegisterClass({kViewClass, TavView_WindowProc, desk::SystemColor::kFace});
  TabMgr_Register();
  return Popup_Register();
}

bool TavView_InitializeControls(uint32_t locale) {
  // The order matters: a step that fails keeps the later ones from running.
  return ControlSucceeded(ZrCtrl_Initialize(locale)) && StyleList_Initialize() && Highlighter_Initialize();
}

void TavView_TerminateControls() {
  StyleList_Terminate();
  ZrCtrl_Terminate();
}

bool TavView_Initialize(const uikit::Key* key) {
  if (!(key && TavView_Read(*key)) && !TavView_Load()) return false;
  Subsystem& subsystem = TheSubsystem();
  subsystem.firstDefaults = subsystem.defaults;
  // The list is empty here, because both TavView_Read and TavView_Load replace the whole object.
  // The copies must be taken before anything can change the menus.
  for (const auto& menu : subsystem.menus) subsystem.firstMenus.push_back(*menu);
  writesSettings = true;
  platform::TempFolder::RemoveAbandonedFolders();
  QueryDlg_SetEventHandler(QueryDlgEventProc, nullptr);
  SpellDialogStart(key);
  TavView_InstallWaitForSaveProc();
  return true;
}

void TavView_Terminate(const uikit::Key* key) {
  // Must come before the shared state is cleared, because it reads the current menus and their
  // copies.
  if (key) TavView_Write(*key);
  SpellDialogStop(key);
  QueryDlg_SetEventHandler(nullptr, nullptr);
  // Deletes the menus, so pointers from TavView_GetMenu are invalid from here on.
  TheSubsystem() = {};
  TavView_ForgetPassPhrases();
}

void TavView_SetRegistryCommitState(bool write) {
  writesSettings = write;
}

// Changes made through this reference apply to the shared defaults and are stored by
// TavView_Write.
ZRTAVVIEWMGR& GetViewDefaults() {
  return TheSubsystem().defaults;
}

tagPZRMENU* TavView_GetMenu(uint32_t number) {
  // An unknown number gives the table's size, 11, which is not below the 11 loaded menus, so the
  // result is null. Before initialization and after termination the list is empty, and every
  // number gives null. The caller doesn't own the menu.
  const size_t index = std::ranges::find(kMenus, static_cast<MenuId>(number), &MenuKind::number) - kMenus;
  return index < TheSubsystem().menus.size() ? TheSubsystem().menus[index].get() : nullptr;
}

tagPZRMENU* TavView_GetMenu(ZWND window, ZWND control) {
  const tagTAVVIEW* view = TavView_GetViewData(window);
  if (!view) return nullptr;
  return TavView_GetMenu(control == view->document   ? kDocumentMenu
                         : control == view->contents ? kContentsMenu
                         : control == view->hitList  ? kHitListMenu
                         : control == view->object   ? kObjectMenu
                                                     : kExtensionMenu);
}

bool ControlSucceeded(int32_t code) {
  // A nonzero code still counts as success if its conversion to an error gives 0.
  return code == 0 || uikit::Brevio_XvtBrixaCtlError(code) == 0;
}

}  // namespace reader
