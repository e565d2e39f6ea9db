/*
 * Scores records or ranges of text by adding up, over the words of a query, a factor that falls
 * with the number of records containing the word, combined by Score with the word's frequency and
 * the relative length. Statistics supplies the record count and average length that these refer
 * to. The best ordinals are then renumbered to fit the smaller set that is returned, and their
 * scores are divided by the highest one. The words must be sorted from rare to common, because the
 * last one is taken as the most common.
 */
#include "engine/retrieval/relevance_ranking.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>

#include "engine/retrieval/highest_ranked_records.h"
#include "engine/storage/encoding/record_length_code.h"

namespace retrieval {

using storage::CRangeSet;
using storage::CSmartSet;
using storage::CTumbler;
using storage::FreqReader;
using storage::Set;
using storage::SetCursor;

namespace {

// Returns the weight of a word, reduced according to its frequency. Very rare words keep their full weight,
// and words that occur in all records have almost none.
double GetFactor(const RankedWord& word, uint32_t recordCount) {
  // With 98 records in total the divisor is log 100: a word in 10 of them gets half its weight,
  // and one in a single record gets all of it. Adding 2 keeps the divisor above 0 for an empty
  // infobase, and the result above 0 for a word in every record.
  return word.weight * (1 - std::log(word.recordCount) / std::log(recordCount + 2.0));
}
double SumFactors(std::span<const RankedWord> words, uint32_t recordCount) {
  double sum = 0;
  for (const RankedWord& word : words) sum += GetFactor(word, recordCount);
  return sum;
}

// Data about the whole infobase that is needed for the scores.
struct Statistics {
  // `count` is the number of records whose length is known, and `total` is the sum of these lengths.
  Statistics(QueryBackend& infobase, std::span<const RankedWord> words, uint32_t count, uint32_t total)
      : options(infobase.GetRankingOptions()), recordCount(std::max(count, words.back().recordCount)) {
    // Without known lengths the average stays 1. Otherwise the division drops the fraction, so a
    // total of 11 over 4 records gives 2, and the lower bound of 1 keeps GetRelativeLength from
    // dividing by 0.
    if (count != 0) averageLength = std::max<double>(total / count, 1);
  }

  // The root softens differences: a record four times as long as the average counts as 2, not 4.
  double GetRelativeLength(uint32_t length) const {
    return options.normalizesLength ? std::sqrt(length / averageLength) : 1;
  }

