// The entries that the reader itself adds to the history of a view and to its list for Go Back and Go
// Forward. Extensions can add other entries.
#pragma once

#include <memory>

#include "reader/view/history/navigation_history.h"
#include "reader/view/infobase_view.h"

namespace reader {

// Returns null if the window isn't a view. Callers must keep the pointer while they use the lists, because
// following an entry may close the view.
std::shared_ptr<NavigationHistory> GetNavigationHistory(ZWND view);

}  // namespace reader
