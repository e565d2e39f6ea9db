// Saves and restores which records belong to checked branches of the contents. Only the headings where this
// changes are saved. The result doesn't depend on which headings a page currently shows.
#pragma once

#include <span>
#include <vector>

#include "controls/contents.h"

namespace controls {

// Returns the headings that are checked although the heading above them isn't, or the other way round, in the
// order of the text. All functions in this file throw if the manager fails.
std::vector<tagTOCCHECK> ReadChecks(tagTAVBINDER* binder);
// Restores this state, and ignores headings that no longer exist.
void ApplyChecks(tagTAVBINDER* binder, std::span<const tagTOCCHECK> changes);
// Reports whether any record is checked.
bool HasChecks(tagTAVBINDER* binder);

}  // namespace controls
