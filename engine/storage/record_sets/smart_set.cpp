/*
 * Combines sets of records together with the hits stored for each record. The basic operations
 * open cursors for the members and hit readers for their data, let a traversal function find runs
 * of members that are in one or several inputs, and append the results in increasing order to a
 * writer, whose `Finish` returns the new set. Hits of a record that several inputs share go
 * through a merger, which is cleared for each record. If the caller wants no hits, unions and
 * intersections are left to the plain set operations. Distances between records are measured in
 * record numbers, which `NumberedMembers` derives from a reference set.
 */
#include "engine/storage/record_sets/smart_set.h"

#include <algorithm>
#include <ranges>

#include "engine/storage/record_sets/hit_merger.h"
#include "engine/storage/record_sets/set_traversal.h"

namespace storage {
namespace {

std::vector<const Set*> GetPlainSets(SmartSets sets) {
  return {sets.begin(), sets.end()};
}

CSmartSet KeepHits(const CSmartSet& set, HitData keep) {
  return CSmartSet(set, keep, keep.frequencies ? set.Frequencies() : CFreqSet(),
                   keep.offsets ? set.Offsets() : COffsetSet());
}

enum class Members { kAny, kWords };  // whether to combine the sets as in `Union` or as in `UnionOfWords`

CSmartSet Unite(const CSmartSet& a, const CSmartSet& b, HitData keep, Members members) {
  SmartSetWriter out(keep);
  SetCursor atA(a), atB(b);
  HitReader hitsA(a), hitsB(b);
  HitMerger merged;
  VisitBoth(
      atA, atB, [&](const SetCursor& at, uint32_t count) { out.Append(at, count, hitsA); },
      [&](const SetCursor& at, uint32_t count) { out.Append(at, count, hitsB); },
      [&](const SetCursor& inA, const SetCursor& inB, uint32_t count) {
        // `Ordinal` is the index of the run's first member in its own set, so the same record has
        // a different index in each reader. If the run starts at index 7 in `a` and 2 in `b`, its
        // third record takes hits 9 and 4.
        for (uint32_t i = 0; i < count; ++i) {
          merged.Clear();
          merged.Add(hitsA, inA.Ordinal() + i, keep);
          merged.Add(hitsB, inB.Ordinal() + i, keep);
          if (members == Members::kWords) merged.DropOffsetsIfIncomplete();
          merged.WriteTo(out, inA.GetPackedPosition().AdvanceBy(i));
        }
      });
  return out.Finish();
}

// Five sets are split into 2 and 3, and the 3 into 1 and 2. Neither half can be empty, because the
// lines before the split handle up to two sets.
CSmartSet Unite(SmartSets sets, HitData keep, Members members) {
  if (!keep.HasAny()) return CSmartSet(Union(GetPlainSets(sets)));
  // The result has no members, but it still declares the requested hit data.
  if (sets.empty()) return KeepHits({}, keep);
  if (sets.size() == 1) return KeepHits(*sets[0], keep);
  if (sets.size() == 2) return Unite(*sets[0], *sets[1], keep, members);
  // Combine the sets in halves, so that each hit is copied only a few times.
  const size_t half = sets.size() / 2;
  return Unite(Unite(sets.first(half), keep, members), Unite(sets.subspan(half), keep, members), keep,
               members);
}

// Iterates over a set, and assigns a number to each member: its index in `records`. A member that isn't in
// `records` gets the index of the next record there.
class NumberedMembers {
 public:
  NumberedMembers(const Set& set, const Set& records) : at_(set), record_(records) { FindRecord(); }

