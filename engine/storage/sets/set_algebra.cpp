/*
 * Builds unions, intersections, differences and slices of record sets, and tells whether two sets
 * meet or one holds the other. The two-set operations differ in the visitors they hand to Walk,
 * which passes both sets from their starts and has runs copied to a SetWriter or dropped. The
 * operations on lists, ranges and changes are put together from these and from Slice.
 */
#include "engine/storage/sets/set_walk.h"

namespace storage {
namespace {

auto Into(SetWriter& out) {
  return [&out](const SetCursor& from, uint32_t count) { out.Append(from.At(), count); };
}
auto BothInto(SetWriter& out) {
  return [&out](const SetCursor& from, const SetCursor&, uint32_t count) { out.Append(from.At(), count); };
}
constexpr auto kDropBoth = [](const SetCursor&, const SetCursor&, uint32_t) {};

template <class InA, class InB, class InBoth>
void Walk(const Set& a, const Set& b, InA&& inA, InB&& inB, InBoth&& inBoth) {
  SetCursor atA(a), atB(b);
  WalkTogether(atA, atB, inA, inB, inBoth);
}

}  // namespace

Set Union(const Set& a, const Set& b) {
  Set result;
  SetWriter out(result);
  Walk(a, b, Into(out), Into(out), BothInto(out));
  return result;
}

Set Union(std::vector<const Set*> sets) {
  if (sets.size() < 2) return sets.empty() ? Set() : *sets[0];
  // Two by two, so that each member is copied a few times only.
  std::vector<Set> united;
  // The pointers in `half` lead into this vector, so it must not reallocate. n sets take n - 1
  // unions: five become three, two and one, which makes 2 + 1 + 1 = 4, within the room reserved.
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
  Walk(a, b, Skipped(), Skipped(), BothInto(out));
  return result;
}

Set Intersection(std::vector<const Set*> sets) {
  if (sets.empty()) return {};
  // Smallest first, since no later result can outgrow the first set.
  std::sort(sets.begin(), sets.end(),
            [](const Set* a, const Set* b) { return a->GetCount() < b->GetCount(); });
  if (sets.size() == 1) return *sets[0];
  Set result = Intersection(*sets[0], *sets[1]);
  for (size_t i = 2; i < sets.size() && !result.Empty(); ++i) result = Intersection(result, *sets[i]);
  return result;
}

Set Disjoint(const Set& a, const Set& b) {
  Set result;
  SetWriter out(result);
  Walk(a, b, Into(out), Into(out), kDropBoth);
  return result;
}

Set Difference(const Set& a, const Set& b) {
  Set result;
  SetWriter out(result);
  Walk(a, b, Into(out), Skipped(), kDropBoth);
  return result;
}

Set Merge(const Set& base, const Set& added, const Set& removed) {
  // Removal comes first, so a record that is in both `added` and `removed` is in the result.
  return Union(removed.Empty() ? base : Difference(base, removed), added);
}

Set Slice(const Set& set, uint32_t first, uint32_t count) {
  Set result;
  SetWriter out(result);
  SetCursor at(set);
  for (at.SkipToOrdinal(first); count && !at.AtEnd();) {
    uint32_t taken = std::min(count, at.RunLeft());
    out.Append(at.At(), taken);
    at.Skip(taken);
    count -= taken;
  }
  return result;
}

Set InRange(const Set& set, const CTumbler& from, const CTumbler& to) {
  return Slice(set, set.LowerBound(from), set.GetCount(from, to));
}

Set NotInRange(const Set& set, const CTumbler& from, const CTumbler& to) {
  Found found = set.FindTumbler(from);
  // With `to` before `from`, `above` is lifted to `below`, so that the two slices meet and give
  // the whole set instead of repeating members.
  uint32_t below = set.LowerBound(from) + (found.order == 0), above = std::max(below, set.LowerBound(to));
  return Union(Slice(set, 0, below), Slice(set, above, set.GetCount() - above));
}

bool Intersects(const Set& a, const Set& b) {
  SetCursor atA(a), atB(b);
  while (!atA.AtEnd() && !atB.AtEnd()) {
    // The cursors overtake one another in turn, so stretches without a common member are leapt
    // over.
    atA.SkipTo(atB.At());
    if (atA.AtEnd()) return false;
    if (atA.At() == atB.At()) return true;
    atB.SkipTo(atA.At());
  }
  return false;
}

bool IsSubset(const Set& part, const Set& whole) {
  // The intersection lacks just those members of `part` that `whole` does not have, so equal
  // counts suffice; an empty `part` passes.
  return Intersection(part, whole).GetCount() == part.GetCount();
}

}  // namespace storage
