// How commands, keys, idle time and requests reach those who deal with them.
#pragma once

#include <string>

#include "platform/desk/keys.h"

namespace reader::shell {

// An edit field that has the focus, such as the search box. Null when another window has it.
ZWND Frame_GetFocusedField();
// What Undo, Cut, Copy and Paste send to it; 0 for all other commands.
uint32_t Frame_GetEditMessage(uint32_t id);

// Runs the command, and shows its failure.
void Frame_OnCommand(uint32_t id, ZWND control, uint32_t code);
// True when the key has started a command, or help.
bool PreTranslate(ZWND target, desk::Keystroke stroke);
// Carries out a waiting request, or else brings toolbars and views up to date. True when more is to do.
bool Frame_IdleProc();
constexpr uintptr_t kToolBarTimer = 11;  // of the frame; it only has to wake the loop
void Frame_UpdateToolBars();

// Asks one view of each open infobase.
bool Frame_CanClose();
// In a new view; a failure is shown.
void Frame_OpenOrShowError(const std::string& locator);
// The current error, unless that is empty.
void Frame_ShowError();

}  // namespace reader::shell
