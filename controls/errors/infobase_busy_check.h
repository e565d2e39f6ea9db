// Checks whether an infobase can be read at the moment.
#pragma once

#include "manager/tav.h"

namespace controls {

// Returns false while the infobase is being saved or indexed. Windows may have to paint in the meantime. They
// then show what they have already loaded, and apply pending changes later.
bool CanReadInfobase(tagTAV* infobase);

}  // namespace controls
