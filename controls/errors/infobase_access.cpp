#include "controls/errors/infobase_access.h"

namespace controls {

// Reads the options, because many other functions of the manager succeed without access to the engine.
bool CanReadInfobase(tagTAV* infobase) {
  return Tav_GetOptionsA(infobase, nullptr, nullptr) != TAV_REFUSED;
}

}  // namespace controls
