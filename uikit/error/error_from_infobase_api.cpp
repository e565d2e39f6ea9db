#include "manager/tav.h"
#include "uikit/error/current_error.h"

namespace uikit {

int32_t Brevio_XvtTavError(int32_t code) {
  Brevio_SetError(Tav_GetErrorA());
  return code;
}

}  // namespace uikit
