// Programs link directly to the manager, so there is nothing to register.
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
