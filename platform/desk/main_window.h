// The main window of a program. It has a menu bar (menu.h), a status bar, and an area for child windows.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/desk/types.h"

namespace desk {

// --- The frame ---

// Creates a main window, which is still hidden. Returns null if there is no display, or if the procedure
// returns -1 for WM_CREATE. The procedure also receives:
//
//   WM_SIZE     when the result of `Mdi_AvailableArea` has changed
//   WM_CLOSE    when the user closes the window; `Wnd_CallDefault` destroys it
//   WM_COMMAND  when the user chooses a command from the menu bar
//   WM_MOVE, WM_ACTIVATE, WM_SETFOCUS, WM_DROPFILES, WM_SYSCOLORCHANGE, WM_DESTROY, timers, and all messages
//   that are sent or posted to the window
DESK_EXPORT ZWND Mdi_CreateFrame(std::string_view className, std::string_view title, ZWNDPROC procedure);
// Returns the area that isn't covered by the menu bar and the status bar, in coordinates of the main window.
// The program uses `Wnd_Move` to arrange its toolbars and the client window in this area.
DESK_EXPORT ZRECT Mdi_AvailableArea(ZWND frame);
// Returns the client window, which contains all child windows. It fills the available area, unless the
// program moves it when it receives WM_SIZE.
DESK_EXPORT ZWND Mdi_ClientWindow(ZWND frame);
// Like `Wnd_IgnoreInput`, makes the client window or a tool window ignore input. But if the user clicks the
// window or presses a key there, `target` is activated and receives the key.
DESK_EXPORT void Wnd_RedirectInput(ZWND window, ZWND target);

enum class WindowState { kNormal, kMinimized, kMaximized };
// These functions work for the main window and for child windows. Setting a state also displays the window.
DESK_EXPORT WindowState Mdi_State(ZWND window);
DESK_EXPORT void Mdi_SetState(ZWND window, WindowState state);
// The position and size of a window when it is neither minimized nor maximized. They are relative to the
// screen or, for a child window, to the client window. A main window is moved and made smaller if necessary,
// so that it is completely on a screen.
DESK_EXPORT ZRECT Mdi_NormalRect(ZWND window);
DESK_EXPORT void Mdi_SetNormalRect(ZWND window, const ZRECT& rect);

// --- Child windows ---

constexpr uint32_t WM_MDIACTIVATE = 0x0222;

// Creates a child window of a registered class, and displays and activates it. It is placed inside the main
// window `frame`, and has its own border with a title bar. If `rect` is empty, the position and size are
// chosen automatically. `Wnd_SetText` sets the title, and `Wnd_Destroy` removes the window together with its
// border. In addition to the messages for any custom window, it receives:
//
//   WM_CLOSE        when the user clicks the close button or presses Ctrl+F4; `Wnd_CallDefault` destroys it
//   WM_MDIACTIVATE  when another child window becomes active. wparam is the window that was active before,
//                   and lparam the new one. Either can be null. Both windows receive the message, but a
//                   window that is being destroyed only does so if `Mdi_DestroyChild` was called
DESK_EXPORT ZWND Mdi_CreateChild(ZWND frame, std::string_view className, std::string_view title,
                                 const ZRECT& rect, bool maximized, void* parameter);
DESK_EXPORT void Mdi_DestroyChild(ZWND child);
// Sets the path of the file that a child window displays. If several windows have the same title, the names
// of their files are added to the list of windows in the menu.
DESK_EXPORT void Mdi_SetFile(ZWND child, std::string_view path);
// Returns null if there is no child window. The result doesn't change when another program receives the
// focus.
DESK_EXPORT ZWND Mdi_ActiveChild(ZWND frame);
DESK_EXPORT void Mdi_Activate(ZWND child);
DESK_EXPORT void Mdi_ActivateNext(ZWND frame);
DESK_EXPORT void Mdi_ActivatePrevious(ZWND frame);
// Returns all child windows, starting with the topmost one.
DESK_EXPORT std::vector<ZWND> Mdi_Children(ZWND frame);
// Returns the height of a child window's title bar, including its border. In a cascade, this is the distance
// between two windows.
DESK_EXPORT int Mdi_CascadeStep(ZWND frame);

enum class Arrangement { kCascade, kStacked, kSideBySide, kIcons };
DESK_EXPORT void Mdi_Arrange(ZWND frame, Arrangement arrangement);

// --- The status bar ---

// Shows or hides the status bar. A new main window has none until this function is called.
DESK_EXPORT void Status_Show(ZWND frame, bool shown);
// Returns null while the status bar is hidden. The program can place a child window over the status bar, for
// example to show progress.
DESK_EXPORT ZWND Status_Window(ZWND frame);
// Divides the status bar into parts, one for each text. Each part is as wide as its text. The last part uses
// the remaining width, and its text is shortened if necessary.
DESK_EXPORT void Status_SetParts(ZWND frame, const std::vector<std::string>& texts);
DESK_EXPORT std::vector<std::string> Status_Parts(ZWND frame);
// Displays a single text instead of the parts, until `Status_ClearMessage` is called.
DESK_EXPORT void Status_ShowMessage(ZWND frame, std::string_view text);
DESK_EXPORT void Status_ClearMessage(ZWND frame);

}  // namespace desk
