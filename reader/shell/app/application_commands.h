// The frame's own commands for files, windows, customization and help.
#pragma once

namespace reader::shell {

bool App_RegisterCommands();

// Displays the Welcome dialog, and then does what the user has chosen there. If the user has turned this
// dialog off, it only appears if `evenIfTurnedOff` is true.
void Frame_ShowWelcomeDialog(bool evenIfTurnedOff);
// Closes the Welcome dialog if it is open.
void Frame_CloseWelcomeDialog();

}  // namespace reader::shell
