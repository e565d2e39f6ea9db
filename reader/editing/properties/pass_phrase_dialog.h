// Asks for an infobase's pass phrase, and twice for a new one. It checks only that those two agree.
#pragma once

#include <cstddef>

#include "platform/desk/types.h"

namespace reader {

// Both buffers have `size` bytes, and are the caller's to wipe. False, and both untouched, when cancelled.
bool ChangePasswordDialog(ZWND parent, char* oldPhrase, char* newPhrase, size_t size);

}  // namespace reader
