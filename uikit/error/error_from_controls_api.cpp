#include "uikit/error/current_error.h"

// The controls library is in a higher layer, so its header can't be included here. Only programs that link
// the controls library can call the function below.
extern "C" const char* ZrCtrl_GetErrorA();

namespace uikit {

int32_t Brevio_XvtBrixaCtlError(int32_t code) {
  Brevio_SetError(ZrCtrl_GetErrorA());
  return code;
}

}  // namespace uikit
