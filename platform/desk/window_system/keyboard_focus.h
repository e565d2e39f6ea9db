#pragma once

#include "platform/desk/types.h"

namespace desk {

// Must be called before a window is destroyed. Removes the focus if the window or something inside it has the
// focus.
void RemoveFocusFrom(ZWND window);

}  // namespace desk
