// The pictures for commands. The reader's own commands use the desktop's icon theme. The pictures for an
// extension's commands come from its library.
#pragma once

#include <cstdint>

#include "platform/desk/picture.h"

namespace reader::shell {

// Returns an empty picture if the command has none.
desk::Picture GetCommandPicture(uint32_t id);
// Returns the picture for a toolbar button. If the command has no picture, the button shows the initials of
// its name.
desk::Picture GetButtonPicture(uint32_t id);

}  // namespace reader::shell
