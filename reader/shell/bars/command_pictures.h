// The pictures of commands. The reader's own come from the desktop's icon theme.
#pragma once

#include <cstdint>

#include "platform/desk/picture.h"

namespace reader::shell {

// Empty when the command has none.
desk::Picture GetCommandPicture(uint32_t id);
// For a button: the initials of its name then.
desk::Picture GetButtonPicture(uint32_t id);

}  // namespace reader::shell
