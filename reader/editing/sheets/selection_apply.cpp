/*
 * Turns the result code of a format setter into a yes or no, and shows the library's error text in
 * a warning box for a nonzero code.
 */
#include "reader/editing/sheets/selection_apply.h"

#include "platform/desk/common_dialogs.h"
#include "reader/editing/sheets/sheets.enu.h"
#include "uikit/error/current_error.h"

namespace reader {

bool FormatWasSet(int32_t code, ZWND page, uint32_t caption) {
  if (code == 0) return true;
  desk::Dlg_MessageBox(page, uikit::FormatString(msg::kCannotChangeFormatting, {ZrCtrl_GetErrorA()}),
                       uikit::FormatString(caption), desk::kIconWarning);
  return false;
}

}  // namespace reader
