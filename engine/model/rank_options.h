// How relevance is judged in an infobase.
#pragma once

#include "engine/model/infobase.h"

namespace engine {

struct RankOptions {
  double prunePercent = 80;          // of the records beyond the threshold, so many are left out
  uint32_t pruneThreshold = 150000;  // records of all words together
  bool normalizesLength = true;      // else all records count as equally long
};
// As the infobase keeps them.
RankOptions ReadRankOptions(CInfobase& infobase);

// A new infobase takes over what the machine's settings say today.
void WriteRankOptions(CInfobase& infobase);

}  // namespace engine
