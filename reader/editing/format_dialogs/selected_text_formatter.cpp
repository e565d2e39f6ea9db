/*
 * Turns a setter's result code into the success value of a page; the message text is the library's
 * current error, so call this directly after the setter.
 */
#include "reader/editing/format_dialogs/selected_text_formatter.h"

#include "platform/desk/common_dialogs.h"
#include "reader/editing/format_dialogs/sheets.enu.h"
#include "uikit/error/current_error.h"

namespace reader {

bool CheckFormatResult(int32_t resultCode, ZWND page, uint32_t captionId) {
  if (resultCode == 0) return true;
  desk::Dlg_MessageBox(page, uikit::FormatResourceString(msg::kCannotChangeFormatting, {ZrCtrl_GetErrorA()}),
                       uikit::FormatResourceString(captionId), desk::kIconWarning);
  return false;
}

}  // namespace reader
