/*
 * Tests both lists with nodes that count their own release. One test compares thousands of random
 * steps with a simple model of two stacks. The others check an entry that is dropped while its
 * callback runs, and the length limit of the history.
 */
#include "reader/view/history/navigation_history.h"

#include <gtest/gtest.h>

#include <functional>
#include <random>
#include <vector>

namespace reader {
namespace {

struct Step : tagKXBACKTRACKNODE {
  static inline int alive = 0;

  Step(bool back, bool forward, std::function<int32_t()> act)
      : tagKXBACKTRACKNODE{sizeof(tagKXBACKTRACKNODE), Free, forward ? Go : nullptr, back ? Go : nullptr},
        action(std::move(act)) {
    ++alive;
  }
  static void Free(tagKXBACKTRACKNODE* node) {
    --alive;
    delete static_cast<Step*>(node);
  }
  static int32_t Go(tagKXBACKTRACKNODE* node) { return static_cast<Step*>(node)->action(); }

  std::function<int32_t()> action;
};

TEST(BackTrack, BehavesLikeTwoStacks) {
  struct Plain {
    int number;
    bool back, forward;
  };
  std::mt19937 random(7);
  std::vector<Plain> done, undone;
  int visited = 0, answer = 0;
  {
    BackForwardList list;
    for (int number = 1; number < 5000; ++number) {
      answer = random() % 8 == 0 ? -1 : 0;
      if (random() % 2) {
        const Plain step{number, random() % 9 != 0, random() % 9 != 0};
        // Captures `answer` by reference, so an entry returns the value drawn in the current
        // round, not the one from when it was added.
        list.Add(new Step(step.back, step.forward, [&, number] { return visited = number, answer; }));
        undone.clear();
        (step.back ? done : undone).push_back(step);
        // After an Add, `undone` holds at most the new step, so the oldest entry is in `done`.
        if (done.size() + undone.size() > kMaxTrailLength) done.erase(done.begin());
      } else {
        const bool back = random() % 2;
        std::vector<Plain> from = back ? done : undone, to = back ? undone : done;
        int expected = 0;
        // Skipped steps move across too. If `done` holds 1 and 2, and 2 can't go back, 1 is
        // expected, and `undone` gets 2, then 1.
        while (!from.empty() && !expected) {
          if (back ? from.back().back : from.back().forward) expected = from.back().number;
          to.push_back(from.back());
          from.pop_back();
        }
        visited = 0;
        ASSERT_EQ(back ? list.CanGoBack() : list.CanGoForward(), expected != 0);
        ASSERT_EQ(back ? list.GoBack() : list.GoForward(), expected ? answer : BackForwardList::kNoEntry);
        ASSERT_EQ(visited, expected);
        if (expected && answer == 0)
          std::tie(done, undone) = back ? std::pair(from, to) : std::pair(to, from);
      }
      ASSERT_EQ(Step::alive, done.size() + undone.size());
    }
  }
  EXPECT_EQ(Step::alive, 0);
}

TEST(BackTrack, KeepsAnEntryUntilItsFunctionReturns) {
  BackForwardList list;
  list.Add(new Step(false, true, [&] {
    // Drops the running entry from the list, so two are alive only because GoForward still holds
    // the first. MoveTo then can't find that one, and the position stays behind the new entry.
    list.Add(new Step(true, true, [] { return 0; }));
    return Step::alive == 2 ? 0 : -1;
  }));
  EXPECT_EQ(list.GoForward(), BackForwardList::kMoved);
  EXPECT_EQ(Step::alive, 1);
  EXPECT_TRUE(list.CanGoBack());
}

TEST(History, KeepsTheLatestHundredEntriesAndMovesUsedOnesToTheEnd) {
  static int freed;
  // The vector owns the nodes, so their free function only counts.
  std::vector<tagKXHISTORYNODEA> nodes(kMaxTrailLength + 1,
                                       {sizeof(tagKXHISTORYNODEA), [](tagKXHISTORYNODEA*) { ++freed; },
                                        [](tagKXHISTORYNODEA*) { return -1; }, ""});
  History history;
  freed = 0;
  for (tagKXHISTORYNODEA& node : nodes) history.Add(&node);
  // The last Add has dropped nodes[0], so this goes to nodes[1], which moves behind nodes[100]
  // although its callback fails.
  EXPECT_EQ(history.GoToEntry(history.GetEntries().front()), -1);
  EXPECT_EQ(history.GetEntries().front().get(), &nodes[2]);
  EXPECT_EQ(history.GetEntries().back().get(), &nodes[1]);
  EXPECT_EQ(freed, 1);
}

}  // namespace
}  // namespace reader
