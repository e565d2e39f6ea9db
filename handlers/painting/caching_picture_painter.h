// Paints objects, and caches their pictures.
#pragma once

#include "handlers/picture_painting_interface.h"
#include "platform/desk/picture.h"

namespace handlers {

std::unique_ptr<View> MakeCachedView();

// Draws the metafile on a transparent background. Returns an empty picture if `size` is too large. If
// `timeLimit` milliseconds have passed, the rest of the metafile isn't drawn. 0 means that there is no limit.
desk::Picture DrawMetafile(std::string_view metafile, ZSIZE size, uint32_t timeLimit = 0);

}  // namespace handlers
