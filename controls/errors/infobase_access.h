// Whether an infobase can be read just now.
#pragma once

#include "manager/tav.h"

namespace controls {

// While it is being saved or indexed it refuses everybody, but windows paint meanwhile. They go on showing
// what they have, and keep their news for later.
bool CanReadInfobase(tagTAV* infobase);

}  // namespace controls
