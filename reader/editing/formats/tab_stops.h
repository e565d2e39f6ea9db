// The tab stops of a paragraph as a list, sorted by position.
#pragma once

#include <vector>

#include "common/txr.h"

namespace reader {

constexpr int32_t kTabAtCenter = 32766, kTabAtRightMargin = 32767;

// Returns an empty list if the format doesn't specify any tab stops.
std::vector<tagTAVTAB> GetTabStops(const tagTAVPARA& format);
void SetTabStops(const std::vector<tagTAVTAB>& stops, tagTAVPARA* format);

enum class SetTabStopResult { kSet, kAlreadyExists, kTooMany };
// Adds a tab stop, or replaces the one at the same position.
SetTabStopResult SetTabStop(std::vector<tagTAVTAB>* stops, const tagTAVTAB& stop);

}  // namespace reader
