// Dispatches commands, keys, idle time and posted requests to the code that handles them.
#pragma once

#include <string>

#include "manager/tav.h"
#include "platform/desk/keys.h"
#include "uikit/commands/command_manager.h"

namespace reader::shell {

// For Undo, Cut, Copy and Paste, returns the text field that has the focus, such as the search box. Returns
// null for any other command, or if no text field has the focus.
ZWND Frame_GetFieldForCommand(uint32_t commandId);
// Returns the state that menus and toolbars display for the command. `control` is the toolbar control of the
// command, or null if it has none.
uikit::CommandState Frame_GetCommandState(uint32_t commandId, ZWND control = nullptr);

// Executes the command. If it fails, displays the error message.
void Frame_OnCommand(uint32_t commandId, ZWND control, uint32_t notificationCode);
// Returns true if the key has started a command or opened the help.
bool PreTranslate(ZWND target, desk::Keystroke stroke);
// Uses the idle time of the main loop. Carries out one posted request. If there is no request, updates the
// toolbars and the views. Returns true if there is more to do.
bool Frame_IdleProc();
// The ID of the timer that wakes up the main loop when the toolbars are due for an update. `Frame_IdleProc`
// then updates them.
constexpr uintptr_t kToolBarTimer = 11;
void Frame_UpdateToolBars();

// Reports whether all infobases can be closed. If necessary, asks the user to save changes, but only once for
// each infobase.
bool Frame_CanClose();
// Opens an infobase that the user has chosen in a new view. The help viewer instead hands it over to the
// reader, and starts the reader if it isn't running. The help viewer has no toolbars for editing, and closes
// its infobases when it shows another help topic or exits. `options` can be null.
bool Frame_OpenInfobase(const std::string& locator, tagTAVOPENOPTIONSA* options = nullptr);
// Opens an infobase in a new view. If this fails, displays the error message.
void Frame_OpenOrShowError(const std::string& locator);
// Displays the current error message, unless it is empty.
void Frame_ShowError();

}  // namespace reader::shell
