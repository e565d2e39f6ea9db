// Painting an object through a cache.
#pragma once

#include "handlers/painting.h"
#include "platform/desk/picture.h"

namespace handlers {

std::unique_ptr<View> MakeCachedView();

// On a transparent ground. Empty when there is no room for it. `patience` is that of `Draw_Metafile`.
desk::Picture DrawMetafile(std::string_view metafile, ZSIZE size, uint32_t timeLimit = 0);

}  // namespace handlers
