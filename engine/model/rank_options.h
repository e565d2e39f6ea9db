// Settings that determine how search results are sorted by relevance.
#pragma once

#include "engine/model/infobase.h"

namespace engine {

struct RankOptions {
  // If a query contains very common words, ranking ignores some of them to save time. For this purpose, the
  // numbers of records for all words are added up. If the sum exceeds `pruneThreshold`, the most frequent
  // words are ignored, so that the excess is reduced by about this percentage.
  double prunePercent = 80;
  uint32_t pruneThreshold = 150000;  // limit for the sum of the record counts of all words
  bool normalizesLength = true;      // if false, ranking treats all records as if they had the same length
};
// Returns the settings that are stored in the infobase.
RankOptions ReadRankOptions(CInfobase& infobase);

// Copies the settings of this computer to a new infobase.
void WriteRankOptions(CInfobase& infobase);

}  // namespace engine
