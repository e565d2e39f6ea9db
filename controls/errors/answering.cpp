#include "controls/errors/answering.h"

namespace controls {

// The manager has the answers to many other questions itself.
bool IsAnswering(tagTAV* infobase) {
  return Tav_GetOptionsA(infobase, nullptr, nullptr) != TAV_REFUSED;
}

}  // namespace controls
