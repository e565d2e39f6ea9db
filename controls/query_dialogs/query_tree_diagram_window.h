#pragma once

#include "controls/queries/query_tree_diagram.h"

namespace controls {

// Registers the window class of the query map. The class is unregistered when the library stops.
void StartQueryMap();

// Shows these nodes in a map that has no binder. Their texts must already be translated for the user.
void ShowMapNodes(ZWND map, MapNodes nodes);

}  // namespace controls
