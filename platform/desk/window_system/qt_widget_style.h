// The desktop's widget style, but with the pictures of the icon theme. On desktops that don't have a style of
// their own, Qt's message boxes and file dialogs would otherwise show very old-fashioned pictures that don't
// adapt to the colors of the palette.
#pragma once

#include "platform/desk/types.h"

namespace desk {

DESK_EXPORT void UseThemedStyle();

}  // namespace desk
