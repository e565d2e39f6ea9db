// A program's main window: menu bar (menu.h), status bar, and an area of child windows.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/desk/types.h"

namespace desk {

// --- The frame ---

// Makes it, still hidden. The procedure hears WM_CREATE (-1 fails), WM_SIZE whenever `Mdi_Area` has changed,
// WM_CLOSE (`Wnd_Default` destroys it), WM_COMMAND from the menu bar, WM_MOVE, WM_ACTIVATE, WM_SETFOCUS,
// WM_DROPFILES, WM_SYSCOLORCHANGE, timers, WM_DESTROY, and what is sent or posted. Null without a display.
DESK_EXPORT ZWND Mdi_CreateFrame(std::string_view className, std::string_view title, ZWNDPROC procedure);
// What menu bar and status bar leave of the frame, in the coordinates of its children. The owner shares it
// out between its bars and the client, with `Wnd_Move`.
DESK_EXPORT ZRECT Mdi_AvailableArea(ZWND frame);
// The window that holds the child windows. It fills the area until WM_SIZE places it otherwise.
DESK_EXPORT ZWND Mdi_Client(ZWND frame);
// `Wnd_IgnoreInput` for the client or a tool window, while a click or a key there leads to the one above it.
DESK_EXPORT void Wnd_RedirectInput(ZWND window, ZWND target);

enum class WindowState { kNormal, kMinimized, kMaximized };
// These serve the frame and its child windows. Setting a state shows the window.
DESK_EXPORT WindowState Mdi_State(ZWND window);
DESK_EXPORT void Mdi_SetState(ZWND window, WindowState state);
// The place that it has when neither minimised nor maximised: on the screen, or within the client. A frame is
// brought onto a screen that exists.
DESK_EXPORT ZRECT Mdi_NormalRect(ZWND window);
DESK_EXPORT void Mdi_SetNormalRect(ZWND window, const ZRECT& rect);

// --- Child windows ---

constexpr uint32_t WM_MDIACTIVATE = 0x0222;

// Makes an own window of a registered class inside a child frame, shows and activates it; an empty place is
// the toolkit's choice. `Wnd_SetText` sets its title, `Wnd_Destroy` removes it with its frame. It also hears
//   WM_CLOSE        its close box or Ctrl+F4; `Wnd_Default` destroys it
//   WM_MDIACTIVATE  with the child that loses the activation (wparam) and the one that gets it (lparam),
//   either
//                   of which may be null. Both hear it; a dying child does through `Mdi_DestroyChild` only.
DESK_EXPORT ZWND Mdi_CreateChild(ZWND frame, std::string_view className, std::string_view title,
                                 const ZRECT& rect, bool maximized, void* parameter);
DESK_EXPORT void Mdi_DestroyChild(ZWND child);
// The file that it shows, by which the list of windows tells it from others of the same title.
DESK_EXPORT void Mdi_SetFile(ZWND child, std::string_view path);
// Null when there is none. It stays the active one while another program has the focus.
DESK_EXPORT ZWND Mdi_ActiveChild(ZWND frame);
DESK_EXPORT void Mdi_Activate(ZWND child);
DESK_EXPORT void Mdi_ActivateNext(ZWND frame);
DESK_EXPORT void Mdi_ActivatePrevious(ZWND frame);
// The topmost first.
DESK_EXPORT std::vector<ZWND> Mdi_Children(ZWND frame);
// The height of a child's title bar with its border: one step of a cascade.
DESK_EXPORT int Mdi_CascadeStep(ZWND frame);

enum class Arrangement { kCascade, kStacked, kSideBySide, kIcons };
DESK_EXPORT void Mdi_Arrange(ZWND frame, Arrangement arrangement);

// --- The status bar ---

// A frame starts without one.
DESK_EXPORT void Status_Show(ZWND frame, bool shown);
// Null while it is hidden. A child of it can cover it, to show progress.
DESK_EXPORT ZWND Status_Window(ZWND frame);
// Each part is as wide as its text; the last takes the rest, and is shortened.
DESK_EXPORT void Status_SetParts(ZWND frame, const std::vector<std::string>& texts);
DESK_EXPORT std::vector<std::string> Status_Parts(ZWND frame);
// One text in the place of the parts, until it is ended.
DESK_EXPORT void Status_ShowMessage(ZWND frame, std::string_view text);
DESK_EXPORT void Status_ClearMessage(ZWND frame);

}  // namespace desk
