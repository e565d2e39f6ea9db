#pragma once

#include "platform/desk/types.h"

namespace desk {

// For a window that is about to go.
void RemoveFocusFrom(ZWND window);

}  // namespace desk
