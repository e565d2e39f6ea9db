#include "engine/storage/sets/smart_set.h"

#include "engine/storage/sets/hit_merge.h"
#include "engine/storage/sets/set_walk.h"

namespace storage {
namespace {

CSmartSet Keep(const CSmartSet& set, Hits keep) {
  return CSmartSet(set, keep, keep.frequencies ? set.Frequencies() : CFreqSet(),
                   keep.offsets ? set.Offsets() : COffsetSet());
}

CSmartSet Unite(const CSmartSet& a, const CSmartSet& b, Hits keep) {
  SmartWriter out(keep);
  SetCursor atA(a), atB(b);
  HitReader hitsA(a), hitsB(b);
  HitMerger merged;
  WalkTogether(
      atA, atB, [&](const SetCursor& at, uint32_t count) { out.Append(at, count, hitsA); },
      [&](const SetCursor& at, uint32_t count) { out.Append(at, count, hitsB); },
      [&](const SetCursor& inA, const SetCursor& inB, uint32_t count) {
        for (uint32_t i = 0; i < count; ++i) {
          merged.Clear();
          merged.Add(hitsA, inA.Ordinal() + i, keep);
          merged.Add(hitsB, inB.Ordinal() + i, keep);
          merged.WriteTo(out, inA.At().Plus(i));
        }
      });
  return out.Finish();
}

std::vector<const Set*> Plain(SmartSets sets) {
  return {sets.begin(), sets.end()};
}

}  // namespace

CSmartSet Union(SmartSets sets, Hits keep) {
  if (!keep.Any()) return CSmartSet(Union(Plain(sets)));
  if (sets.empty()) return Keep({}, keep);
  if (sets.size() == 1) return Keep(*sets[0], keep);
  if (sets.size() == 2) return Unite(*sets[0], *sets[1], keep);
  // In halves, so that each hit is copied a few times only.
  return Unite(Union(sets.first(sets.size() / 2), keep), Union(sets.subspan(sets.size() / 2), keep), keep);
}

CSmartSet Intersection(SmartSets sets, Hits keep) {
  if (!keep.Any()) return CSmartSet(Intersection(Plain(sets)));
  if (sets.empty()) return Keep({}, keep);

  std::vector<SetCursor> cursors;
  std::vector<HitReader> hits;
  for (const CSmartSet* set : sets) cursors.emplace_back(*set), hits.emplace_back(*set);
  SmartWriter out(keep);
  HitMerger merged;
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

CSmartSet Merge(const CSmartSet& below, const CSmartSet& own, const Set& touched) {
  SmartWriter out(
      {below.Has().frequencies || own.Has().frequencies, below.Has().offsets || own.Has().offsets});
  Set hidden = Union(Intersection(below, touched), own);  // most of what was touched lacks the word
  SetCursor atBelow(below), atHidden(hidden), atOwn(own);
  HitReader hitsBelow(below), hitsOwn(own);
  WalkTogether(
      atBelow, atHidden,
      [&](const SetCursor& at, uint32_t count) {
        while (uint32_t before = atOwn.RunBefore(at.At())) {
          out.Append(atOwn, before, hitsOwn);
          atOwn.Skip(before);
        }
        out.Append(at, count, hitsBelow);
      },
      Skipped(), [](const SetCursor&, const SetCursor&, uint32_t) {});
  WalkRest(atOwn, [&](const SetCursor& at, uint32_t count) { out.Append(at, count, hitsOwn); });
  return out.Finish();
}

CSmartSet RecordsNear(const Set& records, SmartSets sets, uint32_t distance, Hits keep) {
  distance = std::max(distance, 2u);
  for (const CSmartSet* set : sets)
    if (set->Empty()) return Keep({}, keep);

  struct Operand {
    SetCursor at, in;  // in its own set, and among the records
    bool isNear = false;
  };
  std::vector<Operand> operands;
  for (const CSmartSet* set : sets) operands.push_back({SetCursor(*set), SetCursor(records)});
  Set near;
  LongLoop loop;
  while (!operands.empty() && !operands[0].at.AtEnd()) {
    loop.Step();
    for (auto next = operands.begin(); next != operands.end(); ++next) {  // equal ones keep their order
      next->in.SkipTo(next->at.At());
      const auto place =
          std::upper_bound(operands.begin(), next, *next,
                           [](const Operand& a, const Operand& b) { return a.at.At() < b.at.At(); });
      std::rotate(place, next, next + 1);
    }
    if (operands.back().in.Ordinal() - operands[0].in.Ordinal() < distance)
      for (Operand& operand : operands) operand.isNear = true;
    if (std::exchange(operands[0].isNear, false)) near.Add(operands[0].at.Position());
    operands[0].at.Next();
  }
  for (const Operand& operand : operands)
    if (operand.isNear) near.Add(operand.at.Position());
  return Within(Union(sets, keep), near);
}

CSmartSet RangesShared(SmartSets sets, const CRangeSet& ranges, Hits keep) {
  CRangeSet shared = ranges;
  for (const CSmartSet* set : sets) shared = WithHits(shared, *set);
  std::vector<CSmartSet> inside;
  for (const CSmartSet* set : sets) inside.push_back(Within(*set, shared));
  std::vector<const CSmartSet*> all;
  for (const CSmartSet& set : inside) all.push_back(&set);
  return Union(all, keep);
}

CSmartSet Parents(const CSmartSet& set, const CRangeSet& ranges, bool withMembers, Hits keep) {
  CSmartSet parents(StartsWithHits(ranges, Difference(set, ranges.Starts())));
  if (!withMembers) return Keep(parents, keep);
  const CSmartSet* both[] = {&parents, &set};
  return Union(both, keep);
}

CSmartSet Children(const CSmartSet& set, const CRangeSet& ranges, const Set& filter, Hits keep) {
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
    if (to < heading) {
      under.Append(from, to);
      from = heading;
    }
    to = std::max(to, endOf(heading));
  }
  under.Append(from, to);
  CSmartSet children(Within(filter, under));
  const CSmartSet* both[] = {&set, &children};
  return Union(both, keep);
}

}  // namespace storage
