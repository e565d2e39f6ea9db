// Finds pictures and embedded objects that an import has stored together with a document, and that nothing in
// the infobase uses anymore. If a confidential document is deleted, its pictures would otherwise remain in
// the infobase, and everybody could still open them.
#pragma once

#include <set>

#include "engine/maintenance/optimization_progress.h"
#include "engine/model/infobase.h"

namespace engine {

// Returns the IDs of these pictures and of their properties. A picture is used if it is displayed in a
// record, popup, note, page header or page footer, as wallpaper or as title page, or if a link leads to it.
// If any of these can't be read, all pictures count as used. The infobase must not have unsaved changes.
// Calls `progress` repeatedly, so that the user can cancel.
std::set<STAVID> FindUnusedPictures(CInfobase& infobase, OptimizationProgress& progress);

}  // namespace engine
