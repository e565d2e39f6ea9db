// The tab stops of a paragraph as a list in the order of their positions.
#pragma once

#include <vector>

#include "common/txr.h"

namespace reader {

constexpr int32_t kTabAtCenter = 32766, kTabAtRightMargin = 32767;

// None when the format does not give them.
std::vector<tagTAVTAB> GetTabStops(const tagTAVPARA& format);
void SetTabStops(const std::vector<tagTAVTAB>& stops, tagTAVPARA* format);

enum class SetTabStopResult { kSet, kAlreadyExists, kTooMany };
// It replaces a stop at its position.
SetTabStopResult SetTabStop(std::vector<tagTAVTAB>* stops, const tagTAVTAB& stop);

}  // namespace reader
