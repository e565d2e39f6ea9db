// Asks for the current password of an infobase, and twice for a new one. Only checks whether the two new
// passwords are the same.
#pragma once

#include <cstddef>

#include "platform/desk/types.h"

namespace reader {

// Both buffers have `size` bytes, and the caller must erase the passwords in them. If the user cancels,
// returns false and doesn't change the buffers.
bool ChangePasswordDialog(ZWND parent, char* oldPhrase, char* newPhrase, size_t size);

}  // namespace reader
