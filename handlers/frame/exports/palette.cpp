#include "uikit/base/obj.h"

// No screen needs one any more.
int32_t Obj_GetPalette(tagOBJECT*, void** palette) {
  *palette = nullptr;
  return 0;
}
