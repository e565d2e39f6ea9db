// A binder holds a client's query, the records that it found, and the pages that show them. It keeps all of
// these up to date when records change.
#pragma once

#include <list>
#include <map>
#include <memory>
#include <optional>
#include <string>

#include "engine/model/service_registry.h"
#include "engine/retrieval/last_query_result.h"
#include "engine/retrieval/page.h"

// The type behind the binder handles in engine/engine_interface.h.
struct tagSRVBINDER {};

namespace retrieval {

class CProcessQuery;

class CBinder final : public tagSRVBINDER,
                      public engine::Binder,
                      public std::enable_shared_from_this<CBinder> {
 public:
  using Pages = std::list<std::shared_ptr<CPage>>;

  CBinder(engine::CInfobase& infobase, SrvPageEventProc proc, void* user);
  ~CBinder() override;

  engine::CInfobase& infobase;
  InfobaseQueryBackend& searchedInfobase;

  // ---- The query

  // Evaluates a query. If the first query of a binder is invalid, the binder uses an empty query instead. If
  // a later one is invalid, the binder keeps it with its error, and evaluates the part before the error.
  void SetNewQuery(const std::string& queryText);
  // Replaces the current query with one that has already been evaluated. If a page can't be built, this
  // throws an exception, nothing changes, and `tree` still belongs to the caller.
  void SetQueryChange(const std::string& queryText, const QueryResult& result,
                      std::unique_ptr<CQueryTree>&& tree);
  // Evaluates a query. Results that are already known are reused.
  QueryResult Evaluate(CQueryTree& tree, const SetPtr& searchedRecords, QueryProgress* progress) {
    return answer_.Evaluate(tree, searchedRecords, progress, countsPartitions);
  }
  void RememberTriedQuery(TriedQuery triedQuery) { answer_.RememberTriedQuery(std::move(triedQuery)); }
  // Returns the records to search; null for all.
  SetPtr GetUniverse(bool onlySelectedBranches) const { return GetUniverse(onlySelectedBranches, selected_); }

  CQueryTree* GetTree() { return answer_.GetTree().get(); }
  const QueryHits& GetHits() const { return hits_; }
  // Returns the hits in the order in which clients number them. If `page` is sorted, this is its order.
  // Otherwise, it is the order of the newest page that is sorted, if there is one.
  const storage::CBasicSet& GetHitList(const CPage& page) const;
  const storage::CBasicSet& GetPartitionHitList(const CPage& page) const;
  // Returns the positions of words that are hits only at certain positions in the text, such as the words of
  // a phrase.
  std::vector<uint32_t> FindHitPositions(const storage::CTumbler& record);

  bool countsPartitions = false;         // counts partitions (such as chapters) with hits, and not records
  std::unique_ptr<CProcessQuery> query;  // the query that a client is evaluating; can be null

  // ---- Pages

  const Pages& GetPages() const { return pages_; }  // newest first
  std::shared_ptr<CPage> AddPage(const std::string& description);
  // If the client cancels this through `progress`, the page stays as it was. `progress` can be null.
  void ChangePage(CPage& page, const std::string& description, TavQueryProc progress, void* user);
  void RemovePage(CPage& page);
  // Returns how many times the query was replaced, or a page was changed or removed. If this number changes
  // while pages are being built, they have to be built again.
  uint32_t GetChangeCount() const { return changeCount_; }
  // Replaces the sets of a page and notifies the client.
  void UpdatePage(CPage& page, PageSets sets);
  void NotifyClient(const CPage& page, uint32_t event, uint32_t firstRecord = 0, uint32_t recordCount = 0);

  // ---- Branches of the table of contents that the client has selected.

  const storage::CRangeSet& GetSelectedBranches() const { return selected_; }
  // Selects or deselects the branch of a heading, or the whole table of contents if `heading` is kRoot.
  // Returns whether anything has changed.
  bool SelectBranch(const storage::CTumbler& heading, bool isSelected);

  // ---- For shadows: records that were changed both in the shadow and in a new edition of the master.
  AnySetPtr GetRecordsToReconcile() const;
  AnySetPtr GetReconciledRecords() const;

  // ---- Called when records change.
  uint32_t GetIndexOfNewRecord(const storage::CBasicSet& set, const storage::CTumbler& position,
                               const STAVID& predecessor) const;
  void AddRecord(tagSRVPAGE* page, const storage::CTumbler& position, const STAVID& level,
                 const STAVID& predecessor, bool isRestored) override;
  void RemoveRecord(tagSRVPAGE* page, const storage::CTumbler& position, const STAVID& level) override;
  void PreUpdateRecord(tagSRVPAGE* page, const storage::CTumbler& position, const STAVID& oldLevel,
                       const STAVID& newLevel) override;
  void PostUpdateRecord(tagSRVPAGE* page, const storage::CTumbler& position, const STAVID& oldLevel,
                        const STAVID& newLevel) override;
  void OnHeadingsChanged() override;
  // Evaluates the query again. Hits keep their order, and new ones come last. If a client wants all hits to
  // be sorted again, it must first call `ChangePage` for a page that returns texts, with the description that
  // this page already has. If the client cancels the evaluation, the old hits are kept.
  void Refresh(TavQueryProc progress, void* user) override;
  void OnInfobaseSaved() override;
  void OnOtherUsersSaved() { answer_.MarkAllRecordsChanged(); }

 private:
  class RecordChange;

  SetPtr GetUniverse(bool onlySelectedBranches, const storage::CRangeSet& branches) const;
  enum class Query { kNew, kSame, kSameInNewOrder };
  void ApplyQueryResult(const std::string& queryText, const storage::CRangeSet& branches,
                        const QueryResult& result, std::unique_ptr<CQueryTree>&& tree, bool isInfobaseChanged,
                        Query query, storage::ShareTime* work = nullptr);
  uint32_t GetLevelDepth(const STAVID& level) const;
  void ShowAddedHeading(const storage::CTumbler& heading);
  uint32_t GetPartitionDepth() const;  // 0 if hits aren't grouped by a level
  void DeselectBranch(tagSRVPAGE* page, const storage::CTumbler& heading);
  void RemoveRecordFromSets(tagSRVPAGE* page, const storage::CTumbler& position, const STAVID& level);
  void RememberDeletedHit(const storage::CTumbler& record);
  // Returns the relevance of a deleted hit and removes it from `deletedHits_`. Returns nothing if the record
  // isn't there.
  std::optional<double> TakeDeletedHit(const storage::CTumbler& record);

  const SrvPageEventProc proc_;
  void* const user_;
  Pages pages_;
  uint32_t changeCount_ = 0;
  LastQueryResult answer_;
  QueryHits hits_;  // the current hits, including changes since the evaluation
  storage::CRangeSet selected_;
  storage::CRangeSet queriedBranches_;  // branches that were selected when the query was evaluated
  uint32_t version_ = 0;                // version of the infobase when the query was evaluated
  // Hits that were deleted, with their relevance. Undo can bring them back.
  std::map<STAVID, double> deletedHits_;
  bool wantsNewOrder_ = false;
};

// The binders that clients have open. They are destroyed when the infobase is closed.
class OpenBinders final : public engine::InfobasePart {
 public:
  explicit OpenBinders(engine::CInfobase& infobase) { infobase.Get<InfobaseQueryBackend>(); }

  void OnChange(engine::Change change) override {
    if (change == engine::Change::kSaved || change == engine::Change::kAccess) return;
    for (const auto& binder : binders) binder->OnOtherUsersSaved();
  }

  std::list<std::shared_ptr<CBinder>> binders;
};

}  // namespace retrieval
