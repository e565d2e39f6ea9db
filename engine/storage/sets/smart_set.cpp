/*
 * Joins, cuts and replaces sets whose records carry hits, that is frequencies and offsets. The set
 * walks find which runs go out, a HitReader for an input fetches hits by ordinal, and a
 * SmartWriter collects both in ascending order; where several inputs have a record, a HitMerger
 * joins their hits first. Without hits to keep, union and intersection fall back on the plain set
 * operations. The searches by nearness and by ranges first work out which records count and then
 * take their hits from a union.
 */
#include "engine/storage/sets/smart_set.h"

#include <algorithm>
#include <ranges>

#include "engine/storage/sets/hit_merge.h"
#include "engine/storage/sets/set_walk.h"

namespace storage {
namespace {

std::vector<const Set*> Plain(SmartSets sets) {
  return {sets.begin(), sets.end()};
}

CSmartSet Keep(const CSmartSet& set, Hits keep) {
  return CSmartSet(set, keep, keep.frequencies ? set.Frequencies() : CFreqSet(),
                   keep.offsets ? set.Offsets() : COffsetSet());
}

enum class Members { kAny, kWords };  // as Union and UnionOfWords join them

CSmartSet Unite(const CSmartSet& a, const CSmartSet& b, Hits keep, Members members) {
  SmartWriter out(keep);
  SetCursor atA(a), atB(b);
  HitReader hitsA(a), hitsB(b);
  HitMerger merged;
  WalkTogether(
      atA, atB, [&](const SetCursor& at, uint32_t count) { out.Append(at, count, hitsA); },
      [&](const SetCursor& at, uint32_t count) { out.Append(at, count, hitsB); },
      [&](const SetCursor& inA, const SetCursor& inB, uint32_t count) {
        // Record by record, since a shared run can lie at different ordinals in the two sets.
        for (uint32_t i = 0; i < count; ++i) {
          merged.Clear();
          merged.Add(hitsA, inA.Ordinal() + i, keep);
          merged.Add(hitsB, inB.Ordinal() + i, keep);
          // Just for records found in both sets; a record that one set alone has is copied with
          // its offsets, if they are kept.
          if (members == Members::kWords) merged.ForgetOffsets();
          merged.WriteTo(out, inA.At().Plus(i));
        }
      });
  return out.Finish();
}

CSmartSet Unite(SmartSets sets, Hits keep, Members members) {
  if (!keep.Any()) return CSmartSet(Union(Plain(sets)));
  if (sets.empty()) return Keep({}, keep);
  if (sets.size() == 1) return Keep(*sets[0], keep);
  if (sets.size() == 2) return Unite(*sets[0], *sets[1], keep, members);
  // In halves, so that each hit is copied a few times only.
  const size_t half = sets.size() / 2;
  return Unite(Unite(sets.first(half), keep, members), Unite(sets.subspan(half), keep, members), keep,
               members);
}

// A set's members, each with the number of the record that it is, or that follows it.
class NumberedMembers {
 public:
  // With records (1), (3) and (5), member (3) has number 1 and member (4) has number 2.
  NumberedMembers(const Set& set, const Set& records) : at_(set), record_(records) { FindRecord(); }

  bool AtEnd() const { return at_.AtEnd(); }
  const SetCursor& At() const { return at_; }
  uint32_t Number() const { return record_.Ordinal(); }
  // Members of this run whose numbers lie below a greater one.
  uint32_t CountBefore(uint32_t number) const {
    // A member that is no record counts alone, as the next one may have the same number or a later
    // one. On a record, both runs count up together and the numbers with them.
    if (record_.AtEnd() || record_.At() != at_.At()) return 1;
    return std::min({at_.RunLeft(), record_.RunLeft(), number - Number()});
  }
  void Skip(uint32_t count) {
    at_.Skip(count);
    FindRecord();
  }
  void SkipTo(uint32_t number) {
    if (number <= Number()) return;
    // The members wanted lie behind record `number` - 1, so the cursor goes there and steps over a
    // member that is this very record. For number 2 among records (1), (3) and (5), it passes what
    // lies up to and including (3); (4) would be the first to stop at.
    record_.SkipToOrdinal(number - 1);
    at_.SkipTo(record_.At());
    if (!at_.AtEnd() && at_.At() == record_.At()) at_.Next();
    FindRecord();
  }

