#include "engine/retrieval/binder.h"

#include <algorithm>

#include "common/exception.h"
#include "engine/model/records.h"
#include "engine/retrieval/changed_hits.h"
#include "engine/retrieval/infobase_sets.h"
#include "engine/retrieval/kept_order.h"
#include "engine/retrieval/page_sets.h"
#include "engine/retrieval/page_sort.h"
#include "engine/retrieval/process_query.h"
#include "engine/retrieval/rank_set.h"
#include "engine/retrieval/some_records.h"
#include "engine/storage/items/item_iterator.h"
#include "engine/storage/items/local_sets.h"

namespace retrieval {

using storage::CRangeSet;
using storage::CSmartSet;
using storage::CTumbler;
using storage::Found;
using storage::Set;

namespace {

constexpr uint32_t kAll = UINT32_MAX;
constexpr uint32_t kNoLevel = UINT32_MAX;  // lies below all levels
constexpr size_t kMostChanges = 100'000;   // more are worth no memory

const CRankSet* AsRanked(const AnySetPtr& set) {
  return dynamic_cast<const CRankSet*>(set.get());
}

bool Holds(const AnySetPtr& set, const CTumbler& record) {
  return set->FindExactTumbler(record).order == 0;
}

AnySetPtr WhatIsVisible(OpenInfobase& searched, Set records) {
  return std::make_shared<const Set>(
      records.Empty() ? std::move(records) : Intersection(records, *GetEffectiveUniverseSet(searched)));
}

}  // namespace

// Asks the client, while pages are built, whether to go on.
class PageWork final : public storage::ShareTime {
 public:
  PageWork(CBinder& binder, TavQueryProc proc, void* user)
      : ShareTime(kPagesInSlice), binder_(binder), proc_(proc), user_(user) {}

 private:
  static constexpr uint32_t kPagesInSlice = 2;
  static constexpr int32_t kCancel = -1;

  void TimeSlice() override {
    const TimeShared off(binder_.searched, nullptr);
    const uint64_t revision = binder_.searched.GetRevision();
    const uint32_t changes = binder_.CountChanges();
    if (proc_(user_, TAV_QUERY_WORKING, 0) == kCancel || !IsOpen()) ThrowCancelled();
    if (revision != binder_.searched.GetRevision() || changes != binder_.CountChanges())
      throw common::CException(TAV_CHANGED, "The page has to be built again.");
  }

  bool IsOpen() const {
    if (binder_.infobase.IsClosed()) return false;
    const auto& open = binder_.infobase.Get<OpenBinders>().binders;
    return std::ranges::find(open, &binder_, &std::shared_ptr<CBinder>::get) != open.end();
  }

  CBinder& binder_;
  const TavQueryProc proc_;
  void* const user_;
};

// A record comes into sets and leaves them. What several pages share is changed once, and the client hears of
// it when everything is right again.
class CBinder::RecordChange {
 public:
  RecordChange(CBinder& binder, tagSRVPAGE* origin, const CTumbler& record)
      : binder_(binder), origin_(origin), record_(record) {}

