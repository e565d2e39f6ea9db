// The ruler's look.
#pragma once

#include "controls/ruler/model.h"

namespace controls::ruler {

// With `showsDistances`, those between the marks take the place of the scale.
void Paint(ZDC surface, const Model& model, bool showsDistances);

}  // namespace controls::ruler
