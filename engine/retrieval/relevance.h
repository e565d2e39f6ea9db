// Judges how relevant records, or ranges of records, are to the words of a ranked query.
//
// A word counts the more the rarer it is and the more often it stands in a record, measured against the
// record's length.
#pragma once

#include <span>
#include <vector>

#include "engine/retrieval/query_node.h"
#include "engine/retrieval/rank_set.h"

namespace retrieval {

struct RankedWord {
  double weight;
  uint32_t recordCount;  // of the records that hold it; not 0
  HitSetPtr records;     // these, with frequencies
};

// How many of the words, the rarest first, are worth looking at: very frequent ones cost much and tell
// little.
size_t CountWordsToRank(std::span<const RankedWord> words, const engine::RankOptions& options);

// How many of the words, the rarest first, most likely tell the best records: one that holds only the others
// is not among them. These then need to be known beside the first only.
size_t CountDecisiveWords(SearchedInfobase& infobase, std::span<const RankedWord> words, uint32_t maxRecords);

// The best ones, `most` of them, with the hits of the words that keep positions. The words come the rarest
// first; there is at least one.
std::shared_ptr<const CRankSet> RankRecords(const Evaluation& evaluation, std::span<const RankedWord> words,
                                            uint32_t maxRecords);
// The same when all records of the first `decisive` words are `among`, and those of the others are only known
// there. Null when a record elsewhere may be as good.
std::shared_ptr<const CRankSet> RankCandidates(const Evaluation& evaluation,
                                               std::span<const RankedWord> words, uint32_t maxRecords,
                                               size_t decisiveWords, const storage::Set& candidates);
std::shared_ptr<const CRankSet> RankRanges(const Evaluation& evaluation, std::span<const RankedWord> words,
                                           const storage::CRangeSet& ranges, uint32_t maxRanges);
storage::Set UniteRecords(std::span<const RankedWord> words);
// The records in ranked ranges that hold a word, range by range.
std::shared_ptr<const CRankSet> GetHitsInRanges(std::span<const RankedWord> words, const CRankSet& ranges);

}  // namespace retrieval