  engine::RankingOptions options;
  // At least the record count of the most common word, even if few lengths are known; otherwise
  // GetFactor could become negative.
  uint32_t recordCount;
  double averageLength = 1;
};

Statistics MakeStatistics(QueryBackend& infobase, std::span<const RankedWord> words,
                          const storage::RecordLengths& lengths) {
  uint32_t count = 0;
  const uint32_t total = lengths.GetSectionLength({}, CTumbler::AfterAllRecords(), count);
  return {infobase, words, count, total};
}

std::vector<ScoredWord> GetScored(std::span<const RankedWord> words, const Statistics& statistics) {
  std::vector<ScoredWord> scored;
  for (const RankedWord& word : words)
    scored.push_back({GetFactor(word, statistics.recordCount), word.records.get()});
  return scored;
}

// Returns the ordinals of the highest scores. If scores are equal, the lower ordinal comes first. Scores of 0
// are left out.
std::vector<uint32_t> FindBest(const std::vector<double>& scores, uint32_t maxCount) {
  std::vector<uint32_t> best;
  for (uint32_t i = 0; i < scores.size(); ++i)
    if (scores[i] > 0) best.push_back(i);
  const auto isBetter = [&](uint32_t a, uint32_t b) {
    return scores[a] != scores[b] ? scores[a] > scores[b] : a < b;
  };
  // Moves the best ones to the front without sorting the rest. For scores 2, 0, 3, 2 and a maximum
  // of 2, the ordinals 0, 2, 3 are collected and 2, 0 remain; ordinal 3 loses the tie against 0.
  if (best.size() > maxCount) {
    std::nth_element(best.begin(), best.begin() + maxCount, best.end(), isBetter);
    best.resize(maxCount);
  }
  std::sort(best.begin(), best.end(), isBetter);
  return best;
}

// Returns the scores of the records in `best`, relative to the score of the first one, which becomes 1.
std::vector<double> GetValues(const std::vector<double>& scores, const std::vector<uint32_t>& best) {
  // An empty `best` gives an empty result, and the divisor isn't 0, because FindBest drops such
  // scores.
  std::vector<double> values;
  for (const uint32_t i : best) values.push_back(scores[i] / scores[best[0]]);
  return values;
}

// Returns `records` with the positions of the words in them, as far as they are known.
CSmartSet CollectHits(std::span<const RankedWord> words, const Set& records) {
  std::vector<CSmartSet> found;
  for (const RankedWord& word : words)
    if (word.records->GetHitData().offsets) found.push_back(Intersect(*word.records, records));
  if (found.empty()) return CSmartSet(records);
  // A record whose words have no known positions is in none of these sets. Adding `records` keeps
  // it in the union, so the ordinals of the result still match those of `records`.
  found.emplace_back(records);
  std::vector<const CSmartSet*> sets;
  for (const CSmartSet& set : found) sets.push_back(&set);
  return Union(sets, {.offsets = true});
}

// Creates a ranked set from the best records, whose ordinals refer to `candidates`. It includes the positions
// of the words.
std::shared_ptr<const CRankSet> MakeRanked(const std::vector<ScoredRecord>& best, const Set& candidates,
                                           std::span<const RankedWord> words) {
  std::vector<uint32_t> ranked;
  std::vector<double> values;
  for (const auto& [score, ordinal] : best) {
    ranked.push_back(ordinal);
    values.push_back(score / best.front().score);
  }
  Set records;
  storage::SetWriter writer(records);
  // `ranked` holds ordinals in `candidates`, but the result needs ordinals in `records`. For 9, 4,
  // 7 the loop appends candidates 4, 7, 9, and `ranked` becomes 2, 0, 1.
  for (const uint32_t ordinal : RenumberOrdinals(ranked)) writer.Append(candidates.At(ordinal));
  return std::make_shared<const CRankSet>(CollectHits(words, records), std::move(ranked), std::move(values));
}

}  // namespace

Set UniteRecordsOfWords(std::span<const RankedWord> words) {
  std::vector<const Set*> sets;
  for (const RankedWord& word : words) sets.push_back(word.records.get());
  return Union(sets);
}

size_t CountWordsToRank(std::span<const RankedWord> words, const engine::RankingOptions& options) {
  const uint64_t total =
      std::accumulate(words.begin(), words.end(), uint64_t{0},
                      [](uint64_t sum, const RankedWord& word) { return sum + word.recordCount; });
  if (total <= options.pruneThreshold) return words.size();
  const double share = 1 - options.prunePercent * 0.01;
  const uint64_t limit = options.pruneThreshold +
                         static_cast<uint64_t>(share * static_cast<double>(total - options.pruneThreshold));
  // The rarest word is kept in any case. The next ones follow as long as half of their records
  // still fit below the limit. With a threshold of 1000, 50 percent and counts of 500, 1500 and
  // 4000 the limit is 3500: the second word fits (500 + 750), the third doesn't (2000 + 2000), so
  // the result is 2.
  uint64_t sum = words[0].recordCount;
  size_t keptCount = 1;
  for (; keptCount < words.size() && sum + words[keptCount].recordCount / 2 < limit; ++keptCount)
    sum += words[keptCount].recordCount;
  return keptCount;
}

size_t CountDecisiveWords(QueryBackend& infobase, std::span<const RankedWord> words, uint32_t maxRecords) {
  constexpr uint64_t kEnough = 20, kMuchMore = 8;
  const uint32_t all =
      std::max(infobase.FieldSetGet(infobase.GetTextField())->GetCount(), words.back().recordCount);
  const double half = SumFactors(words, all) / 2;
  uint64_t records = 0;
  for (size_t i = 0; i < words.size(); ++i) {
    // Stops at the first word that is costly to evaluate and decides little together with those
    // after it. With 10 records wanted and counts of 250 and 3000, the second word qualifies, as
    // 250 reaches 200 and 3000 exceeds 2000, provided its factor is less than half of the sum.
    // This is an estimate, which RankCandidates checks by its score limit.
    if (records >= kEnough * maxRecords && words[i].recordCount > kMuchMore * records &&
        SumFactors(words.subspan(i), all) < half)
      return i;
    records += words[i].recordCount;
  }
  return words.size();
}

std::shared_ptr<const CRankSet> RankRecords(const Evaluation& evaluation, std::span<const RankedWord> words,
                                            uint32_t maxRecords) {
  const auto recordLengths = evaluation.infobase.GetRecordLengths();
  const storage::RecordLengths& lengths = *recordLengths;
  const Statistics statistics = MakeStatistics(evaluation.infobase, words, lengths);
  const std::vector<ScoredWord> scored = GetScored(words, statistics);
  const auto find = [&](const Set& candidates, auto&& relativeLength) {
    return FindBestRecords(evaluation, scored, candidates, relativeLength, maxRecords);
  };

  // A length code is one byte, so 256 roots computed in advance replace one per record.
  std::array<double, 256> relativeLengths;  // indexed by length code
  for (size_t code = 0; code < relativeLengths.size(); ++code)
    relativeLengths[code] = statistics.GetRelativeLength(storage::TwoToLog2_53(static_cast<uint8_t>(code)));
  const Set* candidates = &lengths.GetRecords();
  auto best =
      find(*candidates, [&](uint32_t ordinal) { return relativeLengths[lengths.GetLengthCode(ordinal)]; });
  // Declared here because `candidates` may point to it until MakeRanked has run.
  Set all;
  if (!best) {  // the length of one of the records isn't known
    all = UniteRecordsOfWords(words);
    candidates = &all;
    const std::vector<uint32_t> known = lengths.GetSelectedLengths(all).lengths;
    best = find(all, [&](uint32_t ordinal) { return statistics.GetRelativeLength(known[ordinal]); });
  }

  // `best` has a value by now: in the second attempt the candidates include each record with a
  // word.
  return MakeRanked(*best, *candidates, words);
}

std::shared_ptr<const CRankSet> RankCandidates(const Evaluation& evaluation,
                                               std::span<const RankedWord> words, uint32_t maxRecords,
                                               size_t decisiveWordCount, const Set& candidates) {
  // Raises the limit slightly, so that sums that differ just by rounding count as a tie.
  constexpr double kRounding = 1 + 1e-12;
  const auto [lengths, count, total] = evaluation.infobase.GetSelectedLengths(candidates);
  const Statistics statistics(evaluation.infobase, words, count, total);
  const auto relativeLength = [&](uint32_t ordinal) {
    return statistics.GetRelativeLength(lengths[ordinal]);
  };
  const auto best =
      FindBestRecords(evaluation, GetScored(words, statistics), candidates, relativeLength, maxRecords);
  const double maxScoreElsewhere =
      SumFactors(words.subspan(decisiveWordCount), statistics.recordCount) * kRounding;
  // With free places, a record elsewhere would get in even with a low score; with an equal score
  // it could win by its lower ordinal. If the other words have factors 0.3 and 0.2, a last score
  // of 0.6 is accepted and 0.5 isn't.
  if (best->size() < maxRecords || best->back().score <= maxScoreElsewhere) return nullptr;
  return MakeRanked(*best, candidates, words);
}

std::shared_ptr<const CRankSet> RankRanges(const Evaluation& evaluation, std::span<const RankedWord> words,
                                           const CRangeSet& ranges, uint32_t maxRanges) {
  const auto lengths = evaluation.infobase.GetRecordLengths();
  const Statistics statistics = MakeStatistics(evaluation.infobase, words, *lengths);
  std::vector<double> factors;
  std::vector<FreqReader> frequencies;
  for (const RankedWord& word : words) {
    factors.push_back(GetFactor(word, statistics.recordCount));
    frequencies.emplace_back(word.records->Frequencies());
  }
  std::vector<double> scores(ranges.GetCount());
  for (uint32_t i = 0; i < ranges.GetCount(); ++i) {
    evaluation.RunTimeSliceIfDue();
    const CTumbler start = ranges.Starts().At(i), end = ranges.Ends().At(i);
    double relativeLength = 1;
    if (statistics.options.normalizesLength) {
      uint32_t count = 0;
      const uint32_t length = lengths->GetSectionLength(start, end, count);
      // Compares the mean length of the range's records with the average: a length of 600 in 3
      // records against an average of 50 gives 600 / 150 = 4, hence 2. A count of 0 is treated as
      // 1 to avoid dividing by 0.
      relativeLength = std::sqrt(length / (statistics.averageLength * std::max(count, 1u)));
    }
    for (size_t word = 0; word < words.size(); ++word) {
      const CSmartSet& records = *words[word].records;
      uint64_t frequency = 0;
      // The two lower bounds delimit the word's records from `start` up to, but not including,
      // `end`. The range is scored as if it were one record with all these occurrences.
      for (uint32_t n = records.LowerBound(start), last = records.LowerBound(end); n < last; ++n)
        frequency += frequencies[word].GetFrequency(n);
      scores[i] += Score(factors[word], static_cast<double>(frequency), relativeLength);
    }
  }

  std::vector<uint32_t> best = FindBest(scores, maxRanges);
  std::vector<double> values = GetValues(scores, best);
  CRangeSet found;
  for (const uint32_t i : RenumberOrdinals(best)) found.Append(ranges.Starts().At(i), ranges.Ends().At(i));
  return std::make_shared<const CRankSet>(std::move(found), std::move(best), std::move(values));
}

std::shared_ptr<const CRankSet> GetHitsInRanges(std::span<const RankedWord> words, const CRankSet& ranges) {
  const CRangeSet& spans = *ranges.GetRanges();
  CSmartSet hits = CollectHits(words, Intersect(UniteRecordsOfWords(words), spans));
  std::vector<uint32_t> ranked;
  std::vector<double> values;
  // Goes through the ranges by rank, while `hits` stays in the order of the text. Each record
  // takes over the relevance of its range.
  for (uint32_t rank = 0; rank < ranges.GetCount(); ++rank) {
    const uint32_t range = ranges.GetRankedOrdinals()[rank];
    for (uint32_t n = hits.LowerBound(spans.Starts().At(range)),
                  last = hits.LowerBound(spans.Ends().At(range));
         n < last; ++n) {
      ranked.push_back(n);
      values.push_back(ranges.GetRelevance(rank));
    }
  }
  return std::make_shared<const CRankSet>(std::move(hits), std::move(ranked), std::move(values));
}

}  // namespace retrieval
