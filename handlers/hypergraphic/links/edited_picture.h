// What the handler lends to the editor, which lies in the painting library. Nothing here throws.
#pragma once

#include <functional>

#include "handlers/hypergraphic/links/link.h"

namespace handlers::hgx {

struct EditedPicture {
  tagTAV* infobase;
  std::string name;
  ZSIZE size;   // in pixels, as it is shown
  Links links;  // in relative units
  std::function<void(ZDC surface, ZPOINT corner, const ZRECT& area)> paint;
  std::function<bool()> isOutdated;  // another user has saved its links since they were read or saved here
  std::function<std::optional<std::string>(const Links& links)> save;  // answers why it failed
  intptr_t (*reader)(int32_t request, ...);  // its KxMsgProc; null in other programs
};

}  // namespace handlers::hgx
