// Property sheets: pages from any resource modules under tabs, above OK, Cancel, Apply and Help.
#pragma once

#include <string>
#include <vector>

#include "platform/desk/dialog.h"

namespace desk {

// A page's procedure hears what a dialog's does, but for kIdOk and kIdCancel. WM_INITDIALOG comes when the
// page first shows: one that was never seen hears nothing at all. The sheet's Help button is WM_HELP.
// Besides:
enum PageMessage : uint32_t {
  kPageEntered = 0x7F00,  // it has become the page that shows
  kPageLeaving,           // another is wanted, or OK or Apply was pressed; may answer kRefuse
  kPageApply,             // OK (wparam 1) or Apply (0), to each page in turn; may answer kRefuse
  kPageCancelled,
};
// The sheet stays open, and shows this page.
constexpr intptr_t kRefuse = 1;

struct SheetPage {
  void* module = nullptr;
  uint32_t dialog = 0;
  DialogProc procedure;
  std::string title;  // empty: the resource's caption
};

struct Sheet {
  std::string caption;
  std::vector<SheetPage> pages;
  int page = 0;  // the one to begin with; afterwards the one that showed last
  bool hasApply = true;
  bool hasHelp = true;
  // Lets the user reach other windows (toolbars that are customised) while the sheet runs.
  bool blocksOtherWindows = true;
};

// The sheet's own controls, beside kIdOk, kIdCancel and kIdHelp.
constexpr int kIdApply = 0x3021;
constexpr int kIdSheetTabs = 0x3020;

// kIdOk, kIdCancel, or kDialogFailed when no page can be made. A page whose resource is missing is left out.
DESK_EXPORT int Sheet_Run(Sheet* sheet, ZWND owner);
// Apply is enabled while any page has changes. Applying clears them.
DESK_EXPORT void Sheet_SetChanged(ZWND page, bool changed = true);
DESK_EXPORT ZWND Sheet_GetFromPage(ZWND page);
DESK_EXPORT ZWND Sheet_CurrentPage(ZWND sheet);
// As a click on its tab. False when the page that shows refuses.
DESK_EXPORT bool Sheet_SelectPage(ZWND sheet, int index);

}  // namespace desk
