#include "controls/errors/infobase_access.h"

namespace controls {

// Tests this by reading the options, because that requires access to the engine. Many other functions of the
// manager succeed even without it.
bool CanReadInfobase(tagTAV* infobase) {
  return Tav_GetOptionsA(infobase, nullptr, nullptr) != TAV_REFUSED;
}

}  // namespace controls