 private:
  void FindRecord() {
    // Keeps `record_` at the first record that does not lie before the member, so it has to follow
    // each move of `at_`.
    if (!at_.AtEnd()) record_.SkipTo(at_.At());
  }

  SetCursor at_, record_;
};

}  // namespace

CSmartSet Union(SmartSets sets, Hits keep) {
  return Unite(sets, keep, Members::kAny);
}

CSmartSet UnionOfWords(SmartSets sets, Hits keep) {
  return Unite(sets, keep, Members::kWords);
}

CSmartSet Intersection(SmartSets sets, Hits keep) {
  if (!keep.Any()) return CSmartSet(Intersection(Plain(sets)));
  // The walk below takes its lead from the first cursor, so there must be one.
  if (sets.empty()) return Keep({}, keep);

  std::vector<SetCursor> cursors;
  std::vector<HitReader> hits;
  for (const CSmartSet* set : sets) cursors.emplace_back(*set), hits.emplace_back(*set);
  SmartWriter out(keep);
  HitMerger merged;
  // At each call the cursors stand on the same record, though at ordinals of their own: the place
  // can come from the first, but the hits need each set's own ordinal.
  WalkShared(cursors, [&](uint32_t count) {
    for (uint32_t member = 0; member < count; ++member) {
      merged.Clear();
      for (size_t i = 0; i < sets.size(); ++i) merged.Add(hits[i], cursors[i].Ordinal() + member, keep);
      merged.WriteTo(out, cursors[0].At().Plus(member));
    }
  });
  return out.Finish();
}

CSmartSet Within(const CSmartSet& set, const Set& universe) {
  SmartWriter out(set.Has());
  SetCursor at(set), in(universe);
  HitReader hits(set);
  // What one side alone has falls away; shared runs take their hits from `set`.
  WalkTogether(at, in, Skipped(), Skipped(),
               [&](const SetCursor& at, const SetCursor&, uint32_t count) { out.Append(at, count, hits); });
  return out.Finish();
}

CSmartSet Within(const CSmartSet& set, const CRangeSet& ranges) {
  return Within(set, Within(set.GetOrderedSet(), ranges));
}

CSmartSet Without(const CSmartSet& set, const Set& gone) {
  return Merge(set, {}, gone);
}

// Gives the records of `own`, and those of `below` that are neither touched nor in `own`. With 1
// to 4 below, 3 as own and 2 and 3 touched, `hidden` is 2 and 3, and the result is 1 from below, 3
// from own and 4 from below.
CSmartSet Merge(const CSmartSet& below, const CSmartSet& own, const Set& touched) {
  SmartWriter out(
      {below.Has().frequencies || own.Has().frequencies, below.Has().offsets || own.Has().offsets});
  Set hidden = Union(Intersection(below, touched), own);  // most of what was touched lacks the word
  SetCursor atBelow(below), atHidden(hidden), atOwn(own);
  HitReader hitsBelow(below), hitsOwn(own);
  WalkTogether(
      atBelow, atHidden,
      [&](const SetCursor& at, uint32_t count) {
        // `own` is part of `hidden`, so the walk has already cut this run off before the next
        // hidden member. Own records that are due lie ahead of the run and must be written first
        // to keep the order.
        while (uint32_t before = atOwn.RunBefore(at.At())) {
          out.Append(atOwn, before, hitsOwn);
          atOwn.Skip(before);
        }
        out.Append(at, count, hitsBelow);
      },
      Skipped(), [](const SetCursor&, const SetCursor&, uint32_t) {});
  // Own records behind the last one taken from `below` are still waiting.
  WalkRest(atOwn, [&](const SetCursor& at, uint32_t count) { out.Append(at, count, hitsOwn); });
  return out.Finish();
}

CSmartSet RecordsNear(const Set& records, SmartSets sets, uint32_t distance, Hits keep) {
  distance = std::max(std::min(distance, records.GetCount() + 1), 2u);  // more would find no more
  if (std::ranges::any_of(sets, &CSmartSet::Empty)) return Keep({}, keep);

  const CSmartSet all = Union(sets, keep);
  NumberedMembers found(all, records);
  HitReader hits(all);
  SmartWriter out(keep);
  std::vector<NumberedMembers> operands;
  for (const CSmartSet* set : sets) operands.emplace_back(*set, records);
  uint32_t from = 0, to = 0;  // windows that hold all sets, as far as they touch one another
  const auto take = [&] {
    for (found.SkipTo(from); !found.AtEnd() && found.Number() < to;) {
      const uint32_t count = found.CountBefore(to);
      out.Append(found.At(), count, hits);
      found.Skip(count);
    }
  };
  LongLoop loop;
  while (std::ranges::none_of(operands, &NumberedMembers::AtEnd)) {
    loop.Step();
    const auto [first, last] =
        std::ranges::minmax(operands | std::views::transform(&NumberedMembers::Number));
    // The lowest number at which a window that holds `last` can begin. For distance 3 and the
    // numbers 5 and 6 it is 4, and the window ends before 5 + 3 = 8, so numbers 4 to 7 come in.
    const uint32_t reach = last - std::min(last, distance - 1);
    if (first < reach) {
      // The lowest number is too far from the highest to share a window with it. SkipTo leaves
      // those alone that have reached this number.
      for (NumberedMembers& operand : operands) operand.SkipTo(reach);
      continue;
    }
    // Windows that overlap or touch grow into one. Otherwise the one before is written out and a
    // new one begins; as both ends only rise, `found` passes through the union once.
    if (to < reach) {
      take();
      from = reach;
    }
    to = first + distance;
    // Leaves the lowest number behind, so that the loop moves on. Several members can share a
    // number when they lie between the same two records.
    for (NumberedMembers& operand : operands)
      while (!operand.AtEnd() && operand.Number() == first) operand.Skip(1);
  }
  // A window is written when a later one begins, so the last is still open here.
  take();
  return out.Finish();
}

CSmartSet RangesShared(SmartSets sets, const CRangeSet& ranges, Hits keep) {
  CRangeSet shared = ranges;
  // Each set narrows the ranges that those before it have left.
  for (const CSmartSet* set : sets) shared = WithHits(shared, *set);
  std::vector<CSmartSet> inside;
  for (const CSmartSet* set : sets) inside.push_back(Within(*set, shared));
  std::vector<const CSmartSet*> all;
  // The pointers are taken once `inside` is complete, since push_back may move its elements.
  for (const CSmartSet& set : inside) all.push_back(&set);
  return Union(all, keep);
}

CSmartSet Parents(const CSmartSet& set, const CRangeSet& ranges, bool withMembers, Hits keep) {
  // The starts are taken out first, so a start that is itself in the set does not bring in its
  // range just by being there.
  CSmartSet parents(StartsWithHits(ranges, Difference(set, ranges.Starts())));
  if (!withMembers) return Keep(parents, keep);
  const CSmartSet* both[] = {&parents, &set};
  return Union(both, keep);
}

CSmartSet Children(const CSmartSet& set, const CRangeSet& ranges, const Set& filter, Hits keep) {
  // Headings come in with their hits and whatever `filter` says; the children are made from a
  // plain set and bring no hits.
  CSmartSet headings = Within(set, ranges.Starts());
  CSmartSet children(Within(filter, WithHits(ranges, headings)));
  const CSmartSet* both[] = {&headings, &children};
  return Union(both, keep);
}

CSmartSet Children(const CSmartSet& set, const RangeEndOf& endOf, const Set& filter, Hits keep) {
  CRangeSet under;
  CTumbler from, to;
  for (SetCursor at(set); !at.AtEnd(); at.Next()) {
    CTumbler heading = at.Position();
    // A heading inside the open range, or right at its end, is folded into it. Headings (2) and
    // (3) that end at (4), then (5) that ends at (6), give the ranges (2) to (4) and (5) to (6).
    if (to < heading) {
      under.Append(from, to);
      from = heading;
    }
    to = std::max(to, endOf(heading));
  }
  // The loop adds a range when the next one opens, so the last is added here.
  under.Append(from, to);
  CSmartSet children(Within(filter, under));
  const CSmartSet* both[] = {&set, &children};
  return Union(both, keep);
}

}  // namespace storage
