// The frame's own commands: files, windows, customizing and help.
#pragma once

namespace reader::shell {

bool App_RegisterCommands();

// Unless it is `asked` for, only while the user wants it at the start. Then does what was chosen.
void Frame_ShowWelcomeDialog(bool force);
// Ends it when it shows.
void Frame_CancelWelcomeDialog();

}  // namespace reader::shell
