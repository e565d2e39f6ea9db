// The reader's own entries in a view's history and back-track list.
#pragma once

#include <memory>

#include "reader/view/trail/trail.h"
#include "reader/view/view.h"

namespace reader {

// Null for a window that is no view. Whoever walks it holds it, since a step may close the view.
std::shared_ptr<ViewTrail> GetViewTrail(ZWND view);

}  // namespace reader
