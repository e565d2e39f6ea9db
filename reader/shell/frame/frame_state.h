// The frame as the rest of the shell knows it.
#pragma once

#include <deque>
#include <memory>
#include <optional>

#include "reader/shell/bars/frame_bars.h"
#include "reader/shell/frame.h"
#include "reader/shell/model/frame_settings.h"
#include "uikit/extension/kx.h"

namespace reader::shell {

constexpr uint32_t kAllOptionsPages = 0xFF, kAllCustomizePages = 7;

struct ExtensionPage {
  tagKXOPTIONSPAGE record;
  std::string title;
};

struct tagFRAME {
  ZWND window = nullptr;
  ZRFRAMEMGR settings;         // its toolbars and the frame's place are brought up to date at the end only
  ZRFRAMEMGR initialSettings;  // as they were once the frame showed
  std::unique_ptr<FrameBars> bars;
  std::optional<tagPZRMENU> shownMenu;
  bool menuLeavesFocus = false;  // see Frame_MenuLeavesFocus

  ZWND activeView = nullptr;
  int32_t cascadeIndex = 0;
  std::vector<ZWND> closingViews;  // off the screen, and soon destroyed

  uint32_t optionsPages = kAllOptionsPages;
  uint32_t customizePages = kAllCustomizePages;
  std::vector<ExtensionPage> extensionPages;

  std::deque<std::function<void()>> requests;
  std::string currentDirectory;
};
tagFRAME& TheFrame();

void Brevio_SetLocale(uint32_t locale);
void Brevio_SetCmdLine(std::string line);
// Where the settings are written.
const std::string& Brevio_GetConfigurationPath();
void Brevio_SetConfigurationPath(std::string_view path);

// Makes and shows it, with the settings below `key`; with the defaults when that is null or lacks a part.
bool Frame_Initialize(const uikit::Key* key, ZWNDPROC procedure);
// Destroys the views without asking, writes the settings into the batch, if there is one, and destroys the
// rest.
void Frame_Terminate(const uikit::KeyBatch* batch);
// With its floating toolbars.
void Frame_IgnoreInput(bool ignore);

// Of the active view, or else the frame's own.
const tagPZRMENU* Frame_GetActiveMenu();
// Shows it as the menu bar.
void Frame_UpdateMenu();
// The first of the recent files, query templates or verbs for each of them; any other command as it is.
uint32_t Frame_GetFirstOfRange(uint32_t id);

// Null when there is none.
ZWND GetActiveInfobaseView();
bool IsOpenView(ZWND window);
// It no longer counts as open, but lives on until it is destroyed.
void ViewSite_HideUntilDestroyed(ZWND view);

}  // namespace reader::shell
