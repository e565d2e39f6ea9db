// Registers the reader's file types in the suite's own settings, where the other programs look for them. This
// doesn't change which program the desktop uses to open these files.
#pragma once

namespace reader::shell {

// Registers the file types. Adds missing entries, and overwrites existing entries that have a different
// value. Stores them in the installation's settings if possible, otherwise in the user's settings.
bool Brevio_DoRegServer();
// Removes the file types, and the settings of the reader and the help viewer. Keeps the installation's lists
// of extensions and query components.
void Brevio_DoUnRegServer();

}  // namespace reader::shell