  // `after`: the record behind which it was put.
  AnySetPtr With(const AnySetPtr& set, const STAVID& after = {}) {
    if (set->GetType() == storage::SetType::RankedRanges || Holds(set, record_)) return set;
    return Change(added_, set, [&]() -> AnySetPtr {
      if (const auto* ranked = dynamic_cast<const CRankSet*>(set.get()))
        return retrieval::With(*ranked, record_, binder_.GetIndexOfNew(*ranked, record_, after));
      return retrieval::AddRecord(binder_.searched, set, record_, true);
    });
  }
  // The record was deleted, and takes the place that it had in `before`.
  AnySetPtr WithReturned(const AnySetPtr& set, const AnySetPtr& before) {
    const bool isKnown = before && before->GetType() != storage::SetType::Range &&
                         before->GetType() != storage::SetType::RankedRanges && Holds(before, record_);
    if (!isKnown) return set;
    return WithHit(set, [&](const CRankSet& hits) { return GetIndexOfReturned(hits, *before, record_); });
  }
  // `findRank` says where it comes in a ranked set, or that it doesn't.
  template <class FindRank>
  AnySetPtr WithHit(const AnySetPtr& set, FindRank&& findRank) {
    if (!set || set->GetType() == storage::SetType::RankedRanges || Holds(set, record_)) return set;
    return Change(returned_, set, [&]() -> AnySetPtr {
      if (const std::shared_ptr<ChangedHits> changed = ChangedHits::CopyOf(set)) {
        changed->Add(record_);
        return changed;
      }
      const CRankSet* const ranked = AsRanked(set);
      if (!ranked) return retrieval::AddRecord(binder_.searched, set, record_, true);
      const std::optional<uint32_t> rank = findRank(*ranked);
      return rank ? retrieval::With(*ranked, record_, *rank) : set;
    });
  }
  AnySetPtr Without(const AnySetPtr& set) {
    if (!Holds(set, record_) && set->GetType() != storage::SetType::Range) return set;
    return Change(removed_, set, [&]() -> AnySetPtr {
      if (const auto* ranked = dynamic_cast<const CRankSet*>(set.get()))
        return retrieval::Without(*ranked, record_);
      return retrieval::RemoveRecord(binder_.searched, set, record_);
    });
  }
  // A range set, which the record divides.
  AnySetPtr WithBoundary(const AnySetPtr& ranges, bool isHead) const {
    if (ranges->GetType() != storage::SetType::Range) return ranges;
    return retrieval::AddRecord(binder_.searched, ranges, record_, isHead);
  }

