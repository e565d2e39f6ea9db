// C++ wrappers for the manager's functions. They throw if the manager or a callback fails, unless their
// comment says otherwise.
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
std::string GetPageDescription(tagTAVPAGE* page);
void ReadRecord(tagTAVPAGE* page, uint32_t index, const TokenSink& sink);
// Returns the index of the record on the page, or nullopt if the page doesn't show this record.
std::optional<uint32_t> FindRecordIndex(tagTAVPAGE* page, const tagTAVID& record);
// Returns the depth of a level. The highest level has the depth 1. If the level no longer exists, the result
// is also 1.
uint32_t GetLevelDepth(tagTAVPAGE* page, const tagTAVID& level);

struct Heading {
  tagTAVID level, record;
  std::string text;
  bool operator==(const Heading&) const = default;
};
// Returns the headings above a record, starting with the highest level. If the record is a heading itself, it
// comes last.
std::vector<Heading> GetHeadingsAbove(tagTAVPAGE* page, const tagTAVID& record);

}  // namespace controls
