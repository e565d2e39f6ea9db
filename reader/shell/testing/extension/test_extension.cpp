// An extension that passes all notifications on to the test.
#include "uikit/extension/kx.h"

extern "C" {
KX_EXPORT KxEntryProc testEntry = nullptr;
}

intptr_t KxExtensionProc(uintptr_t instance, int32_t code, uintptr_t first, uintptr_t second) {
  return testEntry ? testEntry(instance, code, first, second) : 0;
}
