// The reader's file types in the settings, where the other programs find it. The desktop's own choice of a
// program is never touched.
#pragma once

namespace reader::shell {

// Writes what differs: to the installation's root where it can, else to the user's.
bool Brevio_DoRegServer();
// Also removes the settings of the reader and of the help reader.
void Brevio_DoUnRegServer();

}  // namespace reader::shell
