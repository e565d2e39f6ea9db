// Registers the file types of the reader in the suite's own settings, where the other programs look for them.
// This has no effect on the program with which the desktop opens these files.
#pragma once

namespace reader::shell {

// Adds or updates the entries that are missing or different. If possible, stores them in the settings of the
// installation, otherwise in those of the user.
bool Brevio_DoRegServer();
// Removes the file types, and all settings of the reader and the help viewer.
void Brevio_DoUnRegServer();

}  // namespace reader::shell
