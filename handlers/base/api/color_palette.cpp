#include "uikit/base/obj.h"

// Returns no palette, because modern screens don't need one.
int32_t Obj_GetPalette(tagOBJECT*, void** palette) {
  *palette = nullptr;
  return 0;
}
