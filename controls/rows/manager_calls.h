// The manager's calls with callbacks, for C++. Failures are thrown, also those of the callback.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "manager/tav.h"

namespace controls {

using TokenSink = std::function<void(uint32_t token, uintptr_t a, uintptr_t b)>;

inline const tagTAVID& GetTokenId(uintptr_t tokenValue) {
  return *reinterpret_cast<const tagTAVID*>(tokenValue);
}

tagTAVCOUNT GetPageCounts(tagTAVPAGE* page);
void ReadRecord(tagTAVPAGE* page, uint32_t index, const TokenSink& sink);
// Its index when the page shows the record.
std::optional<uint32_t> FindRecordIndex(tagTAVPAGE* page, const tagTAVID& record);
// From 1; a level that is gone counts as the top one.
uint32_t GetLevelDepth(tagTAVPAGE* page, const tagTAVID& level);

struct Heading {
  tagTAVID level, record;
  std::string text;
  bool operator==(const Heading&) const = default;
};
// From the top down. A heading is the last of its own.
std::vector<Heading> GetHeadingsAbove(tagTAVPAGE* page, const tagTAVID& record);

}  // namespace controls
