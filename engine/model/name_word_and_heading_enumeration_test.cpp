/*
 * Checks DeliverEntries against a simple model on 20000 random lists of one to seven numbers. Each
 * round draws a direction, a start, a number of entries before it and a number of names after
 * which the callback stops. Receiver records the names and flags that arrive, and Expect computes
 * the same sequence by plain counting. The seed is added to failure messages, because it
 * determines all rounds.
 */
#include "engine/model/name_word_and_heading_enumeration.h"

#include <gtest/gtest.h>

#include <random>
#include <vector>

#include "common/exception.h"
#include "platform/test_seed.h"

namespace engine {
namespace {

using Delivered = std::vector<std::pair<std::string, uint32_t>>;

struct Receiver {
  size_t most;
  Delivered names;
  static int32_t Receive(void* user, uint32_t flags, const char* name) {
    Receiver& receiver = *static_cast<Receiver*>(user);
    receiver.names.emplace_back(name, flags);
    // The name is stored before the comparison. With `most` = 1, the first call therefore returns
    // 0, but its name still counts.
    return receiver.names.size() < receiver.most;
  }
};

// Computes the expected result for the numbers from 0 to `count` - 1.
Delivered Expect(int count, int start, bool fromEnd, uint32_t before, bool forward, size_t most) {
  Delivered names;
  const int way = forward ? 1 : -1;
  // For example, start 3 and before 2 in a list of 5 give 1 if forward, and min(4, 5) = 4 if
  // backward.
  const int first = fromEnd   ? start
                    : forward ? std::max(0, start - static_cast<int>(before))
                              : std::min(count - 1, start + static_cast<int>(before));
  for (int i = first; i >= 0 && i < count && names.size() < most; i += way) {
    uint32_t flags = i == start ? SRV_NAME_AT_START : 0;
    if (i == 0) flags |= SRV_NAME_FIRST;
    if (i == count - 1) flags |= SRV_NAME_LAST;
    names.emplace_back(std::to_string(i), flags);
  }
  return names;
}

TEST(NameList, DeliversExpectedEntries) {
  const uint32_t seed = platform::GetTestSeed();
  SCOPED_TRACE(seed);
  std::mt19937 random(seed);
  for (int round = 0; round < 20000; ++round) {
    const int count = 1 + static_cast<int>(random() % 7);
    const bool forward = random() % 2, fromEnd = random() % 4 == 0;
    const int start = !fromEnd  ? static_cast<int>(random() % static_cast<unsigned>(count))
                      : forward ? 0
                                : count - 1;
    const uint32_t before = random() % 9 == 0 ? UINT32_MAX : random() % 5;
    Receiver receiver{1 + random() % 8, {}};
    NumberedList numbers(static_cast<uint32_t>(count), static_cast<uint32_t>(start),
                         [](uint32_t number) { return std::to_string(number); });
    DeliverEntries(
        numbers,
        {.entriesBeforeStart = before, .forward = forward, .proc = Receiver::Receive, .user = &receiver},
        fromEnd);
    // Expect converts this to int, where UINT32_MAX would become -1. Ten exceeds the length of
    // each list.
    const uint32_t most = std::min(before, 10u);
    ASSERT_EQ(receiver.names, Expect(count, start, fromEnd, most, forward, receiver.most))
        << count << ' ' << start << ' ' << before << ' ' << forward << ' ' << fromEnd;
  }
}

}  // namespace
}  // namespace engine
