// More that definitions do with the blocks of bytes under their IDs.
#pragma once

#include "engine/model/infobase.h"

namespace engine {

// Nothing happens when there is none.
void RemoveContainer(CInfobase& infobase, const STAVID& id);

// A shadow gets a copy of its own of what it has seen in its master so far.
void CopyContainerFromMaster(CInfobase& infobase, const STAVID& id);

}  // namespace engine
