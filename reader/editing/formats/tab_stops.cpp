#include "reader/editing/formats/tab_stops.h"

#include <algorithm>

namespace reader {

std::vector<tagTAVTAB> GetTabStops(const tagTAVPARA& format) {
  if (!(format.mask & TAVPARA_TABS)) return {};
  std::vector<tagTAVTAB> stops(format.tabs,
                               format.tabs + std::min<uint32_t>(format.tabCount, TAVPARA_MAX_TABS));
  std::ranges::stable_sort(stops, {}, &tagTAVTAB::position);
  return stops;
}

void SetTabStops(const std::vector<tagTAVTAB>& stops, tagTAVPARA* format) {
  format->tabCount = std::min<uint32_t>(stops.size(), TAVPARA_MAX_TABS);
  std::ranges::fill(format->tabs, tagTAVTAB{});
  std::copy_n(stops.begin(), format->tabCount, format->tabs);
}

SetTabStopResult SetTabStop(std::vector<tagTAVTAB>* stops, const tagTAVTAB& stop) {
  const auto existing = std::ranges::lower_bound(*stops, stop.position, {}, &tagTAVTAB::position);
  if (existing != stops->end() && existing->position == stop.position) {
    if (existing->kind == stop.kind) return SetTabStopResult::kAlreadyExists;
    *existing = stop;
  } else {
    if (stops->size() >= TAVPARA_MAX_TABS) return SetTabStopResult::kTooMany;
    stops->insert(existing, stop);
  }
  return SetTabStopResult::kSet;
}

}  // namespace reader
