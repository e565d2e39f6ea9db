/*
 * Remembers the last query with its tree, universe and hits, so that asking it again costs less
 * than a full search. Take stores an answer, and NoteChange and Doubt record what happens to the
 * infobase afterwards. Ask then lets FindOutdated decide which records must be examined again, and
 * AskOf merges their new hits into the old ones. KeepOrder and GetWhatIsLeft serve a user who is
 * still going through earlier hits: the first keeps their order, the second reduces them to what
 * is still visible when a search was cancelled.
 */
#include "engine/retrieval/last_answer.h"

#include "common/exception.h"
#include "engine/model/entry_frame.h"
#include "engine/retrieval/infobase_sets.h"
#include "engine/retrieval/kept_order.h"
#include "engine/retrieval/some_records.h"

namespace retrieval {

using storage::CRangeSet;
using storage::CSmartSet;
using storage::CTumbler;
using storage::Found;
using storage::Set;

using Reach = CQueryTree::Reach;

void LastAnswer::Take(const std::string& text, std::unique_ptr<CQueryTree>&& tree, SetPtr universe,
                      const QueryHits& found, bool isInKeptOrder) {
  // This and the unindexed set are read before any field changes, so the former answer stays
  // intact if one of them throws. The tree must also be asked before it is moved away.
  RangeSetPtr partitions =
      tree->GetReach() == Reach::kPartition ? GetPartitionSet(infobase_, found.partition) : nullptr;
  const SetPtr unindexed = infobase_.GetUnindexedSet();
  text_ = text;
  tree_ = std::move(tree);
  tree_->RememberRecords();
  universe_ = std::move(universe);
  partitions_ = std::move(partitions);
  found_ = found;
  isInKeptOrder_ = isInKeptOrder;
  revision_ = infobase_.GetRevision();
  savedState_ = GetSavedState();
  tried_ = {};
  // Records that are not indexed yet may still be found by their former text.
  changed_.emplace();
  // Stops as soon as NoteChange gives up and resets changed_, since further records would have no
  // effect.
  for (storage::SetCursor at(*unindexed); changed_ && !at.AtEnd(); at.Next()) NoteChange(at.Position());
}

// ---- Records change

void LastAnswer::NoteChange(const CTumbler& record) {
  constexpr size_t kMost = 100'000;  // more are worth no memory
  // Null means that the changes are unknown, which is not the same as an empty set. When 100,000
  // records are held, the next call drops them all, and FindOutdated then returns null until Take
  // starts a new set.
  if (changed_ && changed_->size() >= kMost) changed_.reset();
  if (changed_) changed_->insert(record);
  tried_ = {};
}

// For changes that can't be pinned to records. Without changed_ there is no partial search, and
// without savedState_ StillAnswers returns false.
void LastAnswer::Doubt() {
  changed_.reset();
  savedState_.reset();
}

// changed_ must have a value here, so callers check it first.
Set LastAnswer::GetChanged() const {
  Set changed;
  storage::SetWriter writer(changed);
  for (const CTumbler& record : *changed_) writer.Append(record);
  return changed;
}

// Returns nothing while there are unsaved changes, because the change version then doesn't
// describe the contents. CheckIsSaved reports that state by throwing.
std::optional<uint64_t> LastAnswer::GetSavedState() const {
  engine::CInfobase& infobase = infobase_.GetInfobase();
  try {
    infobase.CheckIsSaved();
  } catch (const common::CException&) {
    return std::nullopt;
  }
  return engine::GetChangeVersion(infobase);
}

// ---- Asked again

QueryResult LastAnswer::Ask(CQueryTree& tree, const SetPtr& universe, QueryProgress* progress,
                            bool countsPartitions) {
  const bool isTried = tried_.tree && tried_.revision == infobase_.GetRevision() &&
                       tried_.countsPartitions == countsPartitions && tree.IsSame(*tried_.tree) &&
                       AreSame(tried_.universe, universe);
  // Null means that the old answer is of no use and the whole query must run. An empty set means
  // that nothing has to be examined again, and any other set is searched on its own.
  const SetPtr outdated = isTried ? nullptr : FindOutdated(tree, universe);
  if (!isTried && !outdated) return tree.DoQuery(infobase_, universe, progress, countsPartitions);
  if (!isTried && !outdated->Empty()) return AskOf(*outdated, tree, universe, progress, countsPartitions);
  QueryResult result = isTried ? tried_.result : Repeat(tree);
  if (isTried) tree.TakeRecords(*tried_.tree, {}, infobase_);
  try {
    // Even an answer that is ready at once can be cancelled here. Other exceptions are passed on.
    if (progress) progress->Results();
  } catch (const common::CException& failure) {
    if (failure.GetCode() != kCancelled) throw;
    return {.isCancelled = true};
  }
  return result;
}

SetPtr LastAnswer::FindOutdated(const CQueryTree& tree, const SetPtr& universe) const {
  if (!changed_ || !tree_ || !tree.GetRoot() || !tree.IsSame(*tree_) || !universe != !universe_)
    return nullptr;
  Set changed = GetChanged();
  // Records that entered or left the universe count as changed. If it was {1, 2, 3} and is now {2,
  // 3, 4}, records 1 and 4 are added.
  if (universe && !AreSame(universe, universe_))
    changed = Union(changed, Union(Difference(*universe, *universe_), Difference(*universe_, *universe)));
  const Reach reach = tree.GetReach();
  if (reach == Reach::kInfobase) {
    // One change can affect any hit of such a query, so the old answer is kept completely or not
    // at all.
    const bool isAnswered = changed.Empty() && revision_ == infobase_.GetRevision() && !isInKeptOrder_;
    return isAnswered ? std::make_shared<const Set>() : nullptr;
  }
  if (reach == Reach::kPartition) {
    const RangeSetPtr now = GetPartitionSet(infobase_, tree.GetPartitionId());
    CRangeSet touched;
    for (uint32_t i = 0; i < now->GetCount(); ++i) {
      const CTumbler start = now->Starts().At(i), end = now->Ends().At(i);
      const Found then = partitions_->FindExactTumbler(start);
      // A partition is touched if it is new, ends elsewhere or contains a changed record. The
      // order of the tests matters: the ordinal is valid for Ends only after an exact match. If a
      // chapter went from 10 to 20 and now reaches 25, all its visible records are examined again.
      if (then.order != 0 || partitions_->Ends().At(then.ordinal) != end || changed.GetCount(start, end) > 0)
        touched.Append(start, end);
    }
    changed = Union(changed, Within(*GetEffectiveUniverseSet(infobase_), touched));
  }
  return std::make_shared<const Set>(std::move(changed));
}

QueryResult LastAnswer::AskOf(const Set& outdated, CQueryTree& tree, const SetPtr& universe,
                              QueryProgress* progress, bool countsPartitions) const {
  QueryResult result{found_.records, tree.IsPartitionTree() ? found_.partitions : nullptr};
  if (!outdated.Empty()) {
    // Outdated records that are no longer visible aren't searched, but the merge below still
    // removes them from the old hits. With old hits {2, 5, 9}, outdated {5, 7} and new hits {7},
    // the result is {2, 7, 9}.
    const auto records = std::make_shared<const Set>(
        Intersection(outdated, universe ? *universe : *GetEffectiveUniverseSet(infobase_)));
    SomeRecords some(infobase_, *records);
    const QueryResult now = tree.DoQuery(some, records, progress, countsPartitions);
    if (now.isCancelled) return now;
    result.hits =
        std::make_shared<const CSmartSet>(Merge(dynamic_cast<const CSmartSet&>(*found_.records),
                                                dynamic_cast<const CSmartSet&>(*now.hits), outdated));
  }
  if (result.partitions && !AsRanked(result.partitions))
    result.partitions = PartitionRangeSet(infobase_, tree.GetPartitionId(), result.hits->GetOrderedSet());
  tree.TakeRecords(*tree_, outdated, infobase_);
  // The tree itself ran on a few records at most, so its count has to be replaced by that of the
  // merged result.
  tree.GetRoot()->SetHitCount((result.partitions ? result.partitions : result.hits)->GetCount());
  return result;
}

bool LastAnswer::StillAnswers(const CQueryTree& tree) const {
  // savedState_ is tested first for two reasons: two unsaved states are both empty and would
  // compare equal, and a value means that Take has stored a tree_ to compare with.
  return savedState_ && savedState_ == GetSavedState() && tree.GetRoot() && tree.IsSame(*tree_);
}

// Keeps earlier hits that better ones have pushed out of the limit, as long as the query finds them at all.
QueryResult LastAnswer::KeepOrder(const QueryResult& result, const QueryHits& hits, const CQueryTree& tree,
                                  const SetPtr& universe) const {
  const CRankSet* const before = AsRanked(hits.records);
  std::shared_ptr<const CRankSet> records = std::dynamic_pointer_cast<const CRankSet>(result.hits);
  if (!before || !records || found_.partition != tree.GetPartitionId()) return result;
  const CRankSet* const rangesBefore = AsRanked(found_.partitions);
  std::shared_ptr<const CRankSet> ranges = std::dynamic_pointer_cast<const CRankSet>(result.partitions);
  // A record does not become a hit only because an earlier one has fallen back.
  if (!ranges && changed_ && tree.HasReachedLimit(result))
    records = Within(*records, Union(before->GetOrderedSet(), GetChanged()));

  // With earlier hits {4, 7, 9} and new hits {2, 4, 7}, record 9 is lost. It may have been pushed
  // out by the limit or may not match any more, which the search below finds out.
  Set lost = Difference(before->GetOrderedSet(), records->GetOrderedSet());
  if (ranges) lost = Difference(lost, Within(lost, *ranges->GetRanges()));
  const SetPtr all = universe ? universe : GetEffectiveUniverseSet(infobase_);
  // A query for partitions needs all records of a partition to judge it, so lost records are
  // widened to their whole partitions.
  lost =
      ranges ? Within(*all, *PartitionRangeSet(infobase_, found_.partition, lost)) : Intersection(*all, lost);
  if (!lost.Empty()) {
    const std::unique_ptr<CQueryTree> again = CreateQueryTree(infobase_, text_);
    // Without this, the limit could drop the same hits again.
    again->LiftLimit(tree);
    const QueryResult others = again->DoQuery(infobase_, std::make_shared<const Set>(std::move(lost)));
    if (const CRankSet* const more = AsRanked(others.hits)) records = Concatenate(*records, *more);
    if (const CRankSet* const more = AsRanked(others.partitions)) ranges = Concatenate(*ranges, *more);
  }
  if (!ranges) return {.hits = InOrderOf(*before, *records)};
  ranges = InOrderOf(*rangesBefore, *ranges);
  return {InOrderOfRanges(*ranges, *records), ranges};
}

QueryResult LastAnswer::GetWhatIsLeft(const QueryHits& hits) const {
  const SetPtr all = GetEffectiveUniverseSet(infobase_);
  QueryResult left{.isCancelled = true};
  if (const CRankSet* const ranked = AsRanked(hits.records)) {
    left.hits = Within(*ranked, *all);
  } else {
    // Starts from the hits the user had, less those that are no longer visible. Hits {3, 5, 8}
    // become {3, 5} after 8 was deleted.
    const Set records = Intersection(hits.records->GetOrderedSet(), *all);
    const CSmartSet found = Within(dynamic_cast<const CSmartSet&>(*found_.records), records);
    // Also what has come back since it was deleted.
    const Set changed = changed_ ? Intersection(records, GetChanged()) : Difference(records, found);
    left.hits = std::make_shared<const CSmartSet>(Merge(found, CSmartSet(changed, found.Has()), {}));
  }
  if (IsNone(hits.partition)) return left;
  // Derived from the remaining hits, so a partition that has lost its last one disappears.
  RangeSetPtr ranges = PartitionRangeSet(infobase_, hits.partition, left.hits->GetOrderedSet());
  if (const CRankSet* const before = AsRanked(hits.partitions)) {
    left.partitions = InOrderOf(*before, *ranges);
  } else {
    left.partitions = std::move(ranges);
  }
  return left;
}

}  // namespace retrieval