  bool AtEnd() const { return at_.AtEnd(); }
  const SetCursor& At() const { return at_; }
  uint32_t Number() const { return record_.Ordinal(); }
  // Returns how many members of the current run have a smaller number than `number`, which must be greater
  // than the current one.
  uint32_t CountBefore(uint32_t number) const {
    // A member that isn't in `records` shares its number with the next record, so nothing is known
    // about the members after it. One is a valid answer, since `number` is greater than the
    // current number.
    if (record_.AtEnd() || record_.GetPackedPosition() != at_.GetPackedPosition()) return 1;
    // While both cursors are inside runs, members and numbers advance in step. With 10 members and
    // 6 records left, the current number 3 and the limit 7, the result is 4.
    return std::min({at_.CountRemainingInRun(), record_.CountRemainingInRun(), number - Number()});
  }
  void Skip(uint32_t count) {
    at_.Skip(count);
    FindRecord();
  }
  // Moves to the first member numbered `number` or higher. Such members start right after record
  // `number - 1`, not at record `number`, because those between the two also count as `number`.
  void SkipTo(uint32_t number) {
    if (number <= Number()) return;
    record_.SkipToOrdinal(number - 1);
    at_.SkipTo(record_.GetPackedPosition());
    // A member that is record `number - 1` itself still has the smaller number.
    if (!at_.AtEnd() && at_.GetPackedPosition() == record_.GetPackedPosition()) at_.Next();
    FindRecord();
  }

 private:
  // Puts `record_` on the first record at or after the current member. Each method that moves
  // `at_` must end with this call. When no members are left, `record_` stays where it was.
  void FindRecord() {
    if (!at_.AtEnd()) record_.SkipTo(at_.GetPackedPosition());
  }

