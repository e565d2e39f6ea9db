// What the frame gives its views. Besides, in uikit/: the command manager, the current error text with the
// program's title, and the progress dialog.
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
#include "reader/shell/commands.h"
#include "reader/shell/menus.h"

namespace reader {

// --- The program ---

extern tagTAVSESSION* g_pSession;
extern bool g_bBrixaHelp;  // it runs as the help reader

uint32_t Brevio_GetLocale();
// The arguments joined, those with blanks in quotes.
const std::string& Brevio_GetCmdLine();

// --- Messages to a view's window ---

constexpr uint32_t FM_QUERYENDSESSION = desk::WM_USER + 102;  // nonzero: it may close, with all its clones
constexpr uint32_t FM_ACTIVATEDOC = desk::WM_USER + 105;      // wparam: 1 or 0
constexpr uint32_t FM_ACTIVATEAPP = desk::WM_USER + 106;      // wparam: 1 or 0
constexpr uint32_t FM_IDLE = desk::WM_USER + 109;             // nonzero: it wants more time
constexpr uint32_t FM_WININICHANGE = desk::WM_USER + 110;     // the desktop's settings have changed
constexpr uint32_t FM_GETMENU = desk::WM_USER + 116;          // answers its `tagPZRMENU*`; the frame too
constexpr uint32_t FM_STATUSBAR = desk::WM_USER + 118;        // the status bar is shown again
// To the frame: the active view has another menu.
constexpr uint32_t FM_UPDATEUI = desk::WM_USER + 115;

// --- The views' windows ---

// The active view, or else the frame.
ZWND ViewSite_GetActiveView();
// Also shows that window's menu: call it again when the view's answer to FM_GETMENU has changed.
void ViewSite_SetActiveView(ZWND window);
// `value` is the `param` of WM_CREATE. It is shown, activated and has the focus. Null when it refuses.
ZWND ViewSite_CreateMDIChild(std::string_view className, std::string_view title, void* createParam);
void ViewSite_DestroyMDIChild(ZWND view);
// In the place of `Wnd_Default`. It sends FM_ACTIVATEDOC.
intptr_t ViewSite_DefMDIChildProc(ZWND view, uint32_t message, uintptr_t wparam, intptr_t lparam);
// All that are open, the topmost first.
std::vector<ZWND> ViewSite_GetViews();

// --- The frame ---

// It takes WM_COMMAND with a command's id, also from toolbar controls. Null before the start and after the
// end.
ZWND Frame_GetWindow();
// Null while it is hidden. Fill it with `desk::Status_SetParts` on the frame.
ZWND Frame_GetStatusBar();
void Frame_ShowStatusBar(bool show);
desk::Font Frame_GetToolbarFont();

// Shows a context menu with the commands' texts, keys, pictures and states, and posts the chosen command.
void Frame_TrackMenu(const tagPZRMENU& menu, ZPOINT screenPoint);
// True while a menu is prepared that leaves the focus in an edit field. Commands that do not act on the field
// then have the states that they would have with the focus in the view, which gets it when one is chosen.
bool Frame_MenuLeavesFocus();
// Tells every toolbar control the infobase of the active view, which may be null.
void Frame_ResetToolBarControls(tagTAV* infobase);
// Empty for a command without a picture.
desk::Picture Frame_GetCommandPicture(uint32_t id);
// The command that a key starts, for dialogs, where it starts none by itself. 0 when there is none.
uint32_t Frame_GetKeyCommand(desk::Keystroke stroke);

// Runs `request` from the main loop, in order, once no operation, dialog, menu or drag is under way.
void Frame_PostRequest(std::function<void()> request);

void Frame_AddToRecentFileList(std::string_view locator);

// Where file dialogs start: the folder that was used last in this run, at first the infobase directory.
std::string Frame_GetCurrentDirectory();
void Frame_SetCurrentDirectory(std::string_view directory);

// --- Preferences ---

std::string Frame_GetInfobaseDirectory();
void Frame_SetInfobaseDirectory(std::string_view directory);
std::string Frame_GetWebBrowserPath();
void Frame_SetWebBrowserPath(std::string_view path);
bool Frame_GetWelcomeDialog();
void Frame_SetWelcomeDialog(bool show);
// Whether links and the history show another infobase in the same view.
bool Frame_GetRecycleView();
void Frame_SetRecycleView(bool recycle);
ZSIZE Frame_GetQueryDialogSize();
void Frame_SetQueryDialogSize(ZSIZE size);
// Empty when there is none.
std::string Frame_GetAdvancedQueryComponent();
void Frame_SetAdvancedQueryComponent(std::string_view name);
std::string Frame_GetNaturalLanguageQueryComponent();
void Frame_SetNaturalLanguageQueryComponent(std::string_view name);

}  // namespace reader
