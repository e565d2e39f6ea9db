#pragma once

#include "controls/queries/map_nodes.h"

namespace controls {

// Registers the class of the query map, until the library stops.
void StartQueryMap();

// For a map without a binder: it keeps these nodes, whose texts are labels, until it gets others.
void ShowMapNodes(ZWND map, MapNodes nodes);

}  // namespace controls
