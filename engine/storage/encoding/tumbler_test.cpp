/*
 * Tests positions in three ways: fixed cases with exact results, random editing sessions that
 * check only the order between neighbors, and a comparison of stored positions with decoded ones.
 * The random generators start from a fixed seed, so each run repeats the same steps. `PrintTo`
 * makes failed comparisons readable.
 */
#include "engine/storage/encoding/tumbler.h"

#include <gtest/gtest.h>

#include <random>
#include <vector>

namespace storage {

// GoogleTest finds this function by argument-dependent lookup, so it must stay outside the unnamed
// namespace below.
void PrintTo(const CTumbler& position, std::ostream* out) {
  for (uint32_t part : position.Parts()) *out << part << '.';
}

namespace {

constexpr uint32_t kMax = CTumbler::kMaxPart;

TEST(Tumbler, ReturnsExpectedPositions) {
  // A step of 64 fits between 10 and 100 and gives 74, but it would pass 50, so the middle, 30, is
  // expected there. Between 10 and 11 no number is left, so the result gets a second part.
  struct {
    CTumbler result, expected;
  } cases[] = {
      {CTumbler::Middle({}, {}), {1}},
      {CTumbler::Middle({1}, {3}), {2}},
      {CTumbler::Middle({1}, {2}), {1, 0x7FFFFFFD}},
      {CTumbler::Middle({1}, {1, 4}), {1, 2}},
      {CTumbler::Middle({1}, {1, 1}), {1, 0, 0x7FFFFFFD}},
      {CTumbler::Next({7}), {8}},
      {CTumbler::Next({7, kMax}), {8}},
      {CTumbler::Next({kMax}), {kMax, 64}},
      {CTumbler::Prev({5}), {4}},
      {CTumbler::Prev({1}), {0, kMax}},
      {CTumbler::Prev({3, 0}), {2, kMax - 1}},
      {CTumbler::NextLess({10}, {100}), {74}},
      {CTumbler::NextLess({10}, {50}), {30}},
      {CTumbler::NextLess({10}, {11}), {10, 64}},
      {CTumbler::NextLess({10}, {10, 5}), {10, 3}},
      {CTumbler::PrevGreater({200}, {10}), {136}},
      {CTumbler::PrevGreater({50}, {10}), {30}},
      {CTumbler::PrevGreater({11}, {10}), {10, kMax - 64}},
  };
  for (auto& [result, expected] : cases) EXPECT_EQ(result, expected);

  EXPECT_THROW(CTumbler::Middle({2}, {2}), common::CException);
  EXPECT_THROW(CTumbler::Middle({1}, {1, 0, 0}), common::CException);
  // The loop fills all 63 parts, so one more must throw.
  CTumbler deep{1};
  while (deep.Count() < 63) deep.Tumble(kMax);
  EXPECT_THROW(deep.Tumble(1), common::CException);
}

// Inserts and deletes records at a few positions, often several records in a row, forward or backward. Each
// new position must be between its neighbors.
TEST(Tumbler, AlwaysFindsPositionBetweenNeighbors) {
  std::mt19937 random(1);
  for (int session = 0; session < 2000; ++session) {
    std::vector<CTumbler> positions;
    CTumbler last;
    // Changes stay near the first 1 to 6 records, so that the same gaps are split again and again.
    size_t crowded = 1 + random() % 6;
    for (int step = 0; step < 40; ++step) {
      if (!positions.empty() && random() % 5 == 0) {
        positions.erase(positions.begin() + random() % std::min(crowded, positions.size()));
        last = {};
        continue;
      }
      size_t at = random() % (std::min(crowded, positions.size()) + 1);
      CTumbler low = at ? positions[at - 1] : CTumbler(),
               high = at < positions.size() ? positions[at] : CTumbler();
      bool between = !low.Empty() && !high.Empty();
      // A neighbor equal to `last` means that insertion continues in the same direction. After a
      // deletion, `last` is empty, so `Middle` is used.
      CTumbler position = between && low == last    ? CTumbler::NextLess(low, high)
                          : between && high == last ? CTumbler::PrevGreater(high, low)
                                                    : CTumbler::Middle(low, high);
      // An empty position sorts before all others, so an empty `low` passes, but an empty `high`
      // needs its own check.
      ASSERT_LT(low, position) << session;
      ASSERT_TRUE(high.Empty() || position < high) << session;
      positions.insert(positions.begin() + at, position);
      last = position;
    }
  }
}

TEST(Tumbler, ComparesStoredPositionsLikeDecodedOnes) {
  std::mt19937 random(1);
  std::vector<CTumbler> positions{{}, {5}, {5, 0}, {5, 1}, {5, kMax}, {6}, {1, 200}};
  for (int i = 0; i < 60; ++i) {
    CTumbler position;
    for (uint32_t depth = random() % 5; depth; --depth)
      position.Tumble(random() % 3 ? random() % 3 : random() % kMax);
    positions.push_back(position);
  }
  for (const CTumbler& a : positions)
    for (const CTumbler& b : positions) {
      common::ByteWriter out;
      a.Compress(out);
      ASSERT_EQ(out.Size(), a.CompressedSize());
      b.Compress(out);
      common::ByteReader first(out.Get()), second(common::Bytes(out.Get()).subspan(a.CompressedSize()));
      ASSERT_EQ(CTumbler::CompareCompressed(first, second), a <=> b);
      // `first` must stop exactly before `b`, even if an early part has already decided the order.
      ASSERT_EQ(first.Remaining(), b.CompressedSize());
      ASSERT_TRUE(second.AtEnd());
      common::ByteReader in(out.Get());
      ASSERT_EQ(CTumbler::Decompress(in), a);
    }
  common::ByteWriter out;
  CTumbler{1, 200}.Compress(out);
  // The 200 becomes 0x80 0x48, which decodes as (0 + 1) * 128 + 72.
  EXPECT_EQ(out.Get(), (std::vector<uint8_t>{2, 1, 0x80, 0x48}));

  out.Clear();
  // This part still fits into 32 bits, so `ReadVarint32` alone would accept it.
  CTumbler{1, kMax + 1}.Compress(out);
  common::ByteReader in(out.Get());
  EXPECT_THROW(CTumbler::Decompress(in), common::CException) << "beyond what positions can be";
}

}  // namespace
}  // namespace storage
