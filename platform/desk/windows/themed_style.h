// The desktop's style with the pictures of the icon theme. Without a desktop that brings its own, the
// toolkit's message boxes and file dialogs would show pictures of decades ago, which don't follow the
// palette.
#pragma once

#include "platform/desk/types.h"

namespace desk {

DESK_EXPORT void UseThemedStyle();

}  // namespace desk
