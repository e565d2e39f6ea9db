/*
 * Computes unions, intersections, differences and slices of record sets, and tests them for
 * overlap and containment. Union, Intersection and the two differences share `Walk`, which moves a
 * cursor through each set and sends the result to a `SetWriter`. Runs go to a callback for members
 * of the first set, the second or both, while stretches where both cursors are in bitmaps are
 * combined by a bitwise operator. The callbacks and the operator of an operation must agree, or
 * the result would depend on how the members are stored.
 */
#include <functional>

#include "engine/storage/record_sets/set_traversal.h"

namespace storage {
namespace {

auto AppendTo(SetWriter& out) {
  return [&out](const SetCursor& from, uint32_t count) { out.Append(from.GetPackedPosition(), count); };
}
auto AppendBothTo(SetWriter& out) {
  return [&out](const SetCursor& from, const SetCursor&, uint32_t count) {
    out.Append(from.GetPackedPosition(), count);
  };
}
constexpr auto kDropBoth = [](const SetCursor&, const SetCursor&, uint32_t) {};

// If both cursors are in bitmaps, combines the bitmaps 64 bits at a time, until one of them ends. Returns
// false if there is nothing to combine.
template <class Combine>
bool CombineBitmaps(SetCursor& a, SetCursor& b, SetWriter& out, Combine&& combine) {
  constexpr int64_t kWord = PositionBitmap::kWordBits;
  if (!a.GetBitmap() || !b.GetBitmap() || a.GetBitmapStart().furtherPartCount ||
      b.GetBitmapStart().furtherPartCount)
    return false;
  const uint64_t startA = a.GetBitmapStart().key, startB = b.GetBitmapStart().key,
                 step = a.GetBitmapStart().Step();
  // Indexes can be aligned only if both bitmaps have the same step. With a step of 1, the upper
  // halves of the keys must match too.
  if (b.GetBitmapStart().Step() != step || (step == 1 && (startA ^ startB) >> 32)) return false;
  // The following indexes are relative to the start of the first bitmap.
  const int64_t behind = static_cast<int64_t>(startB / step) - static_cast<int64_t>(startA / step);
  // For example, with step 1 and starts 1000 and 1064, `behind` is 64, so index 10 in b is index
  // 74 here.
  const int64_t end = std::min<int64_t>(a.GetBitmapEnd(), b.GetBitmapEnd() + behind);
  int64_t at = std::min<int64_t>(a.GetBitmapIndex(), b.GetBitmapIndex() + behind);
  if (at >= end) return false;
  for (; at < end; at += kWord) {
    uint64_t bits = combine(a.GetBitmap()->GetBitsFrom(at), b.GetBitmap()->GetBitsFrom(at - behind));
    // Drops bits from `end` on, because the cursors stop there and those members are still to be
    // visited. If 10 positions are left, bits 0 to 9 stay.
    if (end - at < kWord) bits &= ~(~uint64_t{0} << (end - at));
    PackedPosition first;
    // `at` can be negative if b's bitmap starts first. The unsigned arithmetic wraps around to the
    // right key: with starts 1000 and 900, -100 gives 900.
    first.key = startA + static_cast<uint64_t>(at) * step;
    out.AppendBits(first, bits);
  }
  // If one bitmap ends before the other starts, the index for the later one can be negative, so it
  // is raised to 0.
  a.SkipToBitmapIndex(static_cast<uint32_t>(std::max<int64_t>(end, 0)));
  b.SkipToBitmapIndex(static_cast<uint32_t>(std::max<int64_t>(end - behind, 0)));
  return true;
}

template <class InA, class InB, class InBoth, class Combine>
void Walk(const Set& a, const Set& b, SetWriter& out, InA&& inA, InB&& inB, InBoth&& inBoth,
          Combine&& combine) {
  SetCursor atA(a), atB(b);
  while (!atA.AtEnd() && !atB.AtEnd())
    if (!CombineBitmaps(atA, atB, out, combine)) VisitNext(atA, atB, inA, inB, inBoth);
  VisitBoth(atA, atB, inA, inB, inBoth);
}

}  // namespace

Set Union(const Set& a, const Set& b) {
  Set result;
  SetWriter out(result);
  Walk(a, b, out, AppendTo(out), AppendTo(out), AppendBothTo(out), std::bit_or());
  return result;
}

Set Union(std::vector<const Set*> sets) {
  if (sets.size() < 2) return sets.empty() ? Set() : *sets[0];
  // Combine the sets in pairs, so that each member is copied only a few times.
  std::vector<Set> united;
  // `half` points into `united`, so it must never reallocate. Uniting n sets creates n - 1
  // results, for example 2 + 1 + 1 for 5 sets.
  united.reserve(sets.size());
  while (sets.size() > 1) {
    std::vector<const Set*> half;
    for (size_t i = 0; i + 1 < sets.size(); i += 2)
      half.push_back(&united.emplace_back(Union(*sets[i], *sets[i + 1])));
    if (sets.size() % 2) half.push_back(sets.back());
    sets = std::move(half);
  }
  return std::move(united.back());
}

Set Intersection(const Set& a, const Set& b) {
  Set result;
  SetWriter out(result);
  Walk(a, b, out, SkipMembers(), SkipMembers(), AppendBothTo(out), std::bit_and());
  return result;
}

Set Intersection(std::vector<const Set*> sets) {
  if (sets.empty()) return {};
  // Starting with the smallest sets keeps the intermediate results small, as each is no larger
  // than the smallest set.
  std::sort(sets.begin(), sets.end(),
            [](const Set* a, const Set* b) { return a->GetCount() < b->GetCount(); });
  if (sets.size() == 1) return *sets[0];
  Set result = Intersection(*sets[0], *sets[1]);
  for (size_t i = 2; i < sets.size() && !result.Empty(); ++i) result = Intersection(result, *sets[i]);
  return result;
}

Set SymmetricDifference(const Set& a, const Set& b) {
  Set result;
  SetWriter out(result);
  Walk(a, b, out, AppendTo(out), AppendTo(out), kDropBoth, std::bit_xor());
  return result;
}

Set Difference(const Set& a, const Set& b) {
  Set result;
  SetWriter out(result);
  Walk(a, b, out, AppendTo(out), SkipMembers(), kDropBoth,
       [](uint64_t inA, uint64_t inB) { return inA & ~inB; });
  return result;
}

Set Merge(const Set& base, const Set& added, const Set& removed) {
  // Removing comes first, so a record in both `added` and `removed` is in the result.
  return Union(removed.Empty() ? base : Difference(base, removed), added);
}

Set Slice(const Set& set, uint32_t first, uint32_t count) {
  Set result;
  SetWriter out(result);
  SetCursor at(set);
  // Copies run by run: 4 members from ordinal 3 of a run of 5 are 2 from that run and 2 after it.
  for (at.SkipToOrdinal(first); count && !at.AtEnd();) {
    uint32_t taken = std::min(count, at.CountRemainingInRun());
    out.Append(at.GetPackedPosition(), taken);
    at.Skip(taken);
    count -= taken;
  }
  return result;
}

Set SelectRange(const Set& set, const CTumbler& from, const CTumbler& to) {
  return Slice(set, set.LowerBound(from), set.GetCount(from, to));
}

Set RemoveRange(const Set& set, const CTumbler& from, const CTumbler& to) {
  SearchResult found = set.FindTumbler(from);
  // A member equal to `from` is kept, as are those from `to` on: removing between 3 and 8 in {3,
  // 5, 8} drops only 5. The maximum makes reversed bounds remove nothing.
  uint32_t below = set.LowerBound(from) + (found.order == 0), above = std::max(below, set.LowerBound(to));
  return Union(Slice(set, 0, below), Slice(set, above, set.GetCount() - above));
}

bool Intersects(const Set& a, const Set& b) {
  SetCursor atA(a), atB(b);
  while (!atA.AtEnd() && !atB.AtEnd()) {
    // Each cursor in turn skips to the other's member, so no result set is built.
    atA.SkipTo(atB.GetPackedPosition());
    if (atA.AtEnd()) return false;
    if (atA.GetPackedPosition() == atB.GetPackedPosition()) return true;
    atB.SkipTo(atA.GetPackedPosition());
  }
  return false;
}

bool IsSubset(const Set& subset, const Set& set) {
  return Intersection(subset, set).GetCount() == subset.GetCount();
}

}  // namespace storage
