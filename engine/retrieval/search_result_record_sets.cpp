/*
 * Computes new versions of record sets when sets, single records or branches of the table of
 * contents are added or removed, and finds positions and counts in them. Sets are shared through
 * pointers, so the functions build a new set or return an existing one instead of modifying their
 * input. AddRecord and RemoveRecord preserve range sets and ask the infobase where branches end.
 * KeepOpenBranches rebuilds the visible headings from those that the client has been shown.
 */
#include "engine/retrieval/search_result_record_sets.h"

#include "common/exception.h"
#include "engine/retrieval/hits_after_record_changes.h"
#include "language/enu/strings.h"

namespace retrieval {

using common::CException;
using storage::CBasicSet;
using storage::CRangeSet;
using storage::CTumbler;
using storage::SearchResult;
using storage::Set;
using storage::SetType;

namespace {

// Positions refer to the set's own order, but the result is a plain set. If fewer than `count`
// members remain, the result is shorter, because ReadAt fails past the end and stops the loop.
Set GetMembers(const CBasicSet& set, uint32_t first, uint32_t count) {
  if (set.GetType(SetType::Plain) == SetType::Plain) return Slice(set.GetOrderedSet(), first, count);
  Set some;
  CTumbler member;
  for (; count > 0 && set.ReadAt(first, member); ++first, --count) some.Add(member);
  return some;
}

// Returns the new end of the range that starts at `start`, given that the heading `removedHeading` has been
// removed. `start` isn't always a heading: it can be the text before the first heading, or another user may
// have deleted the heading.
CTumbler FindEnd(QueryBackend& infobase, const CTumbler& start, const CTumbler& removedHeading) {
  // The range's own start is the better source for its end; the removed heading is only the second
  // choice. Both lookups can fail with the two codes below, while other failures must reach the
  // caller.
  for (const CTumbler& heading : {start, removedHeading}) {
    try {
      return infobase.GetBranchEnd(heading);
    } catch (const CException& failure) {
      if (failure.GetCode() != TAV_FAILED && failure.GetCode() != TAV_NOT_FOUND) throw;
    }
  }
  // Neither record has a branch, so the range ends at the next heading: with headings at 10, 20
  // and 30 and a removed heading at 15, it ends at 20. After the last heading, it extends to the
  // end of all records.
  const Set headings = infobase.GetChildren({}, false, nullptr);
  const uint32_t next = headings.LowerBound(removedHeading);
  return next < headings.GetCount() ? headings.At(next) : CTumbler::AfterAllRecords();
}

// The returned reference belongs to `set`, which must outlive it.
const Set& RequirePlainSet(const CBasicSet& set) {
  if (set.GetType(SetType::Plain) != SetType::Plain)
    CException::Throw(TAV_NOT_POSSIBLE, msg::kNotImplemented);
  return set.GetOrderedSet();
}

}  // namespace

// Null stands for a set that doesn't exist: the other one is returned as it is, and two nulls give
// null. A union is built from the ordered sets, so a ranking is lost.
AnySetPtr AddSet(const AnySetPtr& a, const AnySetPtr& b) {
  if (!a || !b) return a ? a : b;
  return MakeSharedSet(Union(a->GetOrderedSet(), b->GetOrderedSet()));
}
// Here only `a` may be null, since `b` is dereferenced.
AnySetPtr AddSet(const AnySetPtr& a, const AnySetPtr& b, uint32_t first, uint32_t count) {
  return AddSet(a, MakeSharedSet(GetMembers(*b, first, count)));
}
// Unlike in AddSet, neither set may be null.
AnySetPtr RemoveSet(const AnySetPtr& a, const AnySetPtr& b) {
  return MakeSharedSet(Difference(a->GetOrderedSet(), b->GetOrderedSet()));
}
AnySetPtr RemoveSet(const AnySetPtr& a, const AnySetPtr& b, uint32_t first, uint32_t count) {
  return RemoveSet(a, MakeSharedSet(GetMembers(*b, first, count)));
}

// `startsRange` matters only for range sets. These are copied as ranges, because their members
// follow from boundaries and can't be changed one by one.
AnySetPtr AddRecord(QueryBackend& infobase, const AnySetPtr& set, const CTumbler& record, bool startsRange) {
  if (const auto* ranges = dynamic_cast<const CRangeSet*>(set.get())) {
    auto changed = std::make_shared<CRangeSet>(*ranges);
    changed->AddBoundary(record, startsRange,
                         [&](const CTumbler& start) { return infobase.GetBranchEnd(start); });
    return changed;
  }
  auto changed = std::make_shared<Set>(set->GetOrderedSet());
  changed->Add(record);
  return changed;
}

AnySetPtr RemoveRecord(QueryBackend& infobase, const AnySetPtr& set, const CTumbler& record) {
  if (const auto* ranges = dynamic_cast<const CRangeSet*>(set.get())) {
    auto changed = std::make_shared<CRangeSet>(*ranges);
    changed->RemoveBoundary(record, [&](const CTumbler& start) { return FindEnd(infobase, start, record); });
    return changed;
  }
  // Returns the same pointer if the record isn't a member, which avoids a copy.
  if (set->FindExactTumbler(record).order != 0) return set;
  // CreateFrom can return null, and then an ordinary copy of the ordered set takes its place.
  std::shared_ptr<Set> changed = HitsAfterRecordChanges::CreateFrom(set);
  if (!changed) changed = std::make_shared<Set>(set->GetOrderedSet());
  changed->Remove(record);
  return changed;
}

// In a ranked set, a record's position can't be derived from the record itself, so it goes
// directly after `predecessor`, or to the front if that is empty. If the predecessor isn't in the
// set, the search by record decides.
uint32_t GetIndexOfNewRecord(const CBasicSet& set, const CTumbler& record, const CTumbler& predecessor) {
  if (set.GetType() == SetType::RankedRecords) {
    if (predecessor.Empty()) return 0;
    if (const SearchResult anchor = set.FindExactTumbler(predecessor); anchor.order == 0)
      return anchor.ordinal + 1;
  }
  const SearchResult next = set.FindTumbler(record);
  // A negative order means that the member found precedes the record: ordinal 4 then gives index
  // 5, otherwise 4.
  return next.order < 0 ? next.ordinal + 1 : next.ordinal;
}

AnySetPtr ChildrenAdd(QueryBackend& infobase, const AnySetPtr& set, const CTumbler& heading,
                      bool includeDescendants, const Set* filter, uint32_t& addedCount) {
  // Set before the type check, so that it is 0 even if that throws.
  addedCount = 0;
  const Set& members = RequirePlainSet(*set);
  Set children = infobase.GetChildren(heading, includeDescendants, filter);
  if (const SetPtr visible = infobase.GetSecuritySet()) children = Intersection(children, *visible);
  // Counts the children after filtering by visibility, including those that were already members.
  addedCount = children.GetCount();
  return MakeSharedSet(Union(members, children));
}

AnySetPtr ChildrenRemove(QueryBackend& infobase, const AnySetPtr& set, const CTumbler& heading) {
  return MakeSharedSet(RemoveRange(RequirePlainSet(*set), heading, infobase.GetBranchEnd(heading)));
}

// Goes through the levels from top to bottom. On each level, shows the headings whose parents are open.
Set KeepOpenBranches(QueryBackend& infobase, const Set& shown, const Set& known, const Set& added,
                     uint32_t depth, const Set* filter) {
  // levels[i - 1] holds the headings at depth i. The deepest level is left out: with a maximum
  // depth of 4, this reads depths 1 to 3.
  std::vector<Set> levels;
  Set all;
  for (uint32_t i = 1; i < infobase.GetMaxLevelDepth(); ++i)
    all = Union(all, levels.emplace_back(infobase.GetHeadingsOfLevel(infobase.GetLevelIdAtDepth(i))));
  // The intersections drop records that are no longer headings, so deleted ones can't influence
  // which branches count as open or known.
  const Set shownBefore = Intersection(shown, all), knownBefore = Intersection(known, all);
  const Set addedNow = Intersection(added, all);
  if (shown.Empty() && !knownBefore.Empty()) return {};  // the client has closed the entire table of contents
  // If the highest levels have no headings, the first level that has some is at the top of the contents.
  const auto top = std::ranges::find_if(levels, [](const Set& level) { return !level.Empty(); });
  // If depths 1 and 2 are empty, `top` has index 2 and a requested depth of 1 becomes 3. Otherwise
  // the contents would start out empty.
  depth = std::max(depth, static_cast<uint32_t>(top - levels.begin()) + 1);

  Set result;
  Set above{kRoot};  // the headings of all higher levels
  // Contains only branches that were open for the client, whereas `open` also gets those that open
  // by default.
  Set openBefore = above;
  Set open = above;  // also contains new branches
  for (uint32_t i = 1; i <= levels.size(); ++i) {
    // The order matters: the parents' ranges must end at headings of higher levels, but the new
    // branches must also end at the next heading of their own level. Therefore `above` grows
    // between the two calls.
    const Set children = Intersect(levels[i - 1], CRangeSet::FromLevel(open, above));
    above = Union(above, levels[i - 1]);
    CRangeSet branches = CRangeSet::FromLevel(children, above);
    // Dropping a branch here also hides everything below it, because only starts of `branches` are
    // added to `open`.
    if (filter) branches = RangesWithHits(branches, *filter);
    result = Union(result, branches.Starts());
    // All other headings are deeper than `depth`. Use `shown` here, because it also contains deleted
    // headings: the headings that were below them must remain accessible.
    if (i == depth) {
      // Branches opened by default end here, unless deeper headings directly below them were
      // shown. Newly added headings count only within branches that the client had open.
      open = Union(
          GetStartsOfRangesWithHits(CRangeSet::FromLevel(open, above), Difference(shown, above)),
          GetStartsOfRangesWithHits(CRangeSet::FromLevel(openBefore, above), Difference(addedNow, above)));
    }
    // Without subtracting `above`, a shown heading would count as a hit in its own branch and
    // always keep it open.
    const Set stillOpen = GetStartsOfRangesWithHits(branches, Difference(shownBefore, above));
    openBefore = Union(openBefore, stillOpen);
    open = Union(open, stillOpen);
    // Branches without known deeper headings are new and open by default. Take A with child B, and
    // depth 2: if B was shown, A stays open; if B was known but not shown, A stays closed; if B is
    // unknown, A opens.
    if (i < depth) open = Union(open, GetStartsOfRangesWithoutHits(branches, Difference(knownBefore, above)));
  }
  // Visibility is applied last, so hidden headings still take part in deciding which branches are
  // open. Null means no restriction.
  const SetPtr visible = infobase.GetSecuritySet();
  return visible ? Intersection(result, *visible) : result;
}

BranchKind BranchInfo(QueryBackend& infobase, const CBasicSet& set, uint32_t index, const Set* filter) {
  CTumbler heading;
  // Precedes ReadAt, so for sets that aren't plain the index isn't checked.
  if (set.GetType(SetType::Plain) != SetType::Plain) return BranchKind::kNoChildren;
  if (!set.ReadAt(index, heading)) CException::Throw(TAV_FAILED, msg::kInvalidParameter);
  const CTumbler child = infobase.FindFirstChild(heading);
  if (child.Empty()) return BranchKind::kNoChildren;
  const Set& members = filter ? *filter : set.GetOrderedSet();
  // The range starts at the first child, because the heading itself would otherwise make its
  // branch look open.
  return members.GetCount(child, infobase.GetBranchEnd(heading)) > 0 ? BranchKind::kOpen
                                                                     : BranchKind::kClosed;
}

// Starts at the heading, not at its first child as BranchInfo does.
uint32_t CountBranchHits(QueryBackend& infobase, const CTumbler& heading, const CBasicSet& set) {
  return set.GetCount(heading, infobase.GetBranchEnd(heading));
}

}  // namespace retrieval
