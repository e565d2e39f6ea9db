// Measures queries with frequent words, and compares them with the standard algorithms on sorted arrays of
// the same records.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <random>

#include "engine/storage/record_sets/smart_set.h"

namespace {

using namespace storage;

// Builds random words once and times set operations on them, each in a loop of the benchmark
// library. A Word holds the same records twice, as a sorted array for the standard algorithms and
// as a CSmartSet for the engine. Arrays and Sets run the two sides, and benchmarks with the same
// second name, such as Union, belong together. The fixed seeds give every run the same data.
constexpr uint32_t kRecords = 1000000;

// The set of records that contain a word, including its positions in each record. On average, one of `rarity`
// records contains the word.
struct Word {
  std::vector<uint64_t> plain;
  CSmartSet set;

  // Goes through the records in ascending order, which keeps plain sorted as the standard
  // algorithms require.
  explicit Word(double rarity, uint32_t seed) {
    std::mt19937 random(seed);
    Set members;
    SetWriter out(members);
    CFreqSet frequencies;
    COffsetSet offsets;
    for (uint32_t record = 1; record <= kRecords; ++record) {
      // Keeps a record with a probability of 1 / rarity: with 5, only the lowest fifth of the
      // random values passes. With 1, no record is skipped.
      if (random() * rarity > random.max()) continue;
      PackedPosition place(CTumbler{record});
      plain.push_back(place.key);
      out.Append(place);
      // The first position is from 1 to 100. Another follows with a chance of one in three, 1 to
      // 50 further on, so positions ascend and average 1.5 per record.
      std::vector<uint32_t> places{static_cast<uint32_t>(1 + random() % 100)};
      while (random() % 3 == 0) places.push_back(static_cast<uint32_t>(places.back() + 1 + random() % 50));
      // Each record in the set needs one frequency and one list of positions, appended in the same
      // order.
      frequencies.Append(static_cast<uint32_t>(places.size()));
      offsets.Append(places);
    }
    set = CSmartSet(members, {true, true}, frequencies, offsets);
  }
};

// The word is built at the first call and then kept. It is in about 500,000 records, Common in
// 200,000 and Rare in 1,000.
const Word& Frequent() {
  static const Word word(2, 1);
  return word;
}
const Word& Common() {
  static const Word word(5, 2);
  return word;
}
const Word& Rare() {
  static const Word word(1000, 3);
  return word;
}

const Set& AllRecords() {
  static const Set records = Word(1, 4).set.GetOrderedSet();
  return records;
}

template <class Algorithm>
void Arrays(benchmark::State& state, const Word& a, const Word& b, Algorithm algorithm) {
  for (auto _ : state) {
    // A new vector in each iteration, so the time includes its growth.
    std::vector<uint64_t> result;
    algorithm(a.plain.begin(), a.plain.end(), b.plain.begin(), b.plain.end(), std::back_inserter(result));
    benchmark::DoNotOptimize(result);
  }
}
template <class Operation>
void Sets(benchmark::State& state, Operation operation) {
  for (auto _ : state) benchmark::DoNotOptimize(operation());
}

// Wraps the algorithm in a lambda, because the name of a function template can't be passed as an
// argument.
#define STD(algorithm) [](auto... arguments) { return std::algorithm(arguments...); }
// Creating these arrays also builds the words at program start, outside the timed loops.
const CSmartSet* const kBoth[] = {&Frequent().set, &Common().set};
const CSmartSet* const kWithRare[] = {&Frequent().set, &Rare().set};
constexpr HitData kAll{true, true};

BENCHMARK_CAPTURE(Arrays, Union, Frequent(), Common(), STD(set_union))->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Sets, Union, [] {
  return Union(Frequent().set, Common().set);
})->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Arrays, Intersection, Frequent(), Common(), STD(set_intersection))
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Sets, Intersection, [] {
  return Intersection(Frequent().set, Common().set);
})->Unit(benchmark::kMillisecond);
// The standard algorithm steps through both arrays, although one is about 500 times as long as the
// other.
BENCHMARK_CAPTURE(Arrays, WithRare, Frequent(), Rare(), STD(set_intersection))->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Sets, WithRare, [] {
  return Intersection(Frequent().set, Rare().set);
})->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Sets, UnionWithHits, [] { return Union(kBoth, kAll); })->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Sets, IntersectionWithHits, [] {
  return Intersection(kBoth, kAll);
})->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Sets, Phrase, [] {
  return FindWordsInOrder(kBoth, 2, kAll);
})->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Sets, Near, [] {
  return FindWordsInAnyOrder(kBoth, 10, kAll);
})->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Sets, RecordsNear, [] {
  return FindNearbyRecords(AllRecords(), kBoth, 3, kAll);
})->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Sets, RecordsNearRare, [] {
  return FindNearbyRecords(AllRecords(), kWithRare, 3, kAll);
})->Unit(benchmark::kMillisecond);
// The capture encodes the set once, when the benchmark is registered, so only decoding is timed.
BENCHMARK_CAPTURE(Sets, Read, [stored = Frequent().set.Encode()] {
  return Set::Decode(stored);
})->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Sets, Write, [] { return Frequent().set.Encode(); })->Unit(benchmark::kMillisecond);

}  // namespace
