// Functions for containers, which are small blocks of bytes that are stored under an ID. Further functions,
// such as `CreateContainer`, are in `CInfobase`.
#pragma once

#include "engine/model/infobase.h"

namespace engine {

// Does nothing if there is no container with this ID.
void RemoveContainer(CInfobase& infobase, const STAVID& id);

// If only the master of a shadow contains this container, copies it to the shadow. Later changes to the
// master's container then no longer affect the shadow.
void CopyContainerFromMaster(CInfobase& infobase, const STAVID& id);

}  // namespace engine
