// Further operations on containers (`CInfobase::CreateContainer`).
#pragma once

#include "engine/model/infobase.h"

namespace engine {

// Does nothing if there is no container with this ID.
void RemoveContainer(CInfobase& infobase, const STAVID& id);

// In a shadow, copies a container that only the master contains. Later changes in the master then no longer
// affect the shadow.
void CopyContainerFromMaster(CInfobase& infobase, const STAVID& id);

}  // namespace engine
