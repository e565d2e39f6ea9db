// Which records of a binder lie in checked branches, said in few words and put back from them. Neither
// depends on what any page shows.
#pragma once

#include <span>
#include <vector>

#include "controls/contents.h"

namespace controls {

// The headings whose own record is checked while that of the heading above is not, or the other way round, in
// the order of the text. Both throw when the manager fails.
std::vector<tagTOCCHECK> ReadChecks(tagTAVBINDER* binder);
// Headings that are gone are passed over.
void ApplyChecks(tagTAVBINDER* binder, std::span<const tagTOCCHECK> changes);
// Whether any record is checked.
bool HasChecks(tagTAVBINDER* binder);

}  // namespace controls
