// The field for lengths: `length 100` in a dialog's resource. It takes all units, percent, plain numbers and
// "Auto" (uikit/base/lengths.h), steps by arrows, keys and wheel, and can be empty, which says that nothing
// is given or that a selection differs. It starts so. Typing and stepping report desk::kChanged.
#pragma once

#include <cstdint>
#include <functional>
#include <limits>
#include <optional>

#include "platform/desk/types.h"
#include "uikit/base/lengths.h"

namespace uikit {

// Makes the class known to dialogs. `CZRDialog` does that itself.
void Length_Register();

struct LengthSetup {
  int32_t unit = kUnitInch;  // in which values are shown, and numbers without a suffix are meant
  // The range holds for steps. What is typed is given as it is, for the owner to cut or refuse.
  int32_t min = std::numeric_limits<int32_t>::min();
  int32_t max = std::numeric_limits<int32_t>::max();
  int32_t step = 1;
  bool zeroIsAuto = false;
  bool negativeIsPercent = false;
  // Not 0: the field holds a bare number with two decimals, such as a count of lines, and its value is that
  // number times this.
  int32_t scale = 0;
  // In the place of step and range: the value after one step up (1) or down (-1).
  std::function<int32_t(int32_t value, int direction)> stepper;
};
void Length_Setup(ZWND dialog, int id, LengthSetup setup);

// Nothing empties the field. The value stays exact, whatever the text shows, until the user changes that;
// `desk::Dlg_IsModified` tells.
void Length_Set(ZWND dialog, int id, std::optional<int32_t> value);
std::optional<int32_t> Length_Get(ZWND dialog, int id);
// The same, cut to the range.
std::optional<int32_t> Length_GetInRange(ZWND dialog, int id);

// For length fields and plain ones alike. Whole numbers are `desk::Dlg_Int` and `desk::Dlg_SetInt`.
std::optional<int32_t> GetDlgItemTwips(ZWND dialog, int id, int32_t unit);
void SetDlgItemTwips(ZWND dialog, int id, int32_t twips, int32_t unit);

}  // namespace uikit
