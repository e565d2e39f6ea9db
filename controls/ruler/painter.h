#pragma once

#include "controls/ruler/model.h"

namespace controls::ruler {

// Paints the ruler. If `showsDistances` is set, it shows the distances between the marks instead of the
// scale.
void PaintRuler(ZDC surface, const RulerModel& model, bool showsDistances);

}  // namespace controls::ruler
