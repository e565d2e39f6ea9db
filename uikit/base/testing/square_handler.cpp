// An object handler for tests. Obj_Start fails while the environment variable HANDLER_REFUSES is set.
#include <cstdlib>

#include "uikit/base/obj.h"

struct tagOBJECT {};

namespace {
int32_t starts = 0;
}

int32_t Obj_Start(uint32_t) {
  return getenv("HANDLER_REFUSES") ? 1 : (++starts, 0);
}
void Obj_Stop() {
  --starts;
}
const char* Obj_GetErrorA() {
  return "100% refused";
}
int32_t Obj_Load(tagCLIENT*, tagTAV*, const tagTAVID*, ZDC, tagOBJECT** object) {
  *object = new tagOBJECT;
  return 0;
}
void Obj_Destroy(tagOBJECT* object) {
  delete object;
}
extern "C" OBJ_API int32_t Test_Starts() {
  return starts;
}
