// In other libraries, these functions add the library to the settings, so that programs can find it. The
// manager needs no entry there, because programs link to it directly.
#include "manager/tav.h"

extern "C" {

TAV_EXPORT int32_t DllRegisterServer(void);
TAV_EXPORT int32_t DllUnregisterServer(void);

int32_t DllRegisterServer(void) {
  return 0;
}
int32_t DllUnregisterServer(void) {
  return 0;
}
}
