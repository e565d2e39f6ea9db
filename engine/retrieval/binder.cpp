#include "engine/retrieval/binder.h"

#include <algorithm>
#include <ranges>

#include "common/exception.h"
#include "engine/model/records.h"
#include "engine/retrieval/hit_order_during_edits.h"
#include "engine/retrieval/hits_after_record_changes.h"
#include "engine/retrieval/process_query.h"
#include "engine/retrieval/rank_set.h"
#include "engine/retrieval/record_and_heading_sets.h"
#include "engine/retrieval/result_sorting.h"
#include "engine/retrieval/search_result_record_sets.h"
#include "engine/storage/database_items/changed_record_sets.h"
#include "engine/storage/database_items/item_lookup_and_storage.h"

namespace retrieval {

using storage::CRangeSet;
using storage::CTumbler;
using storage::SearchResult;
using storage::Set;

namespace {

constexpr uint32_t kAll = UINT32_MAX;
constexpr uint32_t kNoLevel = UINT32_MAX;    // depth of ordinary text, which is below all levels
constexpr size_t kMaxDeletedHits = 100'000;  // more wouldn't be worth the memory

AnySetPtr LimitToVisible(InfobaseQueryBackend& searched, Set records) {
  return std::make_shared<const Set>(
      records.Empty() ? std::move(records) : Intersection(records, *GetEffectiveUniverseSet(searched)));
}

}  // namespace

// Adds a record to the sets of a binder and its pages, or removes it. A set that several pages share is
// changed only once. The client is notified after all sets have been updated. It gets no events for a page
// with an outdated table of contents, because it already knows that this page has changed.
class CBinder::RecordChange {
 public:
  RecordChange(CBinder& binder, tagSRVPAGE* origin, const CTumbler& record)
      : binder_(binder), origin_(origin), record_(record) {}

  // `after` is the record after which the new one was inserted.
  AnySetPtr AddTo(const AnySetPtr& set, const STAVID& after = {}) {
    if (set->GetType() == storage::SetType::RankedRanges || Contains(set, record_)) return set;
    return Change(added_, set, [&]() -> AnySetPtr {
      if (const CRankSet* const ranked = GetRankSet(set))
        return retrieval::InsertRecordAtRank(*ranked, record_,
                                             binder_.GetIndexOfNewRecord(*ranked, record_, after));
      return retrieval::AddRecord(binder_.searchedInfobase, set, record_, true);
    });
  }
  // Adds a deleted record again, at the rank that it had in `before`. Does nothing if `before` doesn't
  // contain the record.
  AnySetPtr RestoreIn(const AnySetPtr& set, const AnySetPtr& before) {
    const bool isKnown = before && before->GetType() != storage::SetType::Range &&
                         before->GetType() != storage::SetType::RankedRanges && Contains(before, record_);
    if (!isKnown) return set;
    return AddHitTo(set,
                    [&](const CRankSet& hits) { return GetIndexOfRestoredRecord(hits, *before, record_); });
  }
  // Adds the record to a set of hits. If the set is ranked, `findRank` returns the rank of the record in this
  // set, or nothing if the record must not be added.
  template <class FindRank>
  AnySetPtr AddHitTo(const AnySetPtr& set, FindRank&& findRank) {
    if (!set || set->GetType() == storage::SetType::RankedRanges || Contains(set, record_)) return set;
    return Change(returned_, set, [&]() -> AnySetPtr {
      if (const std::shared_ptr<HitsAfterRecordChanges> changed = HitsAfterRecordChanges::CreateFrom(set)) {
        changed->Add(record_);
        return changed;
      }
      const CRankSet* const ranked = GetRankSet(set);
      if (!ranked) return retrieval::AddRecord(binder_.searchedInfobase, set, record_, true);
      const std::optional<uint32_t> rank = findRank(*ranked);
      return rank ? retrieval::InsertRecordAtRank(*ranked, record_, *rank) : set;
    });
  }
  AnySetPtr RemoveFrom(const AnySetPtr& set) {
    if (!Contains(set, record_) && set->GetType() != storage::SetType::Range) return set;
    return Change(removed_, set, [&]() -> AnySetPtr {
      if (const CRankSet* const ranked = GetRankSet(set))
        return retrieval::RemoveRankedRecord(*ranked, record_);
      return retrieval::RemoveRecord(binder_.searchedInfobase, set, record_);
    });
  }
  // If the set contains ranges, the record becomes a boundary between two of them.
  AnySetPtr AddBoundaryTo(const AnySetPtr& ranges, bool startsPartition) const {
    if (ranges->GetType() != storage::SetType::Range) return ranges;
    return retrieval::AddRecord(binder_.searchedInfobase, ranges, record_, startsPartition);
  }

