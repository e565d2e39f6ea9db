#include "engine/model/record_position_allocator.h"

#include <gtest/gtest.h>

#include <random>
#include <vector>

namespace engine {
namespace {

using storage::CTumbler;

// Returns the index at which the next record is inserted. `last` is the index of the record that was inserted
// last.
using Pattern = size_t (*)(size_t count, size_t last);

struct Run {
  const char* name;
  Pattern next;
  // Whether each record is inserted in a new session, which doesn't know the position of the last record.
  bool usesNewSessions;
  uint32_t maxParts;
};

class PositionAllocatorTest : public testing::TestWithParam<Run> {};

TEST_P(PositionAllocatorTest, LeavesSpaceForThousandsOfRecords) {
  std::vector<CTumbler> list{{1}, {2}};
  RecordPositionAllocator places;
  size_t last = 1;
  for (int i = 0; i < 5000; ++i) {
    if (GetParam().usesNewSessions) places = {};
    last = GetParam().next(list.size(), last);
    const CTumbler lower = last == 0 ? CTumbler() : list[last - 1];
    const CTumbler upper = last == list.size() ? CTumbler() : list[last];
    const CTumbler place = places.AllocatePosition(lower, upper);
    ASSERT_TRUE(lower < place && (upper.Empty() || place < upper)) << i;
    ASSERT_LE(place.Count(), GetParam().maxParts) << i;
    list.insert(list.begin() + static_cast<ptrdiff_t>(last), place);
  }
}

size_t First(size_t, size_t) {
  return 0;
}
size_t BehindTheFirst(size_t, size_t) {
  return 1;
}
size_t BeforeTheLast(size_t count, size_t) {
  return count - 1;
}
size_t Last(size_t count, size_t) {
  return count;
}
size_t Middle(size_t count, size_t) {
  return (count + 1) / 2;  // between the last two records that were inserted
}
size_t Anywhere(size_t count, size_t) {
  static std::mt19937 random(1);
  return random() % (count + 1);
}

INSTANTIATE_TEST_SUITE_P(Runs, PositionAllocatorTest,
                         testing::Values(Run{"First", First, false, 2}, Run{"FirstEach", First, true, 2},
                                         Run{"BehindTheFirst", BehindTheFirst, false, 2},
                                         Run{"BehindTheFirstEach", BehindTheFirst, true, 2},
                                         Run{"BeforeTheLast", BeforeTheLast, false, 2},
                                         Run{"BeforeTheLastEach", BeforeTheLast, true, 2},
                                         Run{"Last", Last, false, 1}, Run{"LastEach", Last, true, 1},
                                         Run{"BetweenTheLastTwo", Middle, false, 3},
                                         Run{"Anywhere", Anywhere, false, 8},
                                         Run{"AnywhereEach", Anywhere, true, 8}),
                         [](const auto& run) { return run.param.name; });

}  // namespace
}  // namespace engine
