// The search for the best of very many records that hold one of several words.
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
#include "engine/storage/sets/set_walk.h"

namespace retrieval {

// What a word adds to the score of a record. Never more than the factor.
inline double Score(double factor, double frequency, double relativeLength) {
  return frequency == 0 ? 0 : factor * frequency / (frequency + relativeLength);
}

struct ScoredRecord {
  double score;
  uint32_t ordinal;

  // The first of equal ones first.
  friend bool operator<(const ScoredRecord& a, const ScoredRecord& b) {
    return a.score != b.score ? a.score > b.score : a.ordinal < b.ordinal;
  }
};

struct ScoredWord {
  double factor;
  const storage::CSmartSet* records;  // with frequencies
};

// The best ones, `most` of them, by their ordinals in `among`; none when a word stands in a record that is
// not there. `relativeLength` tells how long a record is, by its ordinal.
//
// All words are passed side by side, a window of records at a time, so that little memory is needed. As soon
// as enough records are better than any can be that holds nothing but the last words, those words are only
// looked for in records that hold another one.
template <class RelativeLength>
std::optional<std::vector<ScoredRecord>> FindBestRecords(const Evaluation& evaluation,
                                                         std::span<const ScoredWord> words,
                                                         const storage::Set& candidates,
                                                         RelativeLength&& relativeLength, size_t maxCount) {
  constexpr uint32_t kWindow = 1024, kWord = 64;
  constexpr double kRounding = 1 + 1e-12, kSmallest = std::numeric_limits<double>::min();
  struct Operand {
    storage::SetCursor at, in;  // in its own set, and among the records
    storage::FreqReader frequencies;
    double factor;
    double maxCount;  // what this one and all behind it can add
  };
  std::vector<Operand> operands;
  for (const auto& [factor, records] : words)
    operands.push_back({storage::SetCursor(*records), storage::SetCursor(candidates),
                        storage::FreqReader(records->Frequencies()), factor, 0});
  double sum = 0;
  for (size_t i = operands.size(); i-- > 0;) operands[i].maxCount = sum += operands[i].factor;

  std::vector<ScoredRecord> best;  // the worst in front, as soon as there are enough
  double least = 0;                // only what is better than this counts
  std::vector<double> scores(kWindow);
  std::array<uint64_t, kWindow / kWord> scored{};  // a bit for each record that has a score: mostly few
  const auto forEachScored = [&](auto&& take) {
    for (uint32_t word = 0; word < scored.size(); ++word)
      for (uint64_t bits = scored[word]; bits; bits &= bits - 1)
        take(word * kWord + static_cast<uint32_t>(std::countr_zero(bits)));
  };
  for (uint32_t first = 0; first < candidates.GetCount(); first += kWindow) {
    evaluation.RunTimeSliceIfDue();
    const uint32_t count = std::min(kWindow, candidates.GetCount() - first);
    for (auto& [at, in, frequencies, factor, more] : operands) {
      if (more * kRounding < least) {
        const double worthIt = std::max(least / (kRounding * kRounding) - more, kSmallest);
        forEachScored([&](uint32_t i) {
          if (scores[i] < worthIt || at.AtEnd()) return;
          in.SkipToOrdinal(first + i);
          if (in.Ordinal() != first + i) return;  // it has gone on to the word's next record
          at.SkipTo(in.GetPackedPosition());
          if (!at.AtEnd() && at.GetPackedPosition() == in.GetPackedPosition())
            scores[i] += Score(factor, frequencies.GetFrequency(at.Ordinal()), relativeLength(first + i));
        });
        continue;
      }
      while (!at.AtEnd()) {
        uint32_t before =
            in.CountInRunBefore(at.GetPackedPosition());  // mostly, as runs of all records are long
        if (before == 0 || before == in.CountLeftInRun()) {
          in.SkipTo(at.GetPackedPosition());
          if (in.AtEnd() || in.GetPackedPosition() != at.GetPackedPosition()) return std::nullopt;
          before = 0;
        }
        const uint32_t from = in.Ordinal() + before - first;
        if (from >= count) break;
        const uint32_t shared = std::min({at.CountLeftInRun(), in.CountLeftInRun() - before, count - from});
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
      if (score <= least) return;
      if (best.size() == maxCount) {
        std::pop_heap(best.begin(), best.end());
        best.pop_back();
      }
      best.push_back({score, first + i});
      if (best.size() < maxCount) return;
      least == 0 ? std::make_heap(best.begin(), best.end()) : std::push_heap(best.begin(), best.end());
      least = best.front().score;
    });
    scored.fill(0);
  }
  std::sort(best.begin(), best.end());
  return best;
}

}  // namespace retrieval
