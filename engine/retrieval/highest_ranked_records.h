// Finds the most relevant records for the words of a query, even if very many records contain one of them.
#pragma once

#include <algorithm>
#include <array>
#include <bit>
#include <limits>
#include <optional>
#include <span>
#include <utility>
#include <vector>

#include "engine/retrieval/query_node.h"
#include "engine/storage/record_sets/set_traversal.h"

namespace retrieval {

// Returns how much a word adds to the score of a record. This is never more than `wordWeight`.
inline double Score(double wordWeight, double wordFrequency, double relativeLength) {
  return wordFrequency == 0 ? 0 : wordWeight * wordFrequency / (wordFrequency + relativeLength);
}

struct ScoredRecord {
  double score;
  uint32_t ordinal;

  // Higher scores come first. If scores are equal, the lower ordinal comes first.
  friend bool operator<(const ScoredRecord& a, const ScoredRecord& b) {
    return a.score != b.score ? a.score > b.score : a.ordinal < b.ordinal;
  }
};

struct ScoredWord {
  double factor;
  const storage::CSmartSet* records;  // must include word frequencies
};

// Returns the best records, at most `maxCount`, with their ordinals in `candidates`. Returns nothing if one
// of the best records could be missing from `candidates`. `relativeLength` returns the length of a record,
// given its ordinal.
//
// To save memory, all words are scored together for one window of records at a time. To save time, the last
// words aren't looked up in all records. As soon as enough records have a better score than a record with
// only these words could reach, these words are looked up only in records that also contain other words.
template <class RelativeLength>
std::optional<std::vector<ScoredRecord>> FindBestRecords(const Evaluation& evaluation,
                                                         std::span<const ScoredWord> words,
                                                         const storage::Set& candidates,
                                                         RelativeLength&& relativeLength, size_t maxCount) {
  constexpr uint32_t kWindow = 1024, kWord = 64;
  constexpr double kRounding = 1 + 1e-12, kSmallest = std::numeric_limits<double>::min();
  struct Operand {
    storage::SetCursor at, in;  // position in its own set, and in `candidates`
    storage::FreqReader frequencies;
    double factor;
    double maxContribution;  // how much this operand and all after it can add to a score
  };
  std::vector<Operand> operands;
  for (const auto& [factor, records] : words)
    operands.push_back({storage::SetCursor(*records), storage::SetCursor(candidates),
                        storage::FreqReader(records->Frequencies()), factor, 0});
  double sum = 0;
  for (size_t i = operands.size(); i-- > 0;) operands[i].maxContribution = sum += operands[i].factor;

  std::vector<ScoredRecord> best;  // once it is full, a heap with the worst record in front
  double minScore = 0;             // a record needs a higher score to be added
  std::vector<double> scores(kWindow);
  // One bit for each record in the window, which is set if the record has a score. Usually, only a few of the
  // bits are set.
  std::array<uint64_t, kWindow / kWord> scored{};
  const auto forEachScored = [&](auto&& take) {
    for (uint32_t word = 0; word < scored.size(); ++word)
      for (uint64_t bits = scored[word]; bits; bits &= bits - 1)
        take(word * kWord + static_cast<uint32_t>(std::countr_zero(bits)));
  };
  for (uint32_t first = 0; first < candidates.GetCount(); first += kWindow) {
    evaluation.RunTimeSliceIfDue();
    const uint32_t count = std::min(kWindow, candidates.GetCount() - first);
    for (auto& [at, in, frequencies, factor, maxContribution] : operands) {
      if (maxContribution * kRounding < minScore) {
        const double neededScore = std::max(minScore / (kRounding * kRounding) - maxContribution, kSmallest);
        forEachScored([&](uint32_t i) {
          if (scores[i] < neededScore || at.AtEnd()) return;
          in.SkipToOrdinal(first + i);
          if (in.Ordinal() != first + i)
            return;  // the record doesn't contain the word: `in` is already at a
                     // later record that does
          at.SkipTo(in.GetPackedPosition());
          if (!at.AtEnd() && at.GetPackedPosition() == in.GetPackedPosition())
            scores[i] += Score(factor, frequencies.GetFrequency(at.Ordinal()), relativeLength(first + i));
        });
        continue;
      }
      while (!at.AtEnd()) {
        // First look in the current series of consecutive candidates. These series are long, so the next
        // record with this word is usually in the same one.
        uint32_t before = in.CountInRunBefore(at.GetPackedPosition());
        if (before == 0 || before == in.CountRemainingInRun()) {
          in.SkipTo(at.GetPackedPosition());
          if (in.AtEnd() || in.GetPackedPosition() != at.GetPackedPosition()) return std::nullopt;
          before = 0;
        }
        const uint32_t from = in.Ordinal() + before - first;
        if (from >= count) break;
        const uint32_t shared =
            std::min({at.CountRemainingInRun(), in.CountRemainingInRun() - before, count - from});
        for (uint32_t i = 0; i < shared; ++i) {
          const uint32_t record = from + i;
          scores[record] +=
              Score(factor, frequencies.GetFrequency(at.Ordinal() + i), relativeLength(first + record));
          scored[record / kWord] |= uint64_t{1} << record % kWord;
        }
        at.Skip(shared);
      }
    }
    forEachScored([&](uint32_t i) {
      const double score = std::exchange(scores[i], 0);
      if (score <= minScore) return;
      if (best.size() == maxCount) {
        std::pop_heap(best.begin(), best.end());
        best.pop_back();
      }
      best.push_back({score, first + i});
      if (best.size() < maxCount) return;
      if (minScore == 0)
        std::make_heap(best.begin(), best.end());
      else
        std::push_heap(best.begin(), best.end());
      minScore = best.front().score;
    });
    scored.fill(0);
  }
  std::sort(best.begin(), best.end());
  return best;
}

}  // namespace retrieval
