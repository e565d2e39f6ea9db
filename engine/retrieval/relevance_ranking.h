// Ranks records, or ranges of records, by their relevance to the words of a query.
//
// A word has more weight if it is rare, and if it occurs often relative to the length of the record.
#pragma once

#include <span>
#include <vector>

#include "engine/retrieval/query_node.h"
#include "engine/retrieval/rank_set.h"

namespace retrieval {

struct RankedWord {
  double weight;
  uint32_t recordCount;  // number of records with this word; never 0
  HitSetPtr records;     // these records, with word frequencies
};

// Returns how many of the words to use for ranking, starting with the rarest. Evaluating very common words
// takes a long time, and they say little about the relevance of a record.
size_t CountWordsToRank(std::span<const RankedWord> words, const engine::RankingOptions& options);

// Returns how many of the words, starting with the rarest, are probably decisive: each of the best records
// contains at least one of them. The other words then only have to be looked up in records with a decisive
// word.
size_t CountDecisiveWords(QueryBackend& infobase, std::span<const RankedWord> words, uint32_t maxRecords);

// Returns the best records, at most `maxRecords`. The result includes the positions of the words, if they are
// known. `words` must be sorted from rare to common and contain at least one word.
std::shared_ptr<const CRankSet> RankRecords(const Evaluation& evaluation, std::span<const RankedWord> words,
                                            uint32_t maxRecords);
// Ranks only `candidates`. These must include all records with one of the first `decisiveWordCount` words.
// The record sets of the other words must not contain any records except candidates. Returns null if a record
// that isn't a candidate could be just as good.
std::shared_ptr<const CRankSet> RankCandidates(const Evaluation& evaluation,
                                               std::span<const RankedWord> words, uint32_t maxRecords,
                                               size_t decisiveWordCount, const storage::Set& candidates);
std::shared_ptr<const CRankSet> RankRanges(const Evaluation& evaluation, std::span<const RankedWord> words,
                                           const storage::CRangeSet& ranges, uint32_t maxRanges);
storage::Set UniteRecordsOfWords(std::span<const RankedWord> words);
// Returns those records in the ranked ranges that contain one of the words, sorted by the rank of their
// range.
std::shared_ptr<const CRankSet> GetHitsInRanges(std::span<const RankedWord> words, const CRankSet& ranges);

}  // namespace retrieval
