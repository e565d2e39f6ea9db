// Saves and restores which branches of the table of contents are checked. Only the headings whose state
// differs from that of their parent heading are saved. The result doesn't depend on which headings a page
// currently shows.
#pragma once

#include <span>
#include <vector>

#include "controls/contents.h"

namespace controls {

// Returns the headings whose check box differs from that of their parent heading, in the order of the text.
// All functions in this file throw if the manager fails.
std::vector<tagTOCCHECK> ReadChecks(tagTAVBINDER* binder);
// Restores the state that `ReadChecks` has returned. Headings that no longer exist are ignored.
void ApplyChecks(tagTAVBINDER* binder, std::span<const tagTOCCHECK> changes);
// Reports whether any record is in a checked branch.
bool HasChecks(tagTAVBINDER* binder);

}  // namespace controls
