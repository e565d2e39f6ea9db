#include "uikit/base/obj.h"

// There is never a palette, because modern screens don't need one.
int32_t Obj_GetPalette(tagOBJECT*, void** palette) {
  *palette = nullptr;
  return 0;
}
