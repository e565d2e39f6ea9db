// More functions for containers, which are small blocks of bytes that are stored under an ID. See also
// `CInfobase::CreateContainer`.
#pragma once

#include "engine/model/infobase.h"

namespace engine {

// Does nothing if there is no container with this ID.
void RemoveContainer(CInfobase& infobase, const STAVID& id);

// In a shadow, copies a container that only the master contains. Later changes in the master then no longer
// affect the shadow.
void CopyContainerFromMaster(CInfobase& infobase, const STAVID& id);

}  // namespace engine
