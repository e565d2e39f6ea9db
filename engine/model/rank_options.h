// Settings that determine how search results are sorted by relevance.
#pragma once

#include "engine/model/infobase.h"

namespace engine {

struct RankOptions {
  // If the words of a query occur in more records than `pruneThreshold` in total, this percentage of the
  // excess is left out.
  double prunePercent = 80;
  uint32_t pruneThreshold = 150000;  // total number of records, counted for each word
  bool normalizesLength = true;      // if false, all records are treated as equally long
};
// Returns the settings that are stored in the infobase.
RankOptions ReadRankOptions(CInfobase& infobase);

// Copies the settings of this computer to a new infobase.
void WriteRankOptions(CInfobase& infobase);

}  // namespace engine
