#include "platform/desk/common_dialogs.h"
#include "uikit/error/current_error.h"

namespace uikit {

int Brevio_ErrorMessageBox(ZWND owner, uint32_t style) {
  // Copy the text, because code that runs while the message box is open may set another error.
  const std::string text = Brevio_GetError();
  const uint32_t shown = Brevio_IsCurrentErrorFault() ? style : desk::kIconInformation;
  return desk::Dlg_MessageBox(owner, text, Brevio_GetTitle(), shown);
}

}  // namespace uikit
