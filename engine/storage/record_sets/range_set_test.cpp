/*
 * Tests CRangeSet and its free functions in two ways. Two tests run many seeded random cases and
 * compare the results with simple models, a flag for each record or a std::set, whose loops are
 * easy to verify. The last one uses fixed examples for breaks, searches and boundary changes. The
 * `From` and `Covered` helpers turn the models into the tested types, and SCOPED_TRACE reports the
 * seed, with which a failure can be repeated.
 */
#include "engine/storage/record_sets/range_set.h"

#include <gtest/gtest.h>

#include <random>
#include <set>

#include "engine/storage/record_sets/test_sets.h"

namespace storage {
namespace {

// These tests use only the positions 1 to 40.
constexpr uint32_t kAll = 40;
using Spans = std::vector<std::pair<uint32_t, uint32_t>>;
using Plain = std::set<uint32_t>;

CRangeSet From(const Spans& spans) {
  CRangeSet ranges;
  for (auto [start, end] : spans) ranges.Append(CTumbler{start}, CTumbler{end});
  return ranges;
}
Set From(const Plain& members) {
  Set set;
  for (uint32_t member : members) set.Add({member});
  return set;
}
// Returns a range for each sequence of covered records.
Spans Covered(const std::vector<bool>& covered) {
  Spans spans;
  // Reads the flag before each record, so `covered[0]` must exist and be false. Flags at 2, 3 and
  // 5 give 2-4 and 5-6.
  for (uint32_t i = 1; i <= kAll; ++i) {
    if (!covered[i]) continue;
    if (!covered[i - 1]) spans.emplace_back(i, i);
    spans.back().second = i + 1;
  }
  return spans;
}
Spans RandomSpans(std::mt19937& random) {
  Spans spans;
  for (uint32_t at = 1 + random() % 5; at < kAll;) {
    uint32_t end = std::min<uint32_t>(at + 1 + random() % 6, kAll);
    spans.emplace_back(at, end);
    // More than half of the spans start exactly where the previous one ends. This exercises hits
    // that are the end of one range and the start of the next.
    at = end + (random() % 2 ? 0 : random() % 5);
  }
  return spans;
}
Plain RandomMembers(std::mt19937& random) {
  Plain members;
  // Repeated numbers collapse, so there are at most 11 members and sometimes none.
  for (uint32_t left = random() % 12; left; --left) members.insert(1 + random() % kAll);
  return members;
}

TEST(RangeSet, AddAndRemoveChangeCoveredRecords) {
  for (uint32_t seed = 0; seed < 500; ++seed) {
    SCOPED_TRACE(seed);
    std::mt19937 random(seed);
    CRangeSet ranges;
    std::vector<bool> covered(kAll + 2);
    for (int step = 0; step < 30; ++step) {
      // `to` can equal `from`, which checks that adding or removing an empty section changes
      // nothing.
      uint32_t from = 1 + random() % kAll, to = std::min<uint32_t>(from + random() % 9, kAll + 1);
      bool add = random() % 3;
      if (add)
        ranges.Add(CTumbler{from}, CTumbler{to});
      else
        ranges.Remove(CTumbler{from}, CTumbler{to});
      std::fill(covered.begin() + from, covered.begin() + to, add);
      // Comparing with maximal runs works because Add merges ranges that touch. It would fail if
      // two adjacent ranges were left separate.
      ASSERT_EQ(ranges, From(Covered(covered)));

      // This section has at least one record, since `from` is at most 40 and `to` may be 41.
      from = 1 + random() % kAll, to = std::min<uint32_t>(from + 1 + random() % 5, kAll + 1);
      auto inside = std::count(covered.begin() + from, covered.begin() + to, true);
      // Counting flags is enough here because no two ranges touch in this test. With touching
      // ranges, a fully covered section could still be Part.
      ASSERT_EQ(ranges.RangeIn({from}, {to}), !inside              ? RANGECONTAINED::None
                                              : inside < to - from ? RANGECONTAINED::Part
                                                                   : RANGECONTAINED::Whole);
    }
  }
}

TEST(RangeSet, OperatorsMatchSimpleLoops) {
  for (uint32_t seed = 0; seed < 2000; ++seed) {
    SCOPED_TRACE(seed);
    std::mt19937 random(seed);
    Spans spans = RandomSpans(random), others = RandomSpans(random);
    Plain members = RandomMembers(random);

    Spans withHits, without;
    Plain within, startsWithout;
    for (auto span : spans) {
      // Both bounds use lower_bound, so a member at the span's start is inside and one at its end
      // is not.
      Plain inside(members.lower_bound(span.first), members.lower_bound(span.second));
      if (inside.empty())
        startsWithout.insert(span.first);
      else
        withHits.push_back(span);
      within.insert(inside.begin(), inside.end());
      bool beginsInside = false;
      // Overlap alone doesn't matter to Difference, just where the span begins.
      for (auto other : others) beginsInside |= other.first <= span.first && span.first < other.second;
      if (!beginsInside) without.push_back(span);
    }
    CRangeSet ranges = From(spans);
    Set set = From(members);
    ASSERT_EQ(RangesWithHits(ranges, set), From(withHits));
    ASSERT_EQ(Difference(ranges, From(others)), From(without));
    ASSERT_EQ(Intersect(set, ranges), From(within));
    ASSERT_EQ(GetStartsOfRangesWithoutHits(ranges, set), From(startsWithout));
  }
}

TEST(RangeSet, RangesEndAtHeadings) {
  constexpr uint32_t kEnd = CTumbler::kMaxPart;
  CRangeSet ranges = CRangeSet::FromBreaks({{5}, {9}});
  EXPECT_EQ(ranges, From(Spans{{5, 9}, {9, kEnd}}));
  EXPECT_EQ(ranges.FindTumbler({9}), (SearchResult{0, 1}));
  // Position 3 is before all ranges, so the result is the first range with order 1. Position 7
  // below is within 5-9 but doesn't start it, which gives the same result.
  EXPECT_EQ(ranges.FindTumbler({3}), (SearchResult{1, 0}));
  EXPECT_EQ(ranges.FindExactTumbler({7}), (SearchResult{1, 0}));
  EXPECT_EQ(CRangeSet().FindTumbler({3}), (SearchResult{-1, 0xFFFFFFFF}));
  // The break at 4 isn't in the level: it ends the range from 2 but starts none, so 4 and 5 are in
  // no range.
  EXPECT_EQ(CRangeSet::FromLevel({{2}, {6}, {8}}, {{1}, {2}, {4}, {6}, {8}}),
            From(Spans{{2, 4}, {6, 8}, {8, kEnd}}));
  EXPECT_EQ(CRangeSet::FromLevel({{2}}, {}).GetCount(), 0u);

  // Returns an end behind both ranges of the examples, so a range that stops earlier shows that it
  // was limited by its neighbour, such as 5-6 below.
  auto toTen = [](const CTumbler&) { return CTumbler{10}; };
  struct {
    const char* what;
    Spans after;
    std::function<void(CRangeSet&)> change;
  } cases[] = {
      {"a record splits a range",
       {{2, 3}, {3, 4}, {6, 8}},
       [&](auto& r) { r.AddBoundary({3}, true, toTen); }},
      {"a record ends a range", {{2, 3}, {6, 8}}, [&](auto& r) { r.AddBoundary({3}, false, toTen); }},
      {"a record between ranges",
       {{2, 4}, {5, 6}, {6, 8}},
       [&](auto& r) { r.AddBoundary({5}, true, toTen); }},
      {"a record behind all", {{2, 4}, {6, 8}}, [&](auto& r) { r.AddBoundary({9}, true, toTen); }},
      {"a heading goes", {{6, 8}}, [&](auto& r) { r.RemoveBoundary({2}, toTen); }},
      {"an end goes", {{2, 4}, {6, 10}}, [&](auto& r) { r.RemoveBoundary({8}, toTen); }},
  };
  for (auto& [what, after, change] : cases) {
    // Each case starts from fresh ranges and doesn't depend on the ones before it.
    CRangeSet changed = From(Spans{{2, 4}, {6, 8}});
    change(changed);
    EXPECT_EQ(changed, From(after)) << what;
  }
  // Uses the ranges 5-9 and 9-kEnd from the top of the test. Position 9 is both an end and a
  // start, so `toTen` isn't consulted and the end of the second range is kept.
  ranges.RemoveBoundary({9}, toTen);
  EXPECT_EQ(ranges, From(Spans{{5, kEnd}})) << "two ranges join";
}

}  // namespace
}  // namespace storage
