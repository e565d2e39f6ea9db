/*
 * Answers a repeated query by searching only what has changed since its last evaluation.
 * `SetResult` stores the tree, the hits and the state of the infobase, and later edits fill
 * `changed_`. `Evaluate` takes the result of a tried-out query if that still applies. Otherwise,
 * `FindOutdatedRecords` decides between a full search (null), a partial search, and no search at
 * all (an empty set), so null and empty must not be confused. `KeepPreviousOrder` and
 * `RemoveDeletedHits` then fit new or canceled results to earlier hits.
 */
#include "engine/retrieval/last_query_result.h"

#include "common/exception.h"
#include "engine/model/api_call_locking_and_rollback.h"
#include "engine/retrieval/hit_order_during_edits.h"
#include "engine/retrieval/record_and_heading_sets.h"
#include "engine/retrieval/record_subset_query_backend.h"

namespace retrieval {

using storage::CRangeSet;
using storage::CSmartSet;
using storage::CTumbler;
using storage::SearchResult;
using storage::Set;

using Dependency = CQueryTree::Dependency;

void LastQueryResult::SetResult(const std::string& queryText, std::unique_ptr<CQueryTree>&& tree,
                                SetPtr universe, const QueryHits& foundHits, bool isInKeptOrder) {
  // The ranges and the unindexed records are fetched while `tree` and all members are still
  // untouched, so a failure here leaves the old results usable.
  RangeSetPtr partitions = tree->GetDependency() == Dependency::kPartition
                               ? GetPartitionRanges(infobase_, foundHits.partition)
                               : nullptr;
  const SetPtr unindexed = infobase_.GetUnindexedRecords();
  text_ = queryText;
  tree_ = std::move(tree);
  tree_->RememberFoundRecords();
  universe_ = std::move(universe);
  partitions_ = std::move(partitions);
  found_ = foundHits;
  isInKeptOrder_ = isInKeptOrder;
  revision_ = infobase_.GetRevision();
  savedState_ = GetSavedState();
  tried_ = {};
  // If a record isn't indexed yet, the query may have searched its old text, so the record has to be searched
  // again.
  changed_.emplace();
  // `MarkRecordChanged` gives up the set when it is full, so `changed_` is tested before each
  // step.
  for (storage::SetCursor at(*unindexed); changed_ && !at.AtEnd(); at.Next())
    MarkRecordChanged(at.Position());
}

// ---- Marking records as changed

void LastQueryResult::MarkRecordChanged(const CTumbler& record) {
  constexpr size_t kMaxChangedRecords = 100'000;  // more wouldn't be worth the memory
  // At the limit, another call gives up the set even if it already contains the record. From then
  // on, all records count as changed until the next `SetResult`.
  if (changed_ && changed_->size() >= kMaxChangedRecords) changed_.reset();
  if (changed_) changed_->insert(record);
  tried_ = {};
}

// Without `changed_`, `FindOutdatedRecords` returns null, and without `savedState_`,
// `IsUpToDateFor` returns false. `SetResult` overwrites both, so a call before it would have no
// effect.
void LastQueryResult::MarkAllRecordsOutdated() {
  changed_.reset();
  savedState_.reset();
}

// Requires that `changed_` has a value. The std::set yields the records in ascending order, so
// they are appended sorted.
Set LastQueryResult::GetChangedRecords() const {
  Set changed;
  storage::SetWriter writer(changed);
  for (const CTumbler& record : *changed_) writer.Append(record);
  return changed;
}

std::optional<uint64_t> LastQueryResult::GetSavedState() const {
  engine::CInfobase& infobase = infobase_.GetInfobase();
  try {
    // Unsaved changes are reported as an exception, which here only means that there is no number
    // to compare.
    infobase.CheckIsSaved();
  } catch (const common::CException&) {
    return std::nullopt;
  }
  return engine::GetChangeVersion(infobase);
}

// ---- Evaluating a query again

QueryResult LastQueryResult::Evaluate(CQueryTree& tree, const SetPtr& universe, QueryProgress* progress,
                                      bool countsPartitions) {
  const bool isTried = tried_.tree && tried_.revision == infobase_.GetRevision() &&
                       tried_.countsPartitions == countsPartitions && tree.IsSame(*tried_.tree) &&
                       AreSame(tried_.universe, universe);
  // For a tried-out query, null is just a placeholder, which is why the next two conditions test
  // `isTried` first.
  const SetPtr outdated = isTried ? nullptr : FindOutdatedRecords(tree, universe);
  if (!isTried && !outdated) return tree.DoQuery(infobase_, universe, progress, countsPartitions);
  if (!isTried && !outdated->Empty())
    return EvaluateOutdatedRecords(*outdated, tree, universe, progress, countsPartitions);
  // From here on, nothing has to be searched: the hits come from the tried-out query or from the
  // stored results.
  QueryResult result = isTried ? tried_.result : ReuseResult(tree);
  if (isTried) tree.ReuseFoundRecords(*tried_.tree, {}, infobase_);
  try {
    // The caller can still cancel at this point. That becomes a canceled result, as after a
    // search, while other errors are passed on.
    if (progress) progress->Results();
  } catch (const common::CException& failure) {
    if (failure.GetCode() != kCanceled) throw;
    return {.isCanceled = true};
  }
  return result;
}

SetPtr LastQueryResult::FindOutdatedRecords(const CQueryTree& tree, const SetPtr& universe) const {
  if (!changed_ || !tree_ || !tree.GetRoot() || !tree.IsSame(*tree_) || !universe != !universe_)
    return nullptr;
  Set changed = GetChangedRecords();
  // Records that joined or left the universe count as changed. If it was {1, 2, 3} and is now {2,
  // 3, 4}, this adds 1 and 4: record 4 has to be searched, and record 1 must lose its old hit.
  if (universe && !AreSame(universe, universe_))
    changed = Union(changed, Union(Difference(*universe, *universe_), Difference(*universe_, *universe)));
  const Dependency dependency = tree.GetDependency();
  // Any change can affect any record here, so it's all or nothing. Hits in a kept order aren't
  // reused either, because their order may not match their current relevance.
  if (dependency == Dependency::kInfobase) {
    const bool isAnswered = changed.Empty() && revision_ == infobase_.GetRevision() && !isInKeptOrder_;
    return isAnswered ? std::make_shared<const Set>() : nullptr;
  }
  if (dependency == Dependency::kPartition) {
    const RangeSetPtr now = GetPartitionRanges(infobase_, tree.GetPartitionId());
    CRangeSet changedPartitions;
    for (uint32_t i = 0; i < now->GetCount(); ++i) {
      const CTumbler start = now->Starts().At(i), end = now->Ends().At(i);
      // A partition is searched again as a whole if its start is new, its end has moved, or a
      // record in it has changed. If it was 5 to 9 and is now 5 to 12, the start is found but the
      // end differs. `then.ordinal` is used only after an exact match.
      const SearchResult then = partitions_->FindExactTumbler(start);
      if (then.order != 0 || partitions_->Ends().At(then.ordinal) != end || changed.GetCount(start, end) > 0)
        changedPartitions.Append(start, end);
    }
    changed = Union(changed, Intersect(*GetEffectiveUniverseSet(infobase_), changedPartitions));
  }
  return std::make_shared<const Set>(std::move(changed));
}

QueryResult LastQueryResult::EvaluateOutdatedRecords(const Set& outdatedRecords, CQueryTree& tree,
                                                     const SetPtr& universe, QueryProgress* progress,
                                                     bool countsPartitions) const {
  QueryResult result{found_.records, tree.IsPartitionTree() ? found_.partitions : nullptr};
  if (!outdatedRecords.Empty()) {
    // Deleted records and those outside the universe aren't searched. They remain in
    // `outdatedRecords`, though, which `Merge` gets below, so that their old hits don't survive.
    const auto records = std::make_shared<const Set>(
        Intersection(outdatedRecords, universe ? *universe : *GetEffectiveUniverseSet(infobase_)));
    RecordSubsetQueryBackend some(infobase_, *records);
    const QueryResult now = tree.DoQuery(some, records, progress, countsPartitions);
    // A canceled search has covered only part of the records, so its hits must not be merged with
    // the old ones.
    if (now.isCanceled) return now;
    result.hits =
        std::make_shared<const CSmartSet>(Merge(dynamic_cast<const CSmartSet&>(*found_.records),
                                                dynamic_cast<const CSmartSet&>(*now.hits), outdatedRecords));
  }
  // Unranked partitions are derived again from the merged hits. Ranked ones are kept as they are.
  if (result.partitions && !GetRankSet(result.partitions))
    result.partitions = PartitionRangeSet(infobase_, tree.GetPartitionId(), result.hits->GetOrderedSet());
  tree.ReuseFoundRecords(*tree_, outdatedRecords, infobase_);
  // The count has to cover the merged result, not just the records that were searched now.
  tree.GetRoot()->SetHitCount((result.partitions ? result.partitions : result.hits)->GetCount());
  return result;
}

bool LastQueryResult::IsUpToDateFor(const CQueryTree& tree) const {
  // Testing `savedState_` first matters: two missing states would compare as equal. It also
  // protects `*tree_`, because only `SetResult` assigns a state, after storing a tree.
  return savedState_ && savedState_ == GetSavedState() && tree.GetRoot() && tree.IsSame(*tree_);
}

// Earlier hits stay in the result as long as they match the query, even if they are no longer among the best
// ones. The result can therefore contain more hits than the maximum number in the query.
QueryResult LastQueryResult::KeepPreviousOrder(const QueryResult& result, const QueryHits& hits,
                                               const CQueryTree& tree, const SetPtr& universe) const {
  const CRankSet* const before = GetRankSet(hits.records);
  std::shared_ptr<const CRankSet> records = std::dynamic_pointer_cast<const CRankSet>(result.hits);
  if (!before || !records || found_.partition != tree.GetPartitionId()) return result;
  const CRankSet* const rangesBefore = GetRankSet(found_.partitions);
  std::shared_ptr<const CRankSet> ranges = std::dynamic_pointer_cast<const CRankSet>(result.partitions);
  // If the query limits the number of results, an unchanged record must not become a hit just because an
  // earlier hit has become less relevant.
  if (!ranges && changed_ && tree.HasReachedResultLimit(result))
    records = Intersect(*records, Union(before->GetOrderedSet(), GetChangedRecords()));

  // Earlier hits can be missing because they no longer match or because of the limit. Suppose the
  // limit is 3, the hits were A, B and C, and an edit moved A behind the unchanged D. The new
  // result B, C, D has just lost D above, and A is searched again below.
  Set missingHits = Difference(before->GetOrderedSet(), records->GetOrderedSet());
  if (ranges) missingHits = Difference(missingHits, Intersect(missingHits, *ranges->GetRanges()));
  const SetPtr all = universe ? universe : GetEffectiveUniverseSet(infobase_);
  // A partition can only be judged with all its records, so the missing hits are widened to their
  // whole partitions.
  missingHits = ranges ? Intersect(*all, *PartitionRangeSet(infobase_, found_.partition, missingHits))
                       : Intersection(*all, missingHits);
  if (!missingHits.Empty()) {
    // The query is built again from its text, without the limit, and asked only of the missing
    // hits. Those that still match are added.
    const std::unique_ptr<CQueryTree> unlimitedTree = CreateQueryTree(infobase_, text_);
    unlimitedTree->RemoveResultLimit(tree);
    const QueryResult others =
        unlimitedTree->DoQuery(infobase_, std::make_shared<const Set>(std::move(missingHits)));
    if (const CRankSet* const more = GetRankSet(others.hits)) records = Concatenate(*records, *more);
    if (const CRankSet* const more = GetRankSet(others.partitions)) ranges = Concatenate(*ranges, *more);
  }
  if (!ranges) return {.hits = ApplyPreviousOrder(*before, *records)};
  // The partitions are sorted first, because the order of the records follows from theirs.
  ranges = ApplyPreviousOrder(*rangesBefore, *ranges);
  return {OrderByRanges(*ranges, *records), ranges};
}

QueryResult LastQueryResult::RemoveDeletedHits(const QueryHits& hits) const {
  const SetPtr all = GetEffectiveUniverseSet(infobase_);
  QueryResult left{.isCanceled = true};
  if (const CRankSet* const ranked = GetRankSet(hits.records)) {
    left.hits = Intersect(*ranked, *all);
  } else {
    const Set records = Intersection(hits.records->GetOrderedSet(), *all);
    // `hits` may differ from the stored hits, but only the latter are known to be CSmartSets with
    // hit data.
    const CSmartSet found = Intersect(dynamic_cast<const CSmartSet&>(*found_.records), records);
    // Also keep records that were deleted and restored in the meantime.
    const Set changed = changed_ ? Intersection(records, GetChangedRecords()) : Difference(records, found);
    // The restored records are added with the hit data of `found`, so that both sets can be
    // merged.
    left.hits = std::make_shared<const CSmartSet>(Merge(found, CSmartSet(changed, found.GetHitData()), {}));
  }
  if (IsNone(hits.partition)) return left;
  // Partitions are derived from the remaining records, so one without any such record disappears.
  RangeSetPtr ranges = PartitionRangeSet(infobase_, hits.partition, left.hits->GetOrderedSet());
  if (const CRankSet* const before = GetRankSet(hits.partitions)) {
    left.partitions = ApplyPreviousOrder(*before, *ranges);
  } else {
    left.partitions = std::move(ranges);
  }
  return left;
}

}  // namespace retrieval
