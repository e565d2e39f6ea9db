// Settings that determine how search results are sorted by relevance.
#pragma once

#include "engine/model/infobase.h"

namespace engine {

struct RankOptions {
  // The words of a query may occur in very many records. If the numbers of records for all words add up to
  // more than `pruneThreshold`, the most frequent words are not used for ranking, so that about this
  // percentage of the excess is left out.
  double prunePercent = 80;
  uint32_t pruneThreshold = 150000;  // for the sum of the numbers of records of all words
  bool normalizesLength = true;      // if false, all records are treated as equally long
};
// Returns the settings that are stored in the infobase.
RankOptions ReadRankOptions(CInfobase& infobase);

// Copies the settings of this computer to a new infobase.
void WriteRankOptions(CInfobase& infobase);

}  // namespace engine
