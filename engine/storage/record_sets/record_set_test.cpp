/*
 * Compares the in-memory record set and its stored form with std::set. Random members are drawn as
 * a plain std::set and converted with `From`; each operation on the converted sets must then give
 * the same members as the matching standard algorithm on the plain ones. Further tests cover very
 * long runs, thousands of single changes in one place, fixed bytes for the stored form, and
 * invalid bytes, which must either be rejected or decode to a set that can be encoded again.
 */
#include "engine/storage/record_sets/record_set.h"

#include <gtest/gtest.h>

#include <random>
#include <set>

#include "engine/storage/record_sets/large_set_changes.h"
#include "engine/storage/record_sets/set_encoding.h"
#include "engine/storage/record_sets/test_sets.h"

namespace storage {

namespace {

using Plain = std::set<CTumbler>;
using Stored = std::vector<uint8_t>;

Set From(const Plain& members) {
  Set set;
  SetWriter out(set);
  for (const CTumbler& member : members) out.Append(member);
  return set;
}

// Returns a random position like those in real infobases: most records follow each other directly, some were
// inserted between others, and a few have positions with many parts.
CTumbler RandomPosition(std::mt19937& random, uint32_t range) {
  CTumbler position;
  // Gives 0 in seven of eight cases and otherwise 65500 to 65569, so that parts on both sides of
  // 65536 occur.
  const auto far = [&] { return random() % 8 ? 0 : 65500 + random() % 70; };
  position.Tumble(random() % range + 1 + far());
  // A second part follows in one of four cases, and each further one in every second case, up to
  // six parts. One in eight of these parts is within 2 of the maximum.
  for (int deeper = 0; position.Count() < 6 && random() % 4 < (deeper ? 2u : 1u); deeper = 1)
    position.Tumble(random() % 8 ? random() % 5 + far() : CTumbler::kMaxPart - random() % 3);
  return position;
}
Plain RandomMembers(std::mt19937& random) {
  Plain members;
  uint32_t range = random() % 2 ? 30 : 300;
  for (uint32_t left = random() % 60; left; --left) {
    CTumbler member = RandomPosition(random, range);
    // Two thirds of the draws add a single member, the others a run of 0 to 19 members.
    for (uint32_t run = random() % 3 ? 1 : random() % 20; run; --run) {
      members.insert(member);
      member = CTumbler::Next(member);
    }
  }
  return members;
}

// Returns a dense set, like that of a common word: most runs are short, and a few are very long.
Plain DenseMembers(std::mt19937& random) {
  Plain members;
  const uint32_t first = random() % 9 + 1;
  // Starts with one, two or three parts, so that long runs are tested at each of these depths.
  CTumbler member = std::array<CTumbler, 3>{{{first}, {7, first}, {7, 2, first}}}[random() % 3];
  // Up to `density - 1` positions are skipped before each run: with 2, a gap is 0 or 1 long; with
  // 7, it is at most 6.
  const uint32_t density = random() % 6 + 2;
  for (uint32_t count = random() % 9000; count; --count) {
    for (uint32_t gap = random() % density; gap; --gap) member = CTumbler::Next(member);
    for (uint32_t run = random() % 9000 ? 1 : random() % 70000; run; --run) {
      // Members are made in ascending order, so the end is the right hint and makes inserting
      // fast.
      members.insert(members.end(), member);
      member = CTumbler::Next(member);
    }
  }
  members.merge(RandomMembers(random));
  return members;
}

// `combine` gets two sorted ranges and an output iterator, like the set algorithms of the standard
// library. Their output is sorted as well, so it can be inserted at the end.
template <class Combine>
Plain Combined(const Plain& a, const Plain& b, Combine combine) {
  Plain result;
  combine(a.begin(), a.end(), b.begin(), b.end(), std::inserter(result, result.end()));
  return result;
}
// The name of a function template can't be passed as an argument without choosing its types, so
// this wraps it in a generic lambda.
#define STD(algorithm) [](auto... arguments) { return std::algorithm(arguments...); }

TEST(RecordSet, OperationsMatchStdSets) {
  for (uint32_t seed = 0; seed < 3000; ++seed) {
    SCOPED_TRACE(seed);
    std::mt19937 random(seed);
    const auto draw = [&] {
      // Only seeds divisible by 600 draw dense sets, and then for three of four sets, because
      // these can have many thousands of members.
      return seed % 600 || random() % 4 == 0 ? RandomMembers(random) : DenseMembers(random);
    };
    Plain a = draw(), b = draw(), c = draw();
    Set setA = From(a), setB = From(b), setC = From(c);
    Plain both = Combined(a, b, STD(set_intersection)), any = Combined(a, b, STD(set_union));
    Plain onlyA = Combined(a, b, STD(set_difference));

    for (uint32_t n = 0; const CTumbler& member : a) {
      ASSERT_EQ(setA.At(n), member);
      // `LowerBound` must undo `At`: the member with ordinal n is found at n again.
      ASSERT_EQ(setA.LowerBound(member), n++);
    }
    ASSERT_EQ(Set::Decode(setA.Encode()), setA);
    const Stored stored = setA.Encode();
    // Delivers the stored bytes in random pieces of up to 5000, so a piece can end anywhere. Once
    // `at` reaches the end, the count is 0, and the empty piece tells the decoder to stop.
    ASSERT_EQ(Set::Decode([&, at = size_t{0}]() mutable {
                const size_t count = std::min<size_t>(random() % 5000 + 1, stored.size() - at);
                return common::Bytes(stored).subspan(std::exchange(at, at + count), count);
              }),
              setA);
    // Without an output, the encoder only counts, and its size must match that of the real
    // encoding.
    SetEncoder counter;
    for (const CTumbler& member : a) counter.Append(member, nullptr);
    counter.Finish(nullptr);
    ASSERT_EQ(counter.Size(), setA.Encode().size());
    ASSERT_EQ(Union(setA, setB), From(any));
    ASSERT_EQ(Union({&setA, &setB, &setC}), From(Combined(any, c, STD(set_union))));
    ASSERT_EQ(Intersection(setA, setB), From(both));
    ASSERT_EQ(Intersection({&setA, &setB, &setC}), From(Combined(both, c, STD(set_intersection))));
    ASSERT_EQ(SymmetricDifference(setA, setB), From(Combined(a, b, STD(set_symmetric_difference))));
    ASSERT_EQ(Difference(setA, setB), From(onlyA));
    // Members are removed before others are added, so one that is in both B and C remains. From A
    // = {1, 2}, B = {2, 3} and C = {3}, the result is {1, 3}.
    ASSERT_EQ(Merge(setA, setC, setB), From(Combined(onlyA, c, STD(set_union))));
    ASSERT_EQ(Intersects(setA, setB), !both.empty());
    ASSERT_EQ(IsSubset(setA, setB), onlyA.empty());

    // Adds what only B has, takes out the members that are also in C, and then puts these back. A
    // member that changes sides this way must leave the other list, so `added` and `removed` never
    // overlap.
    LargeSetChanges delta;
    delta.Add(Difference(setB, setA));
    Set gone = Intersection(delta.ApplyTo(setA), setC);
    delta.Remove(gone);
    ASSERT_EQ(delta.ApplyTo(setA), Difference(Union(setA, setB), setC));
    delta.Add(gone);
    ASSERT_EQ(delta.ApplyTo(setA), Union(setA, setB));
    ASSERT_FALSE(Intersects(delta.added, delta.removed));

    // `y` is never less than `x`; if they are equal, the range is empty.
    CTumbler x = RandomPosition(random, 300), y = std::max(x, RandomPosition(random, 300));
    auto from = a.lower_bound(x), to = a.lower_bound(y);
    uint32_t first = std::distance(a.begin(), from), count = std::distance(from, to);
    ASSERT_EQ(setA.GetCount(x, y), count);
    ASSERT_EQ(SelectRange(setA, x, y), From(Plain(from, to)));
    // `SelectRange` includes `x`, but `RemoveRange` keeps it. For {1, 2, 3, 4} with x = 2 and y =
    // 4, the first gives {2, 3} and the second leaves {1, 2, 4}.
    Plain outside(a.begin(), a.upper_bound(x));
    outside.insert(a.lower_bound(y), a.end());
    ASSERT_EQ(RemoveRange(setA, x, y), From(outside));
    ASSERT_EQ(Slice(setA, first, count), From(Plain(from, to)));
    // The first value is 0 for a match, 1 if the ordinal belongs to the next greater member, and
    // -1 if all members are less, with the last ordinal. In {2, 5}, 3 gives {1, 1} and 9 gives
    // {-1, 1}.
    ASSERT_EQ(setA.FindTumbler(x),
              from == a.end() ? (SearchResult{-1, setA.GetCount() - 1}) : (SearchResult{*from != x, first}));

    Set changed = setA;
    b.insert({x, y});
    std::vector<CTumbler> changes(b.begin(), b.end());
    // Adds members of A, so that removing often finds something to remove and adding often meets a
    // duplicate. Both calls must report whether the set has changed.
    std::ranges::sample(a, std::back_inserter(changes), 20, random);
    std::ranges::shuffle(changes, random);
    changes.resize(std::min<size_t>(changes.size(), 40));
    for (const CTumbler& member : changes) {
      if (random() % 2)
        ASSERT_EQ(changed.Add(member), a.insert(member).second);
      else
        ASSERT_EQ(changed.Remove(member), a.erase(member) == 1);
    }
    ASSERT_EQ(changed, From(a));
    ASSERT_EQ(Union(changed, setC), From(Combined(a, c, STD(set_union))));
  }
}

TEST(RecordSet, RunsCanHaveAnyLength) {
  Set set;
  SetWriter out(set);
  // Covers 1 to 70000, and the next run covers 70002 to 140001. Ordinal 69999 is thus the end of
  // the first run and 70000 the start of the second, with 70001 missing between them.
  out.Append(PackedPosition(CTumbler{1}), 70000);
  out.Append(PackedPosition(CTumbler{70002}), 70000);
  out.Append(PackedPosition(CTumbler{200000, 1, 1}), 70000);
  out.Append(CTumbler{200000, 1, 70002});
  for (const auto& [n, member] : {std::pair<uint32_t, CTumbler>{69999, {70000}},
                                  {70000, {70002}},
                                  {139999, {140001}},
                                  {209999, {200000, 1, 70000}},
                                  {210000, {200000, 1, 70002}}}) {
    EXPECT_EQ(set.At(n), member);
    EXPECT_EQ(set.FindTumbler(member), (SearchResult{0, n}));
  }
  EXPECT_EQ(set.FindTumbler({70001}), (SearchResult{1, 70000}));
}

// This happens when a long text between others is deleted and restored.
TEST(RecordSet, MembersCanBeRemovedAndAddedOneByOne) {
  constexpr uint32_t kGap = 64, kMembers = 3000;
  const CTumbler before{5}, after{6};
  Set set{before};
  SetWriter out(set);
  for (uint32_t i = 1; i <= kMembers; ++i) out.Append(CTumbler{5, i * kGap});
  out.Append(after);
  const Set whole = set;
  for (uint32_t i = kMembers; i > 0; --i) {
    ASSERT_TRUE(set.Remove({5, i * kGap}));
    // Members are removed from the last to the first. `before` and i - 1 others then remain in
    // front of `after`, so its ordinal is i.
    ASSERT_EQ(set.FindTumbler(after), (SearchResult{0, i}));
  }
  EXPECT_EQ(set, (Set{before, after}));
  for (uint32_t i = 1; i <= kMembers; ++i) {
    ASSERT_TRUE(set.Add({5, i * kGap}));
    ASSERT_EQ(set.FindTumbler(after), (SearchResult{0, i + 1}));
  }
  EXPECT_EQ(set, whole);
  // Add each member before the previous one.
  set = {before, after};
  for (uint32_t i = kMembers; i > 0; --i) {
    ASSERT_TRUE(set.Add({5, i * kGap}));
    // Now the members from i to `kMembers` are in the set. Together with `before`, that puts
    // `after` at kMembers - i + 2, which is 2 in the first step.
    ASSERT_EQ(set.FindTumbler(after), (SearchResult{0, kMembers - i + 2}));
  }
  EXPECT_EQ(set, whole);
  // Adding members in the least convenient order may cost some memory, but less than twice that of
  // a set written in order.
  EXPECT_LT(set.GetMemory(), 2 * whole.GetMemory());
}

TEST(RecordSet, HasDocumentedStoredForm) {
  Set thousand;
  SetWriter(thousand).Append(PackedPosition(CTumbler{1}), 1000);
  struct {
    Set set;
    Stored stored;
  } cases[] = {
      {{}, {}},
      {{{1}, {2}, {3}, {7}, {7, 2}, {7, 5}, {9}}, {0, 8, 9, 1, 7, 8, 4, 10, 4, 7}},
      {thousand, {0, 0x86, 0x6D}},
      {{{1}, {5}}, {6, 9}},
      {{{3, 1}}, {2, 8, 3, 6}},
      {{{3, 1}, {3, 2}, {4}}, {2, 8, 3, 6, 6, 4, 7, 4, 6}},
      {{{122}}, {127}},
      {{{123}}, {0x80, 0}},
      {{{CTumbler::kMaxPart}}, {0x8E, 0xFE, 0xFE, 0xFE, 0x7F}},
      {{{2}, {2, 3, 4}, {5, 6, 7, 8}, {5, 7, 1}},
       {7, 3, 8, 3, 9, 4, 9, 8, 1, 8, 11, 12, 3, 13, 4, 13, 12, 1, 6, 3, 6}},
  };
  // Compares with literal bytes in both directions. If encoder and decoder changed in the same
  // way, a round trip would still succeed, but sets in existing infobases would become unreadable.
  for (auto& [set, stored] : cases) {
    EXPECT_EQ(set.Encode(), stored);
    EXPECT_EQ(Set::Decode(stored), set);
  }
}

TEST(RecordSet, RejectsInvalidData) {
  for (const Stored& stored : {
           Stored{4, 6, 4, 6},                          // removes the only part
           Stored{6, 5},                                // the same member twice
           Stored{6, 0},                                // ends within a run
           Stored{0, 0x8E, 0xFE, 0xFE, 0xFE, 0x7F, 6},  // exceeds the maximum part
           Stored{2, 6, 6, 6, 6},                       // lacks the last part
       })
    EXPECT_THROW(Set::Decode(stored), common::CException);
  Stored deep;
  for (int i = 0; i < 63; ++i) deep.insert(deep.end(), {1, 6});
  EXPECT_THROW(Set::Decode(deep), common::CException);

  std::mt19937 random(1);
  for (int i = 0; i < 50000; ++i) {
    Stored stored(random() % 20);
    // Two thirds of the bytes are below 12, like most bytes in the short examples above, so that
    // more of the random data gets past the first checks.
    for (uint8_t& byte : stored) byte = static_cast<uint8_t>(random() % 3 ? random() % 12 : random());
    try {
      Set set = Set::Decode(stored);
      // Compares the sets and not the bytes, since accepted data needn't be in the form that
      // `Encode` would write.
      ASSERT_EQ(Set::Decode(set.Encode()), set);
    } catch (const common::CException&) {
    }
  }
}

}  // namespace
}  // namespace storage
