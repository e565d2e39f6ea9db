// Asks for the current password of an infobase, and twice for a new one. The dialog only checks that the user
// has typed the same new password twice. The caller must check the current password.
#pragma once

#include <cstddef>

#include "platform/desk/types.h"

namespace reader {

// Both buffers have `size` bytes, and the caller must erase the passwords in them. If the user cancels,
// returns false and doesn't change the buffers.
bool ChangePasswordDialog(ZWND parent, char* oldPhrase, char* newPhrase, size_t size);

}  // namespace reader
