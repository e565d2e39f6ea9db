#include "controls/errors/infobase_access.h"

namespace controls {

// Asks for the options, because the manager answers many other questions without the engine.
bool CanReadInfobase(tagTAV* infobase) {
  return Tav_GetOptionsA(infobase, nullptr, nullptr) != TAV_REFUSED;
}

}  // namespace controls