  SetCursor at_, record_;
};

}  // namespace

CSmartSet Union(SmartSets sets, HitData hitsToKeep) {
  return Unite(sets, hitsToKeep, Members::kAny);
}

CSmartSet UnionOfWords(SmartSets sets, HitData hitsToKeep) {
  return Unite(sets, hitsToKeep, Members::kWords);
}

CSmartSet Intersection(SmartSets sets, HitData hitsToKeep) {
  if (!hitsToKeep.HasAny()) return CSmartSet(Intersection(GetPlainSets(sets)));
  // `VisitIntersection` needs at least one cursor.
  if (sets.empty()) return KeepHits({}, hitsToKeep);

  std::vector<SetCursor> cursors;
  std::vector<HitReader> hits;
  // The cursor and the reader of a set must have the same index, because the callback below pairs
  // them by it.
  for (const CSmartSet* set : sets) cursors.emplace_back(*set), hits.emplace_back(*set);
  SmartSetWriter out(hitsToKeep);
  HitMerger merged;
  VisitIntersection(cursors, [&](uint32_t count) {
    for (uint32_t member = 0; member < count; ++member) {
      merged.Clear();
      for (size_t i = 0; i < sets.size(); ++i) merged.Add(hits[i], cursors[i].Ordinal() + member, hitsToKeep);
      merged.WriteTo(out, cursors[0].GetPackedPosition().AdvanceBy(member));
    }
  });
  return out.Finish();
}

CSmartSet Intersect(const CSmartSet& set, const Set& filter) {
  SmartSetWriter out(set.GetHitData());
  SetCursor at(set), in(filter);
  HitReader hits(set);
  VisitBoth(at, in, SkipMembers(), SkipMembers(),
            [&](const SetCursor& at, const SetCursor&, uint32_t count) { out.Append(at, count, hits); });
  return out.Finish();
}

CSmartSet Intersect(const CSmartSet& set, const CRangeSet& ranges) {
  // The plain members within the ranges become the filter, so the hits are copied in only one
  // place.
  return Intersect(set, Intersect(set.GetOrderedSet(), ranges));
}

CSmartSet RemoveRecords(const CSmartSet& set, const Set& removedRecords) {
  // With an empty upper layer, merging only leaves out the changed records of the lower one.
  return Merge(set, {}, removedRecords);
}

CSmartSet RemoveMatchesWithWord(const CSmartSet& matches, const CSmartSet& word) {
  SmartSetWriter out(matches.GetHitData());
  SetCursor atMatches(matches), atWord(word);
  HitReader hits(matches), wordHits(word);
  std::vector<uint32_t> kept;
  VisitBoth(
      atMatches, atWord, [&](const SetCursor& at, uint32_t count) { out.Append(at, count, hits); },
      SkipMembers(),
      [&](const SetCursor& at, const SetCursor& inWord, uint32_t count) {
        for (uint32_t i = 0; i < count; ++i) {
          const auto offsets = hits.GetOffsets(at.Ordinal() + i),
                     words = wordHits.GetOffsets(inWord.Ordinal() + i);
          kept.clear();
          // Each pass handles the group of consecutive offsets from `start` up to but not
          // including `end`. For the offsets 3, 4, 9 and a word at 4, the group 3, 4 is dropped
          // and 9 is kept.
          for (size_t start = 0, end = 1; start < offsets.size(); start = end++) {
            while (end < offsets.size() && offsets[end] == offsets[end - 1] + 1) ++end;
            // Both lists must be sorted: the first word offset at or after the group's start
            // decides whether the group contains any.
            const auto first = std::ranges::lower_bound(words, offsets[start]);
            if (first == words.end() || *first > offsets[end - 1])
              kept.insert(kept.end(), offsets.begin() + start, offsets.begin() + end);
          }
          if (kept.empty()) continue;
          const uint64_t frequency = hits.GetFrequency(at.Ordinal() + i);
          // The frequency shrinks in proportion to the offsets kept, rounded down: 6 with 1 of 3
          // offsets left becomes 2. The product is calculated in 64 bits, and `offsets` can't be
          // empty here because `kept` isn't.
          out.Append(at.GetPackedPosition().AdvanceBy(i),
                     static_cast<uint32_t>(frequency * kept.size() / offsets.size()), kept);
        }
      });
  return out.Finish();
}

// A record of `upper` replaces the one in `lower`, even if it isn't in `changedRecords`. With 1,
// 2, 3 below, 2 and 5 above and 3 changed, the result is 1 from below, and 2 and 5 from above.
CSmartSet Merge(const CSmartSet& lower, const CSmartSet& upper, const Set& changedRecords) {
  SmartSetWriter out({lower.GetHitData().frequencies || upper.GetHitData().frequencies,
                      lower.GetHitData().offsets || upper.GetHitData().offsets});
  // This set is small, because most changed records don't contain the word.
  Set hidden = Union(Intersection(lower, changedRecords), upper);
  SetCursor atBelow(lower), atHidden(hidden), atOwn(upper);
  HitReader hitsBelow(lower), hitsOwn(upper);
  VisitBoth(
      atBelow, atHidden,
      [&](const SetCursor& at, uint32_t count) {
        // `hidden` contains all of `upper`, so no own record lies inside this run. Writing the own
        // records before it first keeps the output in order. They can span several runs, hence the
        // loop.
        while (uint32_t before = atOwn.CountInRunBefore(at.GetPackedPosition())) {
          out.Append(atOwn, before, hitsOwn);
          atOwn.Skip(before);
        }
        out.Append(at, count, hitsBelow);
      },
      SkipMembers(), [](const SetCursor&, const SetCursor&, uint32_t) {});
  VisitRemaining(atOwn, [&](const SetCursor& at, uint32_t count) { out.Append(at, count, hitsOwn); });
  return out.Finish();
}

// Slides over the sets by record number. `first` and `last` are the lowest and highest current
// numbers of the operands, and each match extends the pending interval from `from` to `to`, which
// is written once a gap follows.
CSmartSet FindNearbyRecords(const Set& records, SmartSets sets, uint32_t maxDistance, HitData hitsToKeep) {
  // If the distance is greater than the number of records, a further increase has no effect.
  maxDistance = std::max(std::min(maxDistance, records.GetCount() + 1), 2u);
  if (std::ranges::any_of(sets, &CSmartSet::Empty)) return KeepHits({}, hitsToKeep);

  const CSmartSet all = Union(sets, hitsToKeep);
  NumberedMembers found(all, records);
  HitReader hits(all);
  SmartSetWriter out(hitsToKeep);
  std::vector<NumberedMembers> operands;
  for (const CSmartSet* set : sets) operands.emplace_back(*set, records);
  // The first record number of the current match, and the number after its last one. Overlapping and adjacent
  // matches are combined.
  uint32_t from = 0, to = 0;
  // `found` only moves forward, which works because the intervals are taken in increasing order.
  const auto take = [&] {
    for (found.SkipTo(from); !found.AtEnd() && found.Number() < to;) {
      const uint32_t count = found.CountBefore(to);
      out.Append(found.At(), count, hits);
      found.Skip(count);
    }
  };
  LongLoop loop;
  while (std::ranges::none_of(operands, &NumberedMembers::AtEnd)) {
    loop.CountStep();
    const auto [first, last] =
        std::ranges::minmax(operands | std::views::transform(&NumberedMembers::Number));
    // The lowest number at which a window containing `last` can start. With a distance of 3 and
    // the numbers 4 and 5, this is 3. The windows starting at 3 and 4 both match, so the interval
    // covers 3 to 6.
    const uint32_t reach = last - std::min(last, maxDistance - 1);
    if (first < reach) {
      for (NumberedMembers& operand : operands) operand.SkipTo(reach);
      continue;
    }
    if (to < reach) {
      take();
      from = reach;
    }
    to = first + maxDistance;
    // Several members can share a number if they aren't in `records`, so one step may not be
    // enough.
    for (NumberedMembers& operand : operands)
      while (!operand.AtEnd() && operand.Number() == first) operand.Skip(1);
  }
  // The last interval is still pending when a set runs out of members.
  take();
  return out.Finish();
}

CSmartSet FindInSharedRanges(SmartSets sets, const CRangeSet& ranges, HitData hitsToKeep) {
  CRangeSet shared = ranges;
  // Each pass keeps only the ranges that also contain a member of the next set.
  for (const CSmartSet* set : sets) shared = RangesWithHits(shared, *set);
  std::vector<CSmartSet> inside;
  for (const CSmartSet* set : sets) inside.push_back(Intersect(*set, shared));
  std::vector<const CSmartSet*> all;
  // The pointers are taken only after `inside` is complete, because adding elements could move the
  // earlier ones.
  for (const CSmartSet& set : inside) all.push_back(&set);
  return Union(all, hitsToKeep);
}

CSmartSet Parents(const CSmartSet& set, const CRangeSet& ranges, bool includeMembers, HitData hitsToKeep) {
  // A heading is the start of its own range, so it is removed first. Otherwise it would count as
  // text below itself.
  CSmartSet parents(GetStartsOfRangesWithHits(ranges, Difference(set, ranges.Starts())));
  if (!includeMembers) return KeepHits(parents, hitsToKeep);
  const CSmartSet* both[] = {&parents, &set};
  return Union(both, hitsToKeep);
}

CSmartSet Children(const CSmartSet& set, const CRangeSet& ranges, const Set& filter, HitData hitsToKeep) {
  CSmartSet headings = Intersect(set, ranges.Starts());
  CSmartSet children(Intersect(filter, RangesWithHits(ranges, headings)));
  const CSmartSet* both[] = {&headings, &children};
  return Union(both, hitsToKeep);
}

CSmartSet Children(const CSmartSet& set, const FindRangeEnd& findRangeEnd, const Set& filter,
                   HitData hitsToKeep) {
  CRangeSet ranges;
  CTumbler from, to;
  for (SetCursor at(set); !at.AtEnd(); at.Next()) {
    CTumbler heading = at.Position();
    // Overlapping and adjacent ranges are joined: a new one starts only if the heading is beyond
    // the end so far.
    if (to < heading) {
      ranges.Append(from, to);
      from = heading;
    }
    // A nested heading can end before the one that contains it, so the end must not move back.
    to = std::max(to, findRangeEnd(heading));
  }
  // The loop appends a range only when the next one starts, so the last one is added here.
  ranges.Append(from, to);
  CSmartSet children(Intersect(filter, ranges));
  const CSmartSet* both[] = {&set, &children};
  return Union(both, hitsToKeep);
}

}  // namespace storage
