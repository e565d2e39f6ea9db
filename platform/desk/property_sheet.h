// Property sheets: dialogs with several pages, which the user selects with tabs. Below the pages are the
// buttons OK, Cancel, Apply and Help. The pages can come from different resource modules.
#pragma once

#include <string>
#include <vector>

#include "platform/desk/dialog.h"

namespace desk {

// Each page has its own procedure. It receives the same messages as a dialog procedure, except for the
// commands kIdOk and kIdCancel. WM_INITDIALOG is only sent when the user opens the page for the first time.
// Before that, the page receives no messages at all. The sheet's Help button sends WM_HELP to the current
// page. The procedure also receives these messages:
enum PageMessage : uint32_t {
  kPageEntered = 0x7F00,  // the page is now displayed
  kPageLeaving,           // the user wants to select another page, or has clicked OK or Apply
  kPageApply,             // sent to each page in turn after OK (wparam 1) or Apply (wparam 0)
  kPageCancelled,
};
// The procedure of a page can return this for kPageLeaving and kPageApply. The sheet then remains open and
// displays this page.
constexpr intptr_t kRefuse = 1;

struct SheetPage {
  void* module = nullptr;
  uint32_t dialog = 0;
  DialogProc procedure;
  std::string title;  // if empty, the caption in the dialog resource is used
};

struct PropertySheet {
  std::string caption;
  std::vector<SheetPage> pages;
  // The index of the page to display first. After the sheet has closed, this is the page that was displayed
  // last.
  int page = 0;
  bool hasApply = true;
  bool hasHelp = true;
  // If this is false, the user can use other windows while the sheet is open, for example to customize
  // toolbars.
  bool blocksOtherWindows = true;
};

// IDs of controls in the sheet itself. It also has the buttons kIdOk, kIdCancel and kIdHelp.
constexpr int kIdApply = 0x3021;
constexpr int kIdSheetTabs = 0x3020;

// Displays a property sheet. Returns kIdOk or kIdCancel, or kDialogFailed if no page can be created. Pages
// whose resource is missing are left out.
DESK_EXPORT int Sheet_Run(PropertySheet* sheet, ZWND owner);
// Marks a page as changed or unchanged. The Apply button is enabled while any page has changes. Applying them
// marks the pages as unchanged.
DESK_EXPORT void Sheet_SetChanged(ZWND page, bool changed = true);
DESK_EXPORT ZWND Sheet_GetFromPage(ZWND page);
DESK_EXPORT ZWND Sheet_CurrentPage(ZWND sheet);
// Selects another page, as if the user had clicked its tab. Returns false if the current page returns
// kRefuse.
DESK_EXPORT bool Sheet_SelectPage(ZWND sheet, int index);

}  // namespace desk
