// An input field for lengths, which dialog resources declare as `length 100`. It accepts all units,
// percentages, plain numbers and "Auto" (uikit/base/measurement_formatting.h). Its value can be changed with
// the arrow buttons, the arrow keys and the mouse wheel. The field is empty at first, which means that no
// value is set or that the selected items have different values. Typing and stepping send the notification
// desk::kChanged.
#pragma once

#include <cstdint>
#include <functional>
#include <limits>
#include <optional>

#include "platform/desk/types.h"
#include "uikit/base/measurement_formatting.h"

namespace uikit {

// Registers the field's window class, so that dialogs can use it. `CZRDialog` does this automatically.
void Length_Register();

struct LengthSetup {
  int32_t unit = kUnitInch;  // unit for displayed values and for typed numbers without a unit
  // `min` and `max` limit the value only when the user changes it in steps, for example with the arrow keys.
  // A typed value is returned as it is, so that the dialog can limit or reject it.
  int32_t min = std::numeric_limits<int32_t>::min();
  int32_t max = std::numeric_limits<int32_t>::max();
  int32_t step = 1;
  bool zeroIsAuto = false;
  bool negativeIsPercent = false;
  // If this isn't 0, the field shows a plain number with two decimals, such as a number of lines. The field's
  // value is that number multiplied by `scale`.
  int32_t scale = 0;
  // Returns the value after one step up (1) or down (-1). If this is set, `min`, `max` and `step` aren't used
  // for steps.
  std::function<int32_t(int32_t value, int direction)> stepper;
};
void Length_SetupField(ZWND dialog, int fieldId, LengthSetup setup);

// Sets the value, or clears the field if `twips` has no value. Until the user edits the text,
// `Length_GetValue` returns exactly the value that was set, even if the displayed text is rounded. To find
// out whether the text has been edited, call `desk::Dlg_IsTextModified`.
void Length_SetValue(ZWND dialog, int fieldId, std::optional<int32_t> twips);
std::optional<int32_t> Length_GetValue(ZWND dialog, int fieldId);
// Returns the value, limited to the field's range.
std::optional<int32_t> Length_GetValueInRange(ZWND dialog, int fieldId);

// These functions also work with ordinary text fields. For integers, use `desk::Dlg_GetInt` and
// `desk::Dlg_SetInt`.
std::optional<int32_t> GetDlgItemTwips(ZWND dialog, int fieldId, int32_t unit);
void SetDlgItemTwips(ZWND dialog, int fieldId, int32_t twips, int32_t unit);

}  // namespace uikit