  bool IsOrigin(const CPage& page) const { return &page == origin_; }
  void Report(const std::shared_ptr<CPage>& page, uint32_t event, uint32_t place) {
    if (!IsOrigin(*page)) events_.push_back({page, event, place});
  }
  void Tell() {
    const auto kept = binder_.shared_from_this();
    for (const auto& [page, event, place] : events_) binder_.Tell(*page, event, place, 1);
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
    : infobase(infobase), searched(infobase.Get<OpenInfobase>()), proc_(proc), user_(user) {
  hits_.records = hits_.partitions = std::make_shared<const Set>();
  infobase.AddBinder(*this);
}

CBinder::~CBinder() {
  infobase.RemoveBinder(*this);
}

// ---- The query

SetPtr CBinder::GetUniverse(bool isSelected, const CRangeSet& branches) const {
  if (!isSelected || branches.GetCount() == 0) return searched.GetSecuritySet();
  return std::make_shared<const Set>(Within(*GetEffectiveUniverseSet(searched), branches));
}

void CBinder::SetNewQuery(const std::string& text) {
  std::unique_ptr<CQueryTree> tree = CreateQueryTree(searched, text);
  const bool isReplaced = !tree_ && !tree->GetError().empty();
  if (isReplaced) tree = CreateQueryTree(searched, "");
  const QueryResult result = Ask(*tree, GetUniverse(tree->IsSelected()), nullptr);
  SetQueryChange(isReplaced ? "" : text, result, std::move(tree));
}

void CBinder::SetQueryChange(const std::string& text, const QueryResult& result,
                             std::unique_ptr<CQueryTree>&& tree) {
  for (const auto& page : pages_) page->ForgetChanges();
  lost_.clear();
  TakeOver(text, selected_, result, std::move(tree), version_ != infobase.GetVersion(), Query::kNew);
}

void CBinder::Refresh(TavQueryProc progress, void* user) {
  if (!tree_) return;
  const auto kept = shared_from_this();
  std::unique_ptr<CQueryTree> tree = CreateQueryTree(searched, text_);
  const SetPtr universe = GetUniverse(tree->IsSelected(), asked_);
  // As after a change that was given up.
  const bool isKnown = savedState_ && savedState_ == GetSavedState() && !wantsNewOrder_ && tree->GetRoot() &&
                       tree->IsSame(*tree_);
  const auto ask = [&](QueryProgress* watched) {
    if (isKnown) return AskOf({}, *tree, universe, nullptr);
    const QueryResult result = Ask(*tree, universe, watched);
    return wantsNewOrder_ || result.isCancelled ? result : KeepOrder(result, *tree, universe);
  };
  std::optional<WatchedQuery> watched;
  if (progress && !query) watched.emplace(*this, progress, user);
  const QueryResult result = watched ? query->Follow(ask) : ask(nullptr);
  PageWork work(*this, progress, user);
  try {
    if (!result.isCancelled)
      return TakeOver(text_, asked_, result, std::move(tree), true,
                      wantsNewOrder_ ? Query::kSameInNewOrder : Query::kSame, progress ? &work : nullptr);
  } catch (const common::CException& failure) {
    if (failure.GetCode() != kCancelled || infobase.IsClosed()) throw;
  }
  watched.reset();
  TakeOver(text_, asked_, GetWhatIsLeft(), std::move(tree_), true, Query::kSame);
  changes_.reset();
  savedState_.reset();
}

std::optional<uint64_t> CBinder::GetSavedState() const {
  try {
    infobase.CheckIsSaved();
  } catch (const common::CException&) {
    return std::nullopt;
  }
  uint64_t versions = 0;
  for (const storage::CTransaction* layer = &infobase.GetFileTransaction(); layer; layer = layer->GetMaster())
    versions += layer->GetVersion();
  return versions;
}

// The infobase may hold less than when this was found.
QueryResult CBinder::GetWhatIsLeft() const {
  const SetPtr all = GetEffectiveUniverseSet(searched);
  QueryResult left;
  const CRankSet* const ranked = AsRanked(hits_.records);
  if (ranked) {
    left.hits = Within(*ranked, *all);
  } else {
    const Set records = Intersection(hits_.records->GetOrderedSet(), *all);
    const CSmartSet found = Within(dynamic_cast<const CSmartSet&>(*found_.records), records);
    const Set changed = changes_ ? Intersection(records, GetChanged()) : Set();
    left.hits = std::make_shared<const CSmartSet>(Merge(found, CSmartSet(changed, found.Has()), {}));
  }
  if (IsNone(hits_.partition)) return left;
  RangeSetPtr ranges = PartitionRangeSet(searched, hits_.partition, left.hits->GetOrderedSet());
  if (const CRankSet* const before = AsRanked(hits_.partitions)) {
    left.partitions = InOrderOf(*before, *ranges);
  } else {
    left.partitions = std::move(ranges);
  }
  return left;
}

QueryResult CBinder::Ask(CQueryTree& tree, const SetPtr& universe, QueryProgress* progress) {
  const bool isTried = tried_.tree && tried_.revision == searched.GetRevision() &&
                       tried_.countsPartitions == countsPartitions && tree.IsSame(*tried_.tree) &&
                       AreSame(tried_.universe, universe);
  const SetPtr outdated = isTried ? nullptr : FindOutdated(tree, universe);
  if (!isTried && !outdated) return tree.DoQuery(searched, universe, progress, countsPartitions);
  if (!isTried && !outdated->Empty()) return AskOf(*outdated, tree, universe, progress);
  QueryResult result = isTried ? tried_.result : AskOf({}, tree, universe, nullptr);
  if (isTried) tree.TakeRecords(*tried_.tree, {}, searched);
  try {
    if (progress) progress->Results();
  } catch (const common::CException& failure) {
    if (failure.GetCode() != kCancelled) throw;
    return {.isCancelled = true};
  }
  return result;
}

SetPtr CBinder::FindOutdated(const CQueryTree& tree, const SetPtr& universe) const {
  using Reach = CQueryTree::Reach;
  if (!changes_ || !tree_ || !tree.GetRoot() || !tree.IsSame(*tree_) || !universe != !universe_)
    return nullptr;
  Set changed = GetChanged();
  if (universe && !AreSame(universe, universe_))
    changed = Union(changed, Union(Difference(*universe, *universe_), Difference(*universe_, *universe)));
  const Reach reach = tree.GetReach();
  if (reach == Reach::kInfobase) {
    const bool isAnswered = changed.Empty() && revision_ == searched.GetRevision() && !isInKeptOrder_;
    return isAnswered ? std::make_shared<const Set>() : nullptr;
  }
  if (reach == Reach::kPartition) {
    const RangeSetPtr now = GetPartitionSet(searched, tree.GetPartitionId());
    CRangeSet touched;
    for (uint32_t i = 0; i < now->GetCount(); ++i) {
      const CTumbler start = now->Starts().At(i), end = now->Ends().At(i);
      const Found then = partitions_->FindExactTumbler(start);
      if (then.order != 0 || partitions_->Ends().At(then.ordinal) != end || changed.GetCount(start, end) > 0)
        touched.Append(start, end);
    }
    changed = Union(changed, Within(*GetEffectiveUniverseSet(searched), touched));
  }
  return std::make_shared<const Set>(std::move(changed));
}

QueryResult CBinder::AskOf(const Set& outdated, CQueryTree& tree, const SetPtr& universe,
                           QueryProgress* progress) {
  QueryResult result{found_.records, tree.IsPartitionTree() ? found_.partitions : nullptr};
  if (!outdated.Empty()) {
    const auto records = std::make_shared<const Set>(
        Intersection(outdated, universe ? *universe : *GetEffectiveUniverseSet(searched)));
    SomeRecords some(searched, *records);
    const QueryResult now = tree.DoQuery(some, records, progress, countsPartitions);
    if (now.isCancelled) return now;
    result.hits =
        std::make_shared<const CSmartSet>(Merge(dynamic_cast<const CSmartSet&>(*found_.records),
                                                dynamic_cast<const CSmartSet&>(*now.hits), outdated));
  }
  if (result.partitions && !AsRanked(result.partitions))
    result.partitions = PartitionRangeSet(searched, tree.GetPartitionId(), result.hits->GetOrderedSet());
  tree.TakeRecords(*tree_, outdated, searched);
  tree.GetRoot()->SetHitCount((result.partitions ? result.partitions : result.hits)->GetCount());
  return result;
}

void CBinder::NoteChange(std::set<CTumbler> Changes::*kind, const CTumbler& record) {
  if (changes_ &&
      changes_->made.size() + changes_->rewritten.size() + changes_->removed.size() >= kMostChanges)
    changes_.reset();
  if (changes_) ((*changes_).*kind).insert(record);
  tried_ = {};
}

// These may still be found by what they were before.
void CBinder::NoteUnindexed() {
  const SetPtr unindexed = searched.GetUnindexedSet();
  for (storage::SetCursor at(*unindexed); changes_ && !at.AtEnd(); at.Next())
    NoteChange(&Changes::rewritten, at.Position());
}

Set CBinder::GetChanged() const {
  std::set<CTumbler> all = changes_->made;
  all.insert(changes_->rewritten.begin(), changes_->rewritten.end());
  all.insert(changes_->removed.begin(), changes_->removed.end());
  Set changed;
  storage::SetWriter writer(changed);
  for (const CTumbler& record : all) writer.Append(record);
  return changed;
}

// Others may have become better than what was found, and left no room for it among the best. It stays as long
// as it is found at all.
QueryResult CBinder::KeepOrder(const QueryResult& result, const CQueryTree& tree, const SetPtr& universe) {
  const CRankSet* const before = AsRanked(hits_.records);
  std::shared_ptr<const CRankSet> hits = std::dynamic_pointer_cast<const CRankSet>(result.hits);
  if (!before || !hits || found_.partition != tree.GetPartitionId()) return result;
  const CRankSet* const rangesBefore = AsRanked(found_.partitions);
  std::shared_ptr<const CRankSet> ranges = std::dynamic_pointer_cast<const CRankSet>(result.partitions);
  // Nor does anything become a hit only because one of them has fallen back.
  if (!ranges && changes_ && tree.HasReachedLimit(result))
    hits = Within(*hits, Union(before->GetOrderedSet(), GetChanged()));

  Set lost = Difference(before->GetOrderedSet(), hits->GetOrderedSet());
  if (ranges) lost = Difference(lost, Within(lost, *ranges->GetRanges()));
  const SetPtr all = universe ? universe : GetEffectiveUniverseSet(searched);
  lost =
      ranges ? Within(*all, *PartitionRangeSet(searched, found_.partition, lost)) : Intersection(*all, lost);
  if (!lost.Empty()) {
    const std::unique_ptr<CQueryTree> again = CreateQueryTree(searched, text_);
    again->LiftLimit(tree);
    const QueryResult others = again->DoQuery(searched, std::make_shared<const Set>(std::move(lost)));
    if (const CRankSet* const more = AsRanked(others.hits)) hits = Concatenate(*hits, *more);
    if (const CRankSet* const more = AsRanked(others.partitions)) ranges = Concatenate(*ranges, *more);
  }
  if (!ranges) return {.hits = InOrderOf(*before, *hits)};
  ranges = InOrderOf(*rangesBefore, *ranges);
  return {InOrderOfRanges(*ranges, *hits), ranges};
}

void CBinder::TakeOver(const std::string& text, const CRangeSet& branches, const QueryResult& result,
                       std::unique_ptr<CQueryTree>&& tree, bool isInfobaseChanged, Query query,
                       storage::ShareTime* work) {
  const auto kept = shared_from_this();
  infobase.LogQuery(text);
  const QueryHits hits{result.hits, result.partitions ? result.partitions : result.hits,
                       tree->GetPartitionId()};
  const bool isOtherPartition = hits.partition != hits_.partition;
  SetPtr universe = GetUniverse(tree->IsSelected(), branches);
  RangeSetPtr partitions =
      tree->GetReach() == CQueryTree::Reach::kPartition ? GetPartitionSet(searched, hits.partition) : nullptr;

  struct Change {
    std::shared_ptr<CPage> page;
    PageSets sets;
    uint32_t event;
  };
  std::vector<Change> changes;
  std::optional<TimeShared> shared;
  if (work) shared.emplace(searched, work);
  for (const auto& page : pages_) {
    const PageDescription& description = page->GetDescription();
    if (isInfobaseChanged || description.NeedsHits()) {
      changes.push_back(
          {page, page->BuildSets(hits, query == Query::kSame ? &found_ : nullptr), TAV_PAGE_REBUILT});
    } else if (isOtherPartition && description.hasPartition) {
      PageSets sets = page->GetSets();
      sets.partitions = page->BuildPartitions(description, sets.view, hits.partition);
      changes.push_back({page, std::move(sets), TAV_PAGE_CHANGED});
    } else if (description.ShowsHits()) {
      changes.push_back({page, page->GetSets(), TAV_PAGE_CHANGED});
    }
  }

  shared.reset();
  ++changeCount_;
  text_ = text;
  asked_ = branches;
  universe_ = std::move(universe);
  partitions_ = std::move(partitions);
  isInKeptOrder_ = query == Query::kSame && AsRanked(hits.records);
  hits_ = found_ = hits;
  tree_ = std::move(tree);
  tree_->RememberRecords();
  tried_ = {};
  revision_ = searched.GetRevision();
  version_ = infobase.GetVersion();
  savedState_ = GetSavedState();
  changes_.emplace();
  NoteUnindexed();
  wantsNewOrder_ = false;
  for (Change& change : changes) change.page->CommitBuiltSets(std::move(change.sets));
  const uint32_t isSame = query != Query::kNew;
  for (const Change& change : changes)
    Tell(*change.page, change.event, 0, change.event == TAV_PAGE_REBUILT ? isSame : kAll);
}

std::vector<uint32_t> CBinder::FindPlaces(const CTumbler& record) {
  if (!tree_->GetRoot() || !tree_->GetRoot()->GetHits().offsets) return {};
  const bool isAsFound =
      changes_ && !changes_->made.contains(record) && !changes_->rewritten.contains(record);
  return isAsFound ? ChangedHits::OffsetsIn(hits_.records->GetOrderedSet(), record)
                   : CreateQueryTree(searched, text_)->FindPlaces(searched, record);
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

void CBinder::Tell(const CPage& page, uint32_t event, uint32_t first, uint32_t count) {
  const auto isOpen = [&page](const auto& own) { return own.get() == &page; };
  if (!proc_ || std::none_of(pages_.begin(), pages_.end(), isOpen)) return;
  proc_(user_, const_cast<CPage*>(&page), event, first, count);
}

std::shared_ptr<CPage> CBinder::AddPage(const std::string& description) {
  auto page = std::make_shared<CPage>(*this, ParsePageDescription(searched, description));
  page->CommitBuiltSets(page->BuildSets(hits_));
  pages_.push_front(page);
  return page;
}

void CBinder::ChangePage(CPage& page, const std::string& text, TavQueryProc progress, void* user) {
  const auto kept = shared_from_this();
  PageDescription description = ParsePageDescription(searched, text);
  PageWork work(*this, progress, user);
  std::optional<TimeShared> shared;
  if (progress) shared.emplace(searched, &work);
  const PageDescription& before = page.GetDescription();
  const bool isOther = description.text != before.text;
  const bool isOrderSame =
      description.sortFields == before.sortFields && description.sortCount == before.sortCount;
  PageSets sets = page.BuildSets(description, hits_, {}, isOther && isOrderSame ? &hits_ : nullptr);
  shared.reset();
  ++changeCount_;
  page.ForgetChanges();
  page.SetDescription(std::move(description));
  const auto givesText = [](const IncludeClause& clause) { return clause.Delivers(PageDatum::kFullText); };
  wantsNewOrder_ |= !isOther && std::ranges::any_of(page.GetDescription().includes, givesText);
  if (isOther) {
    page.CommitBuiltSets(std::move(sets));
  } else {
    Show(page, std::move(sets));
  }
}

void CBinder::RemovePage(CPage& page) {
  ++changeCount_;
  pages_.remove_if([&page](const auto& own) { return own.get() == &page; });
}

void CBinder::Show(CPage& page, PageSets sets) {
  page.CommitBuiltSets(std::move(sets));
  Tell(page, TAV_PAGE_REBUILT);
}

// ---- Reconciling

AnySetPtr CBinder::GetReconcileNeeded() const {
  return WhatIsVisible(searched, storage::GetLogicalReconcileNeededSet(infobase.GetWorkingTransaction()));
}
AnySetPtr CBinder::GetReconciled() const {
  return WhatIsVisible(searched, storage::GetLogicalReconciledSet(infobase.GetWorkingTransaction()));
}

// ---- Selected branches

bool CBinder::SelectBranch(const CTumbler& heading, bool isSelected) {
  using storage::RANGECONTAINED;
  CTumbler end = CTumbler::End();
  if (heading != kRoot) {
    if (!storage::Retrieve(infobase.GetWorkingTransaction(), storage::CBHeading::At(heading))) return false;
    end = searched.GetRangeEnd(heading);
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
    if (!page->GetDescription().Includes(kTocTagged)) continue;
    const AnySetPtr old = page->GetSets().view;
    page->CommitBuiltSets(page->BuildSets(hits_));
    const Set &was = old->GetOrderedSet(), &is = page->GetView().GetOrderedSet();
    const Set came = Difference(is, was), gone = Difference(was, is);
    const Set &in = came.Empty() ? was : is, &changed = came.Empty() ? gone : came;
    const uint32_t count = changed.GetCount(), first = count ? in.LowerBound(changed.At(0)) : 0;
    const bool isRun = count != 0 && (came.Empty() || gone.Empty()) && !page->GetDescription().isSorted &&
                       in.At(first + count - 1) == changed.At(count - 1);
    if (isRun) {
      Tell(*page, came.Empty() ? TAV_PAGE_REMOVED : TAV_PAGE_INSERTED, first, count);
    } else {
      Tell(*page, TAV_PAGE_REBUILT);
    }
  }
  return true;
}

// A heading that goes takes its branch out of the selection, unless that falls to a selected one.
void CBinder::ForgetBranch(tagSRVPAGE* origin, const CTumbler& heading) {
  const bool isBehindSelected = selected_.Contains(heading) && selected_.FindExactTumbler(heading).order != 0;
  if (selected_.GetCount() == 0 || isBehindSelected || !SelectBranch(heading, false)) return;
  for (const auto& page : Pages(pages_))
    if (page.get() != origin) Tell(*page, TAV_PAGE_CHANGED, 0, kAll);
}

// ---- Records change

uint32_t CBinder::GetDepth(const STAVID& level) const {
  const uint32_t depth = IsNone(level) ? 0 : searched.GetDepthOfLevel(level);
  return depth ? depth : kNoLevel;
}
uint32_t CBinder::GetPartitionDepth() const {
  return IsNone(hits_.partition) ? 0 : searched.GetDepthOfLevel(hits_.partition);
}

uint32_t CBinder::GetIndexOfNew(const storage::CBasicSet& set, const CTumbler& position,
                                const STAVID& after) const {
  const bool isRanked = set.GetType() == storage::SetType::RankedRecords;
  return retrieval::GetIndexOfNew(
      set, position, isRanked ? infobase.Get<engine::OpenRecords>().GetPosition(after) : CTumbler());
}

void CBinder::NoteLostHit(const CTumbler& record) {
  const Found hit = hits_.records->FindExactTumbler(record);
  const bool isNoted = hit.order == 0 && lost_.size() < kMostChanges;
  if (!isNoted && lost_.empty()) return;
  const STAVID id = engine::RecordGet(infobase, record).id;
  lost_.erase(id);
  const CRankSet* const ranked = AsRanked(hits_.records);
  if (isNoted) lost_[id] = ranked ? ranked->GetValue(hit.ordinal) : 0;
}

std::optional<double> CBinder::TakeLostHit(const CTumbler& record) {
  if (lost_.empty()) return {};
  const auto lost = lost_.extract(engine::RecordGet(infobase, record).id);
  return lost ? std::optional(lost.mapped()) : std::nullopt;
}

void CBinder::RemoveRecord(tagSRVPAGE* origin, const CTumbler& position, const STAVID& level) {
  NoteLostHit(position);
  LeaveOut(origin, position, level);
}

void CBinder::LeaveOut(tagSRVPAGE* origin, const CTumbler& position, const STAVID& level) {
  if (!IsNone(level)) ForgetBranch(origin, position);
  NoteChange(&Changes::removed, position);
  RecordChange change(*this, origin, position);
  hits_.records = change.Without(hits_.records);
  hits_.partitions = change.Without(hits_.partitions);
  for (const auto& page : pages_) {
    PageSets sets = page->GetSets();
    if (sets.sortedRecords) sets.sortedRecords = change.Without(sets.sortedRecords);
    if (sets.sortedPartitions) sets.sortedPartitions = change.Without(sets.sortedPartitions);
    if (const Found place = sets.view->FindExactTumbler(position); place.order == 0) {
      for (AnySetPtr& include : sets.includes) include = change.Without(include);
      sets.view = change.Without(sets.view);
      change.Report(page, TAV_PAGE_REMOVED, place.ordinal);
    }
    sets.partitions = change.Without(sets.partitions);
    page->CommitSets(std::move(sets));
    page->ForgetChange(position);
    page->Unlock(position);
    if (page->GetTagged().Contains(position)) {
      Set kept = page->GetTagged();
      kept.Remove(position);
      page->SetTagged(std::move(kept));
    }
  }
  change.Tell();
}

void CBinder::AddRecord(tagSRVPAGE* origin, const CTumbler& position, const STAVID& level,
                        const STAVID& after, bool isBack) {
  // A record that others have deleted may still be there, and is not this one.
  const auto isShown = [&](const auto& page) { return Holds(page->GetSets().view, position); };
  if (Holds(hits_.records, position) || std::ranges::any_of(pages_, isShown)) LeaveOut(nullptr, position, {});
  const uint32_t depth = GetDepth(level), partitionDepth = GetPartitionDepth();
  const bool isHead = depth == partitionDepth;
  RecordChange change(*this, origin, position);
  const std::optional<double> lost = TakeLostHit(position);
  const auto findRank = [&](const CRankSet& hits) { return FindRank(hits, position, *lost); };
  const bool isShared = hits_.partitions == hits_.records;
  if (isBack) hits_.records = change.WithReturned(hits_.records, found_.records);
  if (lost) hits_.records = change.WithHit(hits_.records, findRank);
  if (isShared) hits_.partitions = hits_.records;
  if (depth <= partitionDepth) hits_.partitions = change.WithBoundary(hits_.partitions, isHead);
  for (const auto& page : pages_) {
    const PageDescription& description = page->GetDescription();
    PageSets sets = page->GetSets();
    const PageSets& built = page->GetBuiltSets();
    const bool isAlone = sets.includes.size() == 1 && sets.view == sets.includes[0];
    const auto bringBack = [&](AnySetPtr& set, const AnySetPtr& before, bool holdsHits) {
      if (isBack) set = change.WithReturned(set, before);
      if (!lost || !holdsHits) return;
      set = change.WithHit(set, [&](const CRankSet& hits) -> std::optional<uint32_t> {
        if (description.sortFields.empty()) return findRank(hits);
        return FindSortedRank(searched, hits, position, description);
      });
    };
    bringBack(sets.sortedRecords, built.sortedRecords, true);
    bringBack(sets.sortedPartitions, built.sortedPartitions, true);
    for (size_t i = 0; i < sets.includes.size(); ++i) {
      const IncludeClause& clause = description.includes[i];
      if (!change.IsOrigin(*page) && clause.Includes(kHitRecords | kHitParts | kHitPartHeadings))
        bringBack(sets.includes[i], built.includes[i],
                  clause.Includes(kHitRecords) || IsNone(hits_.partition));
      const bool isHeadingShown = clause.Includes(kToc) && depth <= clause.depth;
      if (change.IsOrigin(*page) || clause.Includes(kAllRecords) || isHeadingShown)
        sets.includes[i] = change.With(sets.includes[i], after);
    }
    const bool isPlain = sets.partitions == sets.view;
    if (sets.includes != page->GetSets().includes) {
      sets.view = isAlone ? sets.includes[0] : change.With(sets.view, after);
      if (const Found place = sets.view->FindExactTumbler(position); place.order == 0)
        change.Report(page, TAV_PAGE_INSERTED, place.ordinal);
    }
    if (change.IsOrigin(*page)) page->NoteChange(position);
    if (isPlain) {
      sets.partitions = sets.view;
    } else if (depth <= partitionDepth) {
      sets.partitions = change.WithBoundary(sets.partitions, isHead);
    }
    page->CommitSets(std::move(sets));
  }
  NoteChange(&Changes::made, position);
  change.Tell();
}

void CBinder::PreUpdateRecord(tagSRVPAGE* origin, const CTumbler& position, const STAVID& oldLevel,
                              const STAVID& newLevel) {
  for (const auto& page : pages_)
    if (page.get() == origin && Holds(page->GetSets().view, position)) page->NoteChange(position);
  if (oldLevel != newLevel && !IsNone(oldLevel)) ForgetBranch(origin, position);
}

void CBinder::PostUpdateRecord(tagSRVPAGE* origin, const CTumbler& position, const STAVID& oldLevel,
                               const STAVID& newLevel) {
  const uint32_t oldDepth = GetDepth(oldLevel), depth = GetDepth(newLevel);
  const uint32_t partitionDepth = GetPartitionDepth();
  RecordChange change(*this, origin, position);
  const auto moveBoundary = [&](AnySetPtr& ranges) {
    if (oldDepth == depth || ranges->GetType() != storage::SetType::Range) return;
    if (oldDepth <= partitionDepth) ranges = retrieval::RemoveRecord(searched, ranges, position);
    if (depth <= partitionDepth) ranges = change.WithBoundary(ranges, depth == partitionDepth);
  };
  moveBoundary(hits_.partitions);

  for (const auto& page : pages_) {
    if (change.IsOrigin(*page)) page->Unlock(position);  // it has written what it kept others from
    const PageDescription& description = page->GetDescription();
    PageSets sets = page->GetSets();
    const Found before = sets.view->FindExactTumbler(position);
    bool isShown = false;
    for (size_t i = 0; i < sets.includes.size(); ++i) {
      const IncludeClause& clause = description.includes[i];
      if (clause.Includes(kToc) && !clause.Includes(kAllRecords)) {
        const bool was = oldDepth <= clause.depth, is = depth <= clause.depth;
        if (is && !was) sets.includes[i] = change.With(sets.includes[i]);
        if (was && !is) sets.includes[i] = change.Without(sets.includes[i]);
      }
      isShown |= Holds(sets.includes[i], position);
    }
    const bool isPlain = sets.partitions == sets.view;
    if (before.order == 0 && isShown) {
      change.Report(page, TAV_PAGE_CHANGED, before.ordinal);
    } else if (before.order == 0) {
      sets.view = change.Without(sets.view);
      change.Report(page, TAV_PAGE_REMOVED, before.ordinal);
    } else if (isShown) {
      sets.view = change.With(sets.view);
      change.Report(page, TAV_PAGE_INSERTED, sets.view->FindExactTumbler(position).ordinal);
    }
    if (isPlain) {
      sets.partitions = sets.view;
    } else {
      moveBoundary(sets.partitions);
    }
    page->CommitSets(std::move(sets));
  }
  NoteChange(&Changes::rewritten, position);
  change.Tell();
}

void CBinder::Saved() {
  for (const auto& page : pages_) page->SetLocked({});
}

}  // namespace retrieval
