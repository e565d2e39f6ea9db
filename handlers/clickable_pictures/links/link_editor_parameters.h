// The data and callbacks that the object handler passes to the link editor, which is in the painting library.
// The callbacks don't throw.
#pragma once

#include <functional>

#include "handlers/clickable_pictures/links/link.h"

namespace handlers::hgx {

struct LinkEditorParameters {
  tagTAV* infobase;
  std::string name;
  ZSIZE size;   // displayed size in pixels
  Links links;  // positions are relative to the size of the picture
  std::function<void(ZDC surface, ZPOINT corner, const ZRECT& area)> paint;
  // Reports whether another user has changed the links since the editor opened or last saved them.
  std::function<bool()> isOutdated;
  std::function<std::optional<std::string>(const Links& links)> save;  // returns an error message if it fails
  intptr_t (*reader)(int32_t request, ...);  // the reader's KxMsgProc; null in other programs
};

}  // namespace handlers::hgx
