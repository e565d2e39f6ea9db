// Functions that the frame provides to its views. The frame is the reader's main window, and a view is a
// window inside the frame that displays an infobase. Views also use the command manager, the current error
// message and the progress dialog in uikit/.
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "manager/tav.h"
#include "platform/desk/font.h"
#include "platform/desk/keys.h"
#include "platform/desk/messages.h"
#include "platform/desk/picture.h"
#include "reader/shell/command_ids.h"
#include "reader/shell/menus.h"

namespace reader {

// --- The program ---

extern tagTAVSESSION* g_pSession;
extern bool g_bBrixaHelp;  // true if the program runs as the help viewer

uint32_t Brevio_GetLocale();
// Returns the arguments as one string. Arguments that contain blanks are in quotes.
const std::string& Brevio_GetCmdLine();

// --- Messages ---

// The frame sends these messages to its views:
//
//   FM_QUERYENDSESSION  Returns nonzero if all views of the infobase can be closed. The view may ask the user
//                       to save changes.
//   FM_ACTIVATEDOC      The view has been activated (wparam is 1) or deactivated (0).
//   FM_ACTIVATEAPP      The program has been activated (wparam is 1) or deactivated (0).
//   FM_IDLE             The program is idle. Returns nonzero if the view has more work to do.
//   FM_WININICHANGE     The desktop settings, such as the colors, have changed.
//   FM_GETMENU          Returns the `tagPZRMENU*` for the menu bar. The frame also handles this message.
//   FM_STATUSBAR        The status bar is visible again.
constexpr uint32_t FM_QUERYENDSESSION = desk::WM_USER + 102;
constexpr uint32_t FM_ACTIVATEDOC = desk::WM_USER + 105;
constexpr uint32_t FM_ACTIVATEAPP = desk::WM_USER + 106;
constexpr uint32_t FM_IDLE = desk::WM_USER + 109;
constexpr uint32_t FM_WININICHANGE = desk::WM_USER + 110;
constexpr uint32_t FM_GETMENU = desk::WM_USER + 116;
constexpr uint32_t FM_STATUSBAR = desk::WM_USER + 118;
// Sent to the frame when the active view has a different menu than before, so that the menu bar is updated.
constexpr uint32_t FM_UPDATEUI = desk::WM_USER + 115;

// --- The views' windows ---

// Returns the active view, or the frame if no view is active.
ZWND ViewSite_GetActiveView();
// Sets the active view and updates the menu bar. Call this function again whenever the view would return a
// different menu for FM_GETMENU.
void ViewSite_SetActiveView(ZWND window);
// Creates a view window, displays and activates it, and gives it the focus. Its window procedure receives
// `createParam` in `desk::WindowSpec::param` with the message WM_CREATE. If the procedure returns -1 for this
// message, returns null.
ZWND ViewSite_CreateMDIChild(std::string_view className, std::string_view title, void* createParam);
void ViewSite_DestroyMDIChild(ZWND view);
// The window procedure of a view must call this function instead of `Wnd_CallDefault`. This function also
// sends FM_ACTIVATEDOC to the view.
intptr_t ViewSite_DefMDIChildProc(ZWND view, uint32_t message, uintptr_t wparam, intptr_t lparam);
// Returns all open views, starting with the topmost one.
std::vector<ZWND> ViewSite_GetViews();

// --- The frame ---

// Returns the main window, or null before it has been created and after it has been destroyed. To start a
// command, send WM_COMMAND with the ID of the command to this window. Toolbar controls do this, too.
ZWND Frame_GetWindow();
// Returns null while the status bar is hidden. To fill the status bar, pass the frame to
// `desk::Status_SetParts`.
ZWND Frame_GetStatusBar();
void Frame_ShowStatusBar(bool show);
desk::Font Frame_GetToolbarFont();

// Shows a context menu with the current captions, shortcuts, pictures and states of its commands. If the user
// chooses a command, WM_COMMAND is posted to the frame.
void Frame_ShowContextMenu(const tagPZRMENU& menu, ZPOINT screenPoint);
// Returns true while the frame asks for the state of a command that it displays in a menu or on a toolbar.
// During this time, each command that acts on the view must report whether it would be enabled if the view
// had the focus. When the user chooses such a command, the view receives the focus.
bool Frame_IsOfferingCommands();
// Notifies every toolbar control that a different infobase has become active. `infobase` is null if no view
// is active.
void Frame_ResetToolBarControls(tagTAV* infobase);
// Returns an empty picture if the command has none.
desk::Picture Frame_GetCommandPicture(uint32_t id);
// Returns the command that is assigned to a key, or 0 if there is none. Dialogs use this function because
// keyboard shortcuts don't start commands while a dialog has the focus.
uint32_t Frame_GetCommandForKey(desk::Keystroke stroke);

// Calls `request` later from the main loop, once no long operation, dialog, menu or drag is in progress.
// Requests are carried out in the order in which they were posted.
void Frame_PostRequest(std::function<void()> request);

void Frame_AddToRecentFileList(std::string_view locator);

// Returns the folder in which file dialogs start. This is the folder that was last used since the program
// started, or the infobase directory if no folder has been used yet.
std::string Frame_GetCurrentDirectory();
void Frame_SetCurrentDirectory(std::string_view directory);

// --- Preferences ---

std::string Frame_GetInfobaseDirectory();
void Frame_SetInfobaseDirectory(std::string_view directory);
std::string Frame_GetWebBrowserPath();
void Frame_SetWebBrowserPath(std::string_view path);
bool Frame_GetWelcomeDialog();
void Frame_SetWelcomeDialog(bool show);
// Reports whether infobases that are opened through a link or the history replace the infobase in the current
// view. Otherwise, they open in a new view.
bool Frame_GetRecycleView();
void Frame_SetRecycleView(bool recycle);
ZSIZE Frame_GetQueryDialogSize();
void Frame_SetQueryDialogSize(ZSIZE size);
// Returns the name of the component that interprets queries in the Advanced Query dialog (see
// query/component.h), or an empty string if there is none.
std::string Frame_GetAdvancedQueryComponent();
void Frame_SetAdvancedQueryComponent(std::string_view name);
std::string Frame_GetNaturalLanguageQueryComponent();
void Frame_SetNaturalLanguageQueryComponent(std::string_view name);

}  // namespace reader
