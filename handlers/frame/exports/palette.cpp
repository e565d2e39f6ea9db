#include "uikit/base/obj.h"

// Modern screens don't use palettes.
int32_t Obj_GetPalette(tagOBJECT*, void** palette) {
  *palette = nullptr;
  return 0;
}
