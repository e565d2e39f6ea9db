// Settings that determine how search results are sorted by relevance.
#pragma once

#include "engine/model/infobase.h"

namespace engine {

struct RankingOptions {
  // To save time, ranking ignores some of the very common words in a query. For each word, the records that
  // contain it are counted, and the counts are added up. If the sum exceeds `pruneThreshold`, the most
  // frequent words are ignored, so that the excess is reduced by about this percentage.
  double prunePercent = 80;
  uint32_t pruneThreshold = 150000;  // limit for the sum of the record counts of all words
  bool normalizesLength = true;      // if false, ranking treats all records as if they had the same length
};
// Returns the settings that are stored in the infobase.
RankingOptions ReadRankingOptions(CInfobase& infobase);

// Copies the settings of this computer to a new infobase.
void WriteRankOptions(CInfobase& infobase);

}  // namespace engine
