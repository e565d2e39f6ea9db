#include "platform/desk/common_dialogs.h"
#include "uikit/error/current_error.h"

namespace uikit {

int Brevio_ErrorMessageBox(ZWND owner, std::optional<uint32_t> style) {
  const std::string text = Brevio_GetError();  // what runs behind the box may set another
  const uint32_t usual = Brevio_IsFault() ? desk::kIconStop : desk::kIconInformation;
  return desk::Dlg_MessageBox(owner, text, Brevio_GetTitle(), style.value_or(usual));
}

}  // namespace uikit