  bool IsOrigin(const CPage& page) const { return &page == origin_; }
  void AddEvent(const std::shared_ptr<CPage>& page, uint32_t event, uint32_t place) {
    if (!IsOrigin(*page) && !page->AreContentsOutdated()) events_.push_back({page, event, place});
  }
  void SendEvents() {
    const auto kept = binder_.shared_from_this();
    for (const auto& [page, event, place] : events_) binder_.NotifyClient(*page, event, place, 1);
  }

 private:
  using Changed = std::vector<std::pair<AnySetPtr, AnySetPtr>>;
  struct Event {
    std::shared_ptr<CPage> page;
    uint32_t event, place;
  };

  template <class Make>
  static AnySetPtr Change(Changed& changed, const AnySetPtr& set, Make&& make) {
    for (const auto& [before, after] : changed)
      if (before == set) return after;
    changed.emplace_back(set, make());
    return changed.back().second;
  }

  CBinder& binder_;
  const tagSRVPAGE* const origin_;
  const CTumbler& record_;
  Changed added_, returned_, removed_;
  std::vector<Event> events_;
};

CBinder::CBinder(engine::CInfobase& infobase, SrvPageEventProc proc, void* user)
    : infobase(infobase),
      searchedInfobase(infobase.Get<InfobaseQueryBackend>()),
      proc_(proc),
      user_(user),
      answer_(searchedInfobase) {
  hits_.records = hits_.partitions = std::make_shared<const Set>();
  infobase.AddBinder(*this);
}

CBinder::~CBinder() {
  infobase.RemoveBinder(*this);
}

// ---- The query

SetPtr CBinder::GetUniverse(bool onlySelectedBranches, const CRangeSet& branches) const {
  if (!onlySelectedBranches || branches.GetCount() == 0) return searchedInfobase.GetSecuritySet();
  return std::make_shared<const Set>(Intersect(*GetEffectiveUniverseSet(searchedInfobase), branches));
}

void CBinder::SetNewQuery(const std::string& queryText) {
  std::unique_ptr<CQueryTree> tree = CreateQueryTree(searchedInfobase, queryText);
  const bool isReplaced = !GetTree() && !tree->GetError().empty();
  if (isReplaced) tree = CreateQueryTree(searchedInfobase, "");
  const QueryResult result = Evaluate(*tree, GetUniverse(tree->IsLimitedToSelectedBranches()), nullptr);
  SetQueryChange(isReplaced ? "" : queryText, result, std::move(tree));
}

void CBinder::SetQueryChange(const std::string& queryText, const QueryResult& result,
                             std::unique_ptr<CQueryTree>&& tree) {
  for (const auto& page : pages_) page->ClearChangedRecords();
  deletedHits_.clear();
  ApplyQueryResult(queryText, selected_, result, std::move(tree), version_ != infobase.GetVersion(),
                   Query::kNew);
}

void CBinder::Refresh(TavQueryProc progress, void* user) {
  if (!GetTree()) return;
  const auto kept = shared_from_this();
  std::unique_ptr<CQueryTree> tree = CreateQueryTree(searchedInfobase, answer_.GetText());
  const SetPtr universe = GetUniverse(tree->IsLimitedToSelectedBranches(), queriedBranches_);
  const bool isKnown = !wantsNewOrder_ && answer_.IsUpToDateFor(*tree);
  const auto evaluate = [&](QueryProgress* watched) {
    if (isKnown) return answer_.ReuseResult(*tree);
    const QueryResult result = Evaluate(*tree, universe, watched);
    return wantsNewOrder_ || result.isCanceled ? result
                                               : answer_.KeepPreviousOrder(result, hits_, *tree, universe);
  };
  std::optional<WatchedQuery> watched;
  if (progress && !query) watched.emplace(*this, progress, user);
  const QueryResult result = watched ? query->RunWithProgress(evaluate) : evaluate(nullptr);
  PageWork work(*this, progress, user);
  try {
    if (!result.isCanceled)
      return ApplyQueryResult(answer_.GetText(), queriedBranches_, result, std::move(tree), true,
                              wantsNewOrder_ ? Query::kSameInNewOrder : Query::kSame,
                              progress ? &work : nullptr);
  } catch (const common::CException& failure) {
    if (failure.GetCode() != kCanceled || infobase.IsClosed()) throw;
  }
  watched.reset();
  ApplyQueryResult(answer_.GetText(), queriedBranches_, answer_.RemoveDeletedHits(hits_),
                   std::move(answer_.GetTree()), true, Query::kSame);
}

void CBinder::ApplyQueryResult(const std::string& queryText, const CRangeSet& branches,
                               const QueryResult& result, std::unique_ptr<CQueryTree>&& tree,
                               bool isInfobaseChanged, Query query, storage::ShareTime* work) {
  const auto kept = shared_from_this();
  infobase.LogQuery(queryText);
  const QueryHits hits{result.hits, result.partitions ? result.partitions : result.hits,
                       tree->GetPartitionId()};
  const bool isOtherPartition = hits.partition != hits_.partition;
  SetPtr universe = GetUniverse(tree->IsLimitedToSelectedBranches(), branches);

  struct Change {
    std::shared_ptr<CPage> page;
    PageSets sets;
    uint32_t event;
  };
  std::vector<Change> changes;
  std::optional<TimeShared> shared;
  if (work) shared.emplace(searchedInfobase, work);
  for (const auto& page : pages_) {
    const SearchResultPageOptions& description = page->GetDescription();
    if (isInfobaseChanged || description.NeedsHits()) {
      const QueryHits* const previousHits = query == Query::kSame ? &answer_.GetOriginalHits() : nullptr;
      // A new query closes the branches of the table of contents only if it determines which headings are
      // shown.
      const bool closesBranches = query == Query::kNew && description.NeedsHits();
      changes.push_back(
          {page, closesBranches ? page->BuildSets(hits) : page->BuildSetsWithSameBranches(hits, previousHits),
           TAV_PAGE_REBUILT});
    } else if (isOtherPartition && description.hasPartition) {
      PageSets sets = page->GetSets();
      sets.partitions = page->BuildPartitions(description, sets.view, hits.partition);
      changes.push_back({page, std::move(sets), TAV_PAGE_CHANGED});
    } else if (description.ShowsHits()) {
      changes.push_back({page, page->GetSets(), TAV_PAGE_CHANGED});
    }
  }

  shared.reset();
  answer_.SetResult(queryText, std::move(tree), std::move(universe), hits,
                    query == Query::kSame && GetRankSet(hits.records));
  if (result.isCanceled) answer_.MarkAllRecordsOutdated();
  ++changeCount_;
  queriedBranches_ = branches;
  hits_ = hits;
  version_ = infobase.GetVersion();
  wantsNewOrder_ = false;
  for (Change& change : changes) change.page->ApplyBuiltSets(std::move(change.sets));
  const uint32_t isSame = query != Query::kNew;
  for (const Change& change : changes)
    NotifyClient(*change.page, change.event, 0, change.event == TAV_PAGE_REBUILT ? isSame : kAll);
}

std::vector<uint32_t> CBinder::FindHitPositions(const CTumbler& record) {
  const CQueryTreeNode* const root = GetTree()->GetRoot();
  if (!root || !root->GetHitData().offsets) return {};
  return answer_.HasRecordChanged(record)
             ? CreateQueryTree(searchedInfobase, answer_.GetText())
                   ->FindHitPositions(searchedInfobase, record)
             : HitsAfterRecordChanges::GetHitOffsets(hits_.records->GetOrderedSet(), record);
}

const storage::CBasicSet& CBinder::GetHitList(const CPage& page) const {
  if (page.GetSets().sortedRecords) return *page.GetSets().sortedRecords;
  for (const auto& other : pages_)
    if (other->GetSets().sortedRecords) return *other->GetSets().sortedRecords;
  return *hits_.records;
}

const storage::CBasicSet& CBinder::GetPartitionHitList(const CPage& page) const {
  if (page.GetSets().sortedPartitions) return *page.GetSets().sortedPartitions;
  for (const auto& other : pages_)
    if (other->GetSets().sortedPartitions) return *other->GetSets().sortedPartitions;
  return *hits_.partitions;
}

// ---- Pages

void CBinder::NotifyClient(const CPage& page, uint32_t event, uint32_t firstRecord, uint32_t recordCount) {
  const auto isOpen = [&page](const auto& own) { return own.get() == &page; };
  if (!proc_ || std::none_of(pages_.begin(), pages_.end(), isOpen)) return;
  proc_(user_, const_cast<CPage*>(&page), event, firstRecord, recordCount);
}

std::shared_ptr<CPage> CBinder::AddPage(const std::string& description) {
  auto page = std::make_shared<CPage>(*this, ParseSearchResultPageOptions(searchedInfobase, description));
  page->ApplyBuiltSets(page->BuildSets(hits_));
  pages_.push_front(page);
  return page;
}

void CBinder::ChangePage(CPage& page, const std::string& text, TavQueryProc progress, void* user) {
  const auto kept = shared_from_this();
  SearchResultPageOptions description = ParseSearchResultPageOptions(searchedInfobase, text);
  PageWork work(*this, progress, user);
  std::optional<TimeShared> shared;
  if (progress) shared.emplace(searchedInfobase, &work);
  const SearchResultPageOptions& before = page.GetDescription();
  const bool isOther = description.text != before.text;
  const bool isOrderSame =
      description.sortFields == before.sortFields && description.sortCount == before.sortCount;
  PageSets sets = page.BuildSets(description, hits_, {}, isOther && isOrderSame ? &hits_ : nullptr);
  shared.reset();
  ++changeCount_;
  page.ClearChangedRecords();
  page.SetDescription(std::move(description));
  const auto givesText = [](const IncludeClause& clause) {
    return clause.DeliversDatum(PageDatum::kFullText);
  };
  wantsNewOrder_ |= !isOther && std::ranges::any_of(page.GetDescription().includes, givesText);
  if (isOther) {
    page.ApplyBuiltSets(std::move(sets));
  } else {
    UpdatePage(page, std::move(sets));
  }
}

void CBinder::RemovePage(CPage& page) {
  ++changeCount_;
  pages_.remove_if([&page](const auto& own) { return own.get() == &page; });
}

void CBinder::UpdatePage(CPage& page, PageSets sets) {
  page.ApplyBuiltSets(std::move(sets));
  NotifyClient(page, TAV_PAGE_REBUILT);
}

// ---- Reconciling

AnySetPtr CBinder::GetRecordsToReconcile() const {
  return LimitToVisible(searchedInfobase,
                        storage::GetLogicalReconcileNeededSet(infobase.GetWorkingTransaction()));
}
AnySetPtr CBinder::GetReconciledRecords() const {
  return LimitToVisible(searchedInfobase, storage::GetLogicalReconciledSet(infobase.GetWorkingTransaction()));
}

// ---- Selected branches

bool CBinder::SelectBranch(const CTumbler& heading, bool isSelected) {
  using storage::RANGECONTAINED;
  CTumbler end = CTumbler::AfterAllRecords();
  if (heading != kRoot) {
    if (!storage::Retrieve(infobase.GetWorkingTransaction(), storage::CBHeading::KeyForPosition(heading)))
      return false;
    end = searchedInfobase.GetBranchEnd(heading);
  }
  const auto kept = shared_from_this();
  const RANGECONTAINED before = selected_.RangeIn(heading, end);
  if (before == (isSelected ? RANGECONTAINED::Whole : RANGECONTAINED::None)) return false;
  if (isSelected) {
    selected_.Add(heading, end);
  } else {
    selected_.Remove(heading, end);
  }

  for (const auto& page : Pages(pages_)) {
    if (!page->GetDescription().IncludesRecordKinds(kTocTagged)) continue;
    const AnySetPtr old = page->GetSets().view;
    page->ApplyBuiltSets(page->BuildSets(hits_));
    const Set &was = old->GetOrderedSet(), &is = page->GetVisibleRecords().GetOrderedSet();
    const Set added = Difference(is, was), removed = Difference(was, is);
    const Set &in = added.Empty() ? was : is, &changed = added.Empty() ? removed : added;
    const uint32_t count = changed.GetCount(), first = count ? in.LowerBound(changed.At(0)) : 0;
    const bool isRun = count != 0 && (added.Empty() || removed.Empty()) && !page->GetDescription().isSorted &&
                       in.At(first + count - 1) == changed.At(count - 1);
    if (isRun) {
      NotifyClient(*page, added.Empty() ? TAV_PAGE_REMOVED : TAV_PAGE_INSERTED, first, count);
    } else {
      NotifyClient(*page, TAV_PAGE_REBUILT);
    }
  }
  return true;
}

// Deselects the branch of a heading that is deleted or gets a different level. If the records before the
// heading are selected, too, the branch stays selected, because its records become part of the branch before
// it.
void CBinder::DeselectBranch(tagSRVPAGE* origin, const CTumbler& heading) {
  const bool isBehindSelected = selected_.Contains(heading) && selected_.FindExactTumbler(heading).order != 0;
  if (selected_.GetCount() == 0 || isBehindSelected || !SelectBranch(heading, false)) return;
  for (const auto& page : Pages(pages_))
    if (page.get() != origin) NotifyClient(*page, TAV_PAGE_CHANGED, 0, kAll);
}

// ---- Updating the sets when records change

// Returns kNoLevel if there is no such level.
uint32_t CBinder::GetLevelDepth(const STAVID& level) const {
  const uint32_t depth = IsNone(level) ? 0 : searchedInfobase.GetDepthOfLevel(level);
  return depth ? depth : kNoLevel;
}

uint32_t CBinder::GetPartitionDepth() const {
  return IsNone(hits_.partition) ? 0 : searchedInfobase.GetDepthOfLevel(hits_.partition);
}

uint32_t CBinder::GetIndexOfNewRecord(const storage::CBasicSet& set, const CTumbler& position,
                                      const STAVID& predecessor) const {
  const bool isRanked = set.GetType() == storage::SetType::RankedRecords;
  return retrieval::GetIndexOfNewRecord(
      set, position, isRanked ? infobase.Get<engine::OpenRecords>().GetPosition(predecessor) : CTumbler());
}

void CBinder::RememberDeletedHit(const CTumbler& record) {
  const SearchResult hit = hits_.records->FindExactTumbler(record);
  const bool isNewHit = hit.order == 0 && deletedHits_.size() < kMaxDeletedHits;
  if (!isNewHit && deletedHits_.empty()) return;
  const STAVID id = engine::GetRecord(infobase, record).id;
  deletedHits_.erase(id);
  const CRankSet* const ranked = GetRankSet(hits_.records);
  if (isNewHit) deletedHits_[id] = ranked ? ranked->GetRelevance(hit.ordinal) : 0;
}

std::optional<double> CBinder::TakeDeletedHit(const CTumbler& record) {
  if (deletedHits_.empty()) return {};
  const auto deletedHit = deletedHits_.extract(engine::GetRecord(infobase, record).id);
  return deletedHit ? std::optional(deletedHit.mapped()) : std::nullopt;
}

void CBinder::RemoveRecord(tagSRVPAGE* origin, const CTumbler& position, const STAVID& level) {
  const auto kept = shared_from_this();
  RememberDeletedHit(position);
  RemoveRecordFromSets(origin, position, level);
}

void CBinder::ShowAddedHeading(const CTumbler& heading) {
  for (const auto& page : pages_) page->ShowAddedHeading(heading);
}

void CBinder::OnHeadingsChanged() {
  const auto kept = shared_from_this();
  for (const auto& page : Pages(pages_))
    if (page->MarkContentsOutdated()) NotifyClient(*page, TAV_PAGE_REBUILT, 0, 1);
}

void CBinder::RemoveRecordFromSets(tagSRVPAGE* origin, const CTumbler& position, const STAVID& level) {
  if (!IsNone(level)) DeselectBranch(origin, position);
  answer_.MarkRecordChanged(position);
  RecordChange change(*this, origin, position);
  hits_.records = change.RemoveFrom(hits_.records);
  hits_.partitions = change.RemoveFrom(hits_.partitions);
  for (const auto& page : pages_) {
    PageSets sets = page->GetSets();
    if (sets.sortedRecords) sets.sortedRecords = change.RemoveFrom(sets.sortedRecords);
    if (sets.sortedPartitions) sets.sortedPartitions = change.RemoveFrom(sets.sortedPartitions);
    // A table of contents keeps deleted headings until it is updated, because they show which branches are
    // open.
    if (!page->HasContents() || (IsNone(level) && !page->AreContentsOutdated())) {
      if (const SearchResult place = sets.view->FindExactTumbler(position); place.order == 0) {
        for (AnySetPtr& include : sets.includes) include = change.RemoveFrom(include);
        sets.view = change.RemoveFrom(sets.view);
        change.AddEvent(page, TAV_PAGE_REMOVED, place.ordinal);
      }
      if (sets.knownHeadings) sets.knownHeadings = change.RemoveFrom(sets.knownHeadings);
      sets.partitions = change.RemoveFrom(sets.partitions);
    }
    page->CommitSets(std::move(sets));
    page->RemoveChangedRecord(position);
    page->Unlock(position);
    if (page->GetTaggedRecords().Contains(position)) {
      Set kept = page->GetTaggedRecords();
      kept.Remove(position);
      page->SetTaggedRecords(std::move(kept));
    }
  }
  change.SendEvents();
}

void CBinder::AddRecord(tagSRVPAGE* origin, const CTumbler& position, const STAVID& level,
                        const STAVID& predecessor, bool isRestored) {
  const auto kept = shared_from_this();
  // The sets may still contain a record that another user has deleted at this position. Remove it, because
  // the new record is a different one.
  const auto isShown = [&](const auto& page) {
    return !page->AreContentsOutdated() && Contains(page->GetSets().view, position);
  };
  if (Contains(hits_.records, position) || std::ranges::any_of(pages_, isShown))
    RemoveRecordFromSets(nullptr, position, {});
  const uint32_t depth = GetLevelDepth(level), partitionDepth = GetPartitionDepth();
  const bool startsPartition = depth == partitionDepth;
  RecordChange change(*this, origin, position);
  const std::optional<double> deletedHit = TakeDeletedHit(position);
  const auto findRank = [&](const CRankSet& hits) {
    return FindRankForRelevance(hits, position, *deletedHit);
  };
  const bool isShared = hits_.partitions == hits_.records;
  if (isRestored) hits_.records = change.RestoreIn(hits_.records, answer_.GetOriginalHits().records);
  if (deletedHit) hits_.records = change.AddHitTo(hits_.records, findRank);
  if (isShared) hits_.partitions = hits_.records;
  if (depth <= partitionDepth) hits_.partitions = change.AddBoundaryTo(hits_.partitions, startsPartition);
  for (const auto& page : pages_) {
    const SearchResultPageOptions& description = page->GetDescription();
    PageSets sets = page->GetSets();
    const PageSets& built = page->GetBuiltSets();
    const bool hasOneClause = sets.includes.size() == 1 && sets.view == sets.includes[0];
    const auto restore = [&](AnySetPtr& set, const AnySetPtr& before, bool holdsHits) {
      if (isRestored) set = change.RestoreIn(set, before);
      if (!deletedHit || !holdsHits) return;
      set = change.AddHitTo(set, [&](const CRankSet& hits) -> std::optional<uint32_t> {
        if (description.sortFields.empty()) return findRank(hits);
        return FindSortedRank(searchedInfobase, hits, position, description);
      });
    };
    restore(sets.sortedRecords, built.sortedRecords, true);
    restore(sets.sortedPartitions, built.sortedPartitions, true);
    for (size_t i = 0; i < sets.includes.size(); ++i) {
      const IncludeClause& clause = description.includes[i];
      if (!change.IsOrigin(*page) && clause.IncludesRecordKinds(kHitRecords | kHitParts | kHitPartHeadings))
        restore(sets.includes[i], built.includes[i],
                clause.IncludesRecordKinds(kHitRecords) || IsNone(hits_.partition));
      if (change.IsOrigin(*page) || clause.IncludesRecordKinds(kAllRecords))
        sets.includes[i] = change.AddTo(sets.includes[i], predecessor);
    }
    const bool isPlain = sets.partitions == sets.view;
    if (sets.includes != page->GetSets().includes) {
      sets.view = hasOneClause ? sets.includes[0] : change.AddTo(sets.view, predecessor);
      if (const SearchResult place = sets.view->FindExactTumbler(position); place.order == 0)
        change.AddEvent(page, TAV_PAGE_INSERTED, place.ordinal);
    }
    if (change.IsOrigin(*page)) page->KeepChangedRecord(position);
    if (isPlain) {
      sets.partitions = sets.view;
    } else if (depth <= partitionDepth) {
      sets.partitions = change.AddBoundaryTo(sets.partitions, startsPartition);
    }
    page->CommitSets(std::move(sets));
  }
  answer_.MarkRecordChanged(position);
  change.SendEvents();
  if (depth == kNoLevel) return;
  if (!isRestored) ShowAddedHeading(position);
  OnHeadingsChanged();
}

void CBinder::PreUpdateRecord(tagSRVPAGE* origin, const CTumbler& position, const STAVID& oldLevel,
                              const STAVID& newLevel) {
  for (const auto& page : pages_)
    if (page.get() == origin && Contains(page->GetSets().view, position)) page->KeepChangedRecord(position);
  if (oldLevel == newLevel || IsNone(oldLevel)) return;
  const auto kept = shared_from_this();
  DeselectBranch(origin, position);
}

void CBinder::PostUpdateRecord(tagSRVPAGE* origin, const CTumbler& position, const STAVID& oldLevel,
                               const STAVID& newLevel) {
  const auto kept = shared_from_this();
  const uint32_t oldDepth = GetLevelDepth(oldLevel), depth = GetLevelDepth(newLevel);
  const uint32_t partitionDepth = GetPartitionDepth();
  RecordChange change(*this, origin, position);
  const auto moveBoundary = [&](AnySetPtr& ranges) {
    if (oldDepth == depth || ranges->GetType() != storage::SetType::Range) return;
    if (oldDepth <= partitionDepth) ranges = retrieval::RemoveRecord(searchedInfobase, ranges, position);
    if (depth <= partitionDepth) ranges = change.AddBoundaryTo(ranges, depth == partitionDepth);
  };
  moveBoundary(hits_.partitions);

  for (const auto& page : pages_) {
    if (change.IsOrigin(*page)) page->Unlock(position);  // the record was written, so others may edit it
    PageSets sets = page->GetSets();
    const SearchResult place = sets.view->FindExactTumbler(position);
    if (place.order == 0) change.AddEvent(page, TAV_PAGE_CHANGED, place.ordinal);
    if (sets.partitions == sets.view) continue;
    moveBoundary(sets.partitions);
    page->CommitSets(std::move(sets));
  }
  answer_.MarkRecordChanged(position);
  change.SendEvents();
  if (oldDepth == kNoLevel && depth != kNoLevel) ShowAddedHeading(position);
  if (depth != oldDepth) OnHeadingsChanged();
}

void CBinder::OnInfobaseSaved() {
  for (const auto& page : pages_) page->SetLockedRecords({});
}

}  // namespace retrieval
