// Updates the index of an infobase.
#pragma once

#include "engine/model/service_registry.h"

namespace engine {

// Returns the service that updates the index. It registers itself with the infobase model if this component
// is part of the program.
//
// An update removes the terms of old texts from the index, and adds those of new and changed records. The
// result is stored in the working transaction. If the update fails or is canceled, its changes are undone. In
// an infobase that has never been saved, this is not possible, so the next update creates the entire index
// again.
IndexService& GetIndexService();

}  // namespace engine
