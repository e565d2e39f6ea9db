#include "controls/errors/infobase_busy_check.h"

namespace controls {

// Tries to read the options, because this requires access to the engine. Many other functions of the manager
// succeed even without this access.
bool CanReadInfobase(tagTAV* infobase) {
  return Tav_GetOptionsA(infobase, nullptr, nullptr) != TAV_REFUSED;
}

}  // namespace controls
