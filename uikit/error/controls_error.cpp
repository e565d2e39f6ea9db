#include "uikit/error/current_error.h"

// The controls library stands above this room: only those who link it call the function below.
extern "C" const char* ZrCtrl_GetErrorA();

namespace uikit {

int32_t Brevio_XvtBrixaCtlError(int32_t code) {
  Brevio_SetError(ZrCtrl_GetErrorA());
  return code;
}

}  // namespace uikit
