// The state of the frame, which the other components of the shell can access.
#pragma once

#include <deque>
#include <memory>
#include <optional>

#include "reader/shell/main_window_api.h"
#include "reader/shell/model/main_window_settings.h"
#include "reader/shell/toolbars/toolbar_manager.h"
#include "uikit/extension/kx.h"

namespace reader::shell {

constexpr uint32_t kAllOptionsPages = 0xFF, kAllCustomizePages = 7;

struct ExtensionPage {
  tagKXOPTIONSPAGE record;
  std::string title;
};

struct tagFRAME {
  ZWND window = nullptr;
  // The current settings, except for the toolbars and the position of the frame. These two are only updated
  // when the program exits.
  ZRFRAMEMGR settings;
  // The settings at the time when the frame was first displayed.
  ZRFRAMEMGR initialSettings;
  std::unique_ptr<ToolbarManager> bars;
  std::optional<tagPZRMENU> shownMenu;
  bool isOfferingCommands = false;  // see Frame_IsOfferingCommands

  ZWND activeView = nullptr;
  int32_t cascadeIndex = 0;
  std::vector<ZWND> closingViews;  // already hidden, and about to be destroyed

  uint32_t optionsPages = kAllOptionsPages;
  uint32_t customizePages = kAllCustomizePages;
  std::vector<ExtensionPage> extensionPages;

  std::deque<std::function<void()>> requests;
  std::string currentDirectory;
};
tagFRAME& GetFrameState();

void Brevio_SetLocale(uint32_t locale);
void Brevio_SetCmdLine(std::string line);
// Returns the path of the key in which the settings are stored.
const std::string& Brevio_GetConfigurationPath();
void Brevio_SetConfigurationPath(std::string_view path);

// Creates and displays the frame with the settings under `key`. If `key` is null or some of the settings are
// missing, the frame uses the defaults.
bool Frame_Initialize(const uikit::Key* key, ZWNDPROC procedure);
// Destroys the views without asking the user to save changes, and adds the settings to `batch`, which can be
// null. Then destroys the toolbars and the frame.
void Frame_Terminate(const uikit::KeyBatch* batch);
// Makes the frame and its floating toolbars ignore input, or accept it again.
void Frame_IgnoreInput(bool ignore);

// Returns the menu of the active view, or the frame's own menu if no view is active.
const tagPZRMENU* Frame_GetActiveMenu();
// Displays the active menu in the menu bar.
void Frame_UpdateMenu();
// Returns the first ID of the range if this command belongs to the recent files, the query templates or the
// verbs of an object. Returns any other ID unchanged.
uint32_t Frame_GetFirstCommandOfRange(uint32_t commandId);

// Returns the active view, or null if there is none.
ZWND GetActiveInfobaseView();
bool IsOpenView(ZWND window);
// Hides a view that will be destroyed later. The view no longer counts as open.
void ViewSite_HideUntilDestroyed(ZWND view);

}  // namespace reader::shell
