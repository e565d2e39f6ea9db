/*
 * Turns the hits of a query into the sets that a page shows. BuildSets sorts the hits if there are
 * sort fields, builds one set for each include clause, combines these into the view, and derives
 * the partitions from it. The builders return a PageSets without changing the page, so they can
 * read the current sets to keep the earlier order, edited records and open branches.
 * UpdateContents commits its own result when headings have changed.
 */
#include "engine/retrieval/page.h"

#include "engine/model/infobase.h"
#include "engine/retrieval/binder.h"
#include "engine/retrieval/hit_order_during_edits.h"
#include "engine/retrieval/record_and_heading_sets.h"
#include "engine/retrieval/result_sorting.h"
#include "engine/retrieval/search_result_record_sets.h"

namespace retrieval {

using storage::CRangeSet;
using storage::Set;

namespace {

// The result points into `set`, so it is valid only as long as that set exists. It is null if the
// set has no ranges.
const CRangeSet* AsRangeSet(const AnySetPtr& set) {
  const CRankSet* const ranked = GetRankSet(set);
  return ranked ? ranked->GetRanges() : dynamic_cast<const CRangeSet*>(set.get());
}

// Combines two sets. If both are ranked, the result is ranked, too.
AnySetPtr Combine(const AnySetPtr& a, const AnySetPtr& b) {
  const CRankSet *first = GetRankSet(a), *second = GetRankSet(b);
  // If both are the same set, such as sorted hits requested as records and as partitions, it is
  // returned as it is and keeps its ranking.
  if (!first || !second || a == b) return a == b ? a : AddSet(a, b);
  // In a mixed pair, the ranking of records has to come first for the union, whichever parameter
  // it came from.
  if (first->GetRanges() && second->GetRecords()) std::swap(first, second);
  return first->GetRecords() && second->GetRanges() ? Union(*first, *second) : b;
}

// Adds records to a set if they are in both `records` and `before`. If the set is ranked, each of them is
// inserted after the record that it followed in `before`.
AnySetPtr AddPreviousMembers(AnySetPtr set, const storage::CBasicSet& before, const Set& records) {
  const Set kept = Difference(Intersection(before.GetOrderedSet(), records), set->GetOrderedSet());
  if (kept.Empty()) return set;
  const CRankSet* ranked = GetRankSet(set);
  if (!ranked) return AddSet(set, MakeSharedSet(kept));
  if (!ranked->GetRecords()) return set;
  storage::CTumbler last, record;
  // `last` is the nearest earlier record that is in the new set. If `before` is A, B, C, D, `set`
  // is A, D, and B and C are kept, B goes after A, and C after B.
  for (uint32_t rank = 0; before.ReadAt(rank, record); ++rank) {
    if (kept.Contains(record))
      set = InsertRecordAtRank(*GetRankSet(set), record, GetIndexOfNewRecord(*set, record, last));
    // This has to follow the insertion, so that a record just inserted becomes the predecessor of
    // the next one.
    if (set->FindExactTumbler(record).order == 0) last = record;
  }
  return set;
}

}  // namespace

// If `previousHits` isn't null, the hits keep their order: records that are no longer hits are removed, and
// new hits are added at the end. Hits that were left out before, because there were too many, are still left
// out.
AnySetPtr CPage::SortHits(const SearchResultPageOptions& description, const storage::CBasicSet& hits,
                          const QueryHits* previousHits) const {
  const CRankSet* const sorted = previousHits ? GetRankSet(sets_.sortedRecords) : nullptr;
  if (!sorted) return SortRecords(binder_.searchedInfobase, hits, description);
  const Set &now = hits.GetOrderedSet(), &previous = previousHits->records->GetOrderedSet();
  // A smart set is copied as one, because copying only its `Set` part would lose the rest.
  const auto* const withPlaces = dynamic_cast<const storage::CSmartSet*>(&now);
  const storage::CSmartSet all = withPlaces ? *withPlaces : storage::CSmartSet(now);
  const storage::CSmartSet known = Intersect(all, sorted->GetOrderedSet());
  const bool wasLimited = previous.GetCount() > description.sortCount;
  // With a limit of 1000 and 1200 earlier hits, 200 were left out. They are determined from the
  // sets as built, not from the current ones. A ranked hit that has since disappeared from the
  // page therefore doesn't count as left out, and can be added again.
  const Set leftOut = wasLimited ? Difference(previous, built_.sortedRecords->GetOrderedSet()) : Set();
  const storage::CSmartSet others = Intersect(all, Difference(now, Union(leftOut, known)));
  auto kept = ApplyPreviousOrder(*sorted, known);
  // New hits are sorted only among themselves, so even one that would sort first comes after the
  // kept ones.
  return others.Empty() ? kept
                        : Concatenate(*kept, *SortRecords(binder_.searchedInfobase, others, description));
}

AnySetPtr CPage::SortPartitions(const SearchResultPageOptions& description, const QueryHits& hits,
                                const QueryHits* previousHits) const {
  InfobaseQueryBackend& infobase = binder_.searchedInfobase;
  const RangeSetPtr now = PartitionRangeSet(infobase, hits.partition, hits.records->GetOrderedSet());
  const CRankSet* const sorted = previousHits ? GetRankSet(sets_.sortedPartitions) : nullptr;
  // The ranking can contain records instead of ranges, because BuildSets uses the sorted hits for
  // both members if there is no partition. It then gives no order for partitions.
  if (!sorted || !sorted->GetRanges()) return SortRanges(infobase, *now, description);
  CRangeSet others = Difference(*now, *sorted->GetRanges());
  const auto kept = ApplyPreviousOrder(*sorted, Difference(*now, others));
  const CRangeSet* const previous = AsRangeSet(previousHits->partitions);
  if (previous && previous->GetCount() > description.sortCount) others = Difference(others, *previous);
  return others.GetCount() == 0 ? kept : Concatenate(*kept, *SortRanges(infobase, others, description));
}

PageSets CPage::BuildSets(const SearchResultPageOptions& description, const QueryHits& hits,
                          const Set& keptRecords, const QueryHits* previousHits) const {
  PageSets sets;
  if (!description.sortFields.empty()) {
    sets.sortedRecords = sets.sortedPartitions = SortHits(description, *hits.records, previousHits);
    if (description.hasPartition && !IsNone(hits.partition))
      sets.sortedPartitions = SortPartitions(description, hits, previousHits);
  }
  AddVisibleRecords(description, hits, keptRecords, sets);
  return sets;
}

void CPage::AddVisibleRecords(const SearchResultPageOptions& description, const QueryHits& hits,
                              const Set& keptRecords, PageSets& sets) const {
  QueryHits shown = hits;
  if (sets.sortedRecords) {
    shown.records = sets.sortedRecords;
    shown.partitions = sets.sortedPartitions;
  }
  // The complete hits are passed separately to filter the headings. A branch whose hits were all
  // cut off by the sort limit still counts as having hits.
  for (const IncludeClause& clause : description.includes)
    sets.includes.push_back(
        BuildIncludedRecords(clause, shown, description.isSorted, hits.records->GetOrderedSet()));
  if (!keptRecords.Empty()) {
    const Set changed = Intersection(keptRecords, *GetEffectiveUniverseSet(binder_.searchedInfobase));
    // Clauses are matched by index, so if there are records to keep, the current sets need the
    // same clauses in the same order.
    for (size_t i = 0; i < sets.includes.size(); ++i)
      sets.includes[i] = AddPreviousMembers(sets.includes[i], *sets_.includes[i], changed);
  }
  sets.view = CombineIncludedRecords(description, sets.includes);
  sets.partitions = BuildPartitions(description, sets.view, hits.partition);
}

PageSets CPage::BuildSetsWithSameBranches(const QueryHits& hits, const QueryHits* previousHits) const {
  PageSets sets = BuildSets(hits, previousHits);
  KeepBranches(hits, sets);
  return sets;
}

// Opens and closes the branches of the table of contents in `sets` as they are in the page now.
void CPage::KeepBranches(const QueryHits& hits, PageSets& sets) const {
  if (!sets_.knownHeadings) return;
  const size_t clause = description_.FindTocClause();
  const IncludeClause& contents = description_.includes[clause];
  const AnySetPtr byDefault = sets.includes[clause];
  const Set& allHits = hits.records->GetOrderedSet();
  const AnySetPtr shown = AddSet(sets_.includes[clause], sets_.deletedHeadings);
  const bool isFiltered = contents.IncludesRecordKinds(kHitToc) && !allHits.Empty();
  const Set headings =
      KeepOpenBranches(binder_.searchedInfobase, shown->GetOrderedSet(), sets_.knownHeadings->GetOrderedSet(),
                       addedHeadings_, contents.depth, isFiltered ? &allHits : nullptr);
  // An edited record that the default contents include is added, whatever KeepOpenBranches has
  // decided about it.
  ReplaceHeadings(sets, clause,
                  MakeSharedSet(Union(headings, Intersection(byDefault->GetOrderedSet(), changed_))),
                  hits.partition);
  // `shown` already includes the headings missing after the previous rebuild, so they are carried
  // along until they return.
  sets.deletedHeadings = MakeSharedSet(Difference(shown->GetOrderedSet(), headings));
}

bool CPage::MarkContentsOutdated() {
  if (!HasContents()) return false;
  const size_t clause = description_.FindTocClause();
  // Saves the headings before they are rebuilt. With this set, KeepBranches keeps the current
  // branches instead of leaving the default ones.
  if (!sets_.knownHeadings && description_.includes[clause].IncludesOnlyHeadings())
    sets_.knownHeadings = sets_.includes[clause];
  return !std::exchange(areContentsOutdated_, true);
}

void CPage::UpdateContents() {
  if (!areContentsOutdated_) return;
  const QueryHits& hits = binder_.GetHits();
  PageSets sets{.sortedRecords = sets_.sortedRecords, .sortedPartitions = sets_.sortedPartitions};
  AddVisibleRecords(description_, hits, changed_, sets);
  // This compares with the current sets and uses the added headings, so both can be replaced only
  // afterwards.
  KeepBranches(hits, sets);
  CommitSets(std::move(sets));
  addedHeadings_ = {};
  areContentsOutdated_ = false;
}

void CPage::Unlock(const storage::CTumbler& record) {
  if (!locked_->Contains(record)) return;
  Set kept = *locked_;
  kept.Remove(record);
  SetLockedRecords(std::move(kept));
}

void CPage::KeepChangedRecord(const storage::CTumbler& record) {
  // A page with all records can't lose one that stops matching, so there is nothing to remember.
  if (!description_.IncludesRecordKinds(kAllRecords)) changed_.Add(record);
}

AnySetPtr CPage::BuildIncludedRecords(const IncludeClause& clause, const QueryHits& hits, bool isSorted,
                                      const Set& allHits) const {
  InfobaseQueryBackend& infobase = binder_.searchedInfobase;
  const SetPtr universe = GetEffectiveUniverseSet(infobase);
  if (clause.IncludesRecordKinds(kAllRecords)) return universe;

  AnySetPtr found;
  const auto add = [&found](const AnySetPtr& set) { found = found ? Combine(found, set) : set; };
  // On an unsorted page, a ranking must not determine the order. The pointer then refers to the
  // plain ordered set, but shares ownership of `set`, which keeps both alive.
  const auto shown = [isSorted](const AnySetPtr& set) {
    return isSorted ? set : AnySetPtr(set, &set->GetOrderedSet());
  };
  if (clause.IncludesRecordKinds(kNotTagged)) add(MakeSharedSet(Difference(*universe, *tagged_)));
  if (clause.IncludesRecordKinds(kTagged)) add(MakeSharedSet(Intersection(*universe, *tagged_)));
  if (clause.IncludesRecordKinds(kTocTagged))
    add(MakeSharedSet(Intersect(*universe, binder_.GetSelectedBranches())));
  if (clause.IncludesRecordKinds(kHitRecords)) add(shown(hits.records));
  if (clause.IncludesRecordKinds(kHitParts)) {
    const CRankSet* ranked = GetRankSet(hits.partitions);
    const CRangeSet* ranges = ranked ? ranked->GetRanges() : nullptr;
    add(IsNone(hits.partition)
            ? shown(hits.records)
            : CreatePartitionSet(infobase,
                                 ranges ? std::make_shared<const CRangeSet>(*ranges) : hits.partitions));
  }
  if (clause.IncludesRecordKinds(kHitPartHeadings)) add(shown(hits.partitions));
  if (clause.IncludesRecordKinds(kReconcileNeeded)) add(binder_.GetRecordsToReconcile());
  if (clause.IncludesRecordKinds(kReconciled)) add(binder_.GetReconciledRecords());
  // With fewer than two levels, no headings are added. The depth is capped: with 4 levels, a
  // clause that asks for 9 gets 3.
  if (const uint32_t levels = infobase.GetMaxLevelDepth();
      clause.IncludesRecordKinds(kToc | kHitToc) && levels >= 2) {
    const uint32_t depth = std::min(clause.depth, levels - 1);
    // The full contents take precedence if both kinds are requested. Without any hits, the filter
    // is dropped too, so the headings are all shown down to this depth instead of none.
    const bool isFiltered = !clause.IncludesRecordKinds(kToc) && !allHits.Empty();
    add(MakeSharedSet(isFiltered ? LevelsSetwFilter(infobase, depth, allHits) : LevelsSet(infobase, depth)));
  }
  return found ? found : MakeSharedSet({});
}

AnySetPtr CPage::CombineIncludedRecords(const SearchResultPageOptions& description,
                                        const std::vector<AnySetPtr>& includes) const {
  AnySetPtr view;
  for (size_t i = 0; i < includes.size(); ++i) {
    if (description.includes[i].IncludesRecordKinds(kAllRecords)) return includes[i];
    view = view ? Combine(view, includes[i]) : includes[i];
  }
  return view ? view : MakeSharedSet({});
}

AnySetPtr CPage::BuildPartitions(const SearchResultPageOptions& description, const AnySetPtr& visibleRecords,
                                 const STAVID& partition) const {
  if (!description.hasPartition || IsNone(partition)) return visibleRecords;
  const RangeSetPtr all =
      PartitionRangeSet(binder_.searchedInfobase, partition, visibleRecords->GetOrderedSet());
  // The count is checked first, because an empty set has no first range whose start could be read.
  if (all->GetCount() == 0 ||
      binder_.searchedInfobase.GetHeadingsDownToLevel(partition).Contains(all->Starts().At(0)))
    return all;
  // Text before the first heading doesn't count as a partition.
  CRangeSet headed = *all;
  // For example, if headings are at records 5 and 9 and the first range starts at 1, only the
  // ranges from 5 and 9 remain.
  headed.Remove(all->Starts().At(0), all->Ends().At(0));
  return std::make_shared<const CRangeSet>(std::move(headed));
}

void CPage::ReplaceHeadings(PageSets& sets, size_t clause, AnySetPtr headings,
                            const STAVID& partition) const {
  // This has to happen before the replacement. Otherwise, headings in branches that are being
  // closed would be forgotten.
  if (description_.includes[clause].IncludesOnlyHeadings())
    sets.knownHeadings = AddSet(sets.knownHeadings, sets.includes[clause]);
  sets.includes[clause] = std::move(headings);
  sets.view = CombineIncludedRecords(description_, sets.includes);
  sets.partitions = BuildPartitions(description_, sets.view, partition);
}

}  // namespace retrieval
