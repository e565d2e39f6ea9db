// A client's query, held open over an infobase: what it has found, and the pages that show it. All of it
// stays right while records change.
#pragma once

#include <list>
#include <map>
#include <memory>
#include <optional>
#include <string>

#include "engine/model/services.h"
#include "engine/retrieval/last_answer.h"
#include "engine/retrieval/page.h"

// What the handle in engine/srv.h stands for.
struct tagSRVBINDER {};

namespace retrieval {

class CProcessQuery;

inline const storage::CTumbler kRoot{0};  // of the contents

class CBinder final : public tagSRVBINDER,
                      public engine::Binder,
                      public std::enable_shared_from_this<CBinder> {
 public:
  using Pages = std::list<std::shared_ptr<CPage>>;

  CBinder(engine::CInfobase& infobase, SrvPageEventProc proc, void* user);
  ~CBinder() override;

  engine::CInfobase& infobase;
  OpenInfobase& searchedInfobase;

  // ---- The query

  // Without a query yet, one that is wrong gives way to the empty one. Later it stays, with what was wrong,
  // and finds what could be read of it.
  void SetNewQuery(const std::string& text);
  // Takes over what was evaluated. When a page can't be built, everything stays as it was, and the tree with
  // the caller.
  void SetQueryChange(const std::string& text, const QueryResult& result, std::unique_ptr<CQueryTree>&& tree);
  // Evaluates a tree, as far as its answer is not known already.
  QueryResult Evaluate(CQueryTree& tree, const SetPtr& universe, QueryProgress* progress) {
    return answer_.Evaluate(tree, universe, progress, countsPartitions);
  }
  void KeepTriedQuery(TriedQuery triedQuery) { answer_.KeepTriedQuery(std::move(triedQuery)); }
  // Where to look; null: everywhere.
  SetPtr GetUniverse(bool isSelected) const { return GetUniverse(isSelected, selected_); }

  CQueryTree* GetTree() { return answer_.GetTree().get(); }
  const QueryHits& GetHits() const { return hits_; }
  // The same as clients number them: in the order of the page, or of the newest page that has an order.
  const storage::CBasicSet& GetHitList(const CPage& page) const;
  const storage::CBasicSet& GetPartitionHitList(const CPage& page) const;
  // The numbers of the record's words that are hits by where they stand, as those of a phrase.
  std::vector<uint32_t> FindHitPositions(const storage::CTumbler& record);

  bool countsPartitions = false;         // operators show how many ranges they have found
  std::unique_ptr<CProcessQuery> query;  // one that is evaluated step by step

  // ---- Pages

  const Pages& GetPages() const { return pages_; }  // the newest first
  std::shared_ptr<CPage> AddPage(const std::string& description);
  // A client that cancels leaves the page as it was. `progress` may be null.
  void ChangePage(CPage& page, const std::string& description, TavQueryProc progress, void* user);
  void RemovePage(CPage& page);
  // How often the query was taken over, or a page changed or removed: whoever builds pages begins again then.
  uint32_t GetChangeCount() const { return changeCount_; }
  // A page gets other sets, and the client hears of it.
  void UpdatePage(CPage& page, PageSets sets);
  void NotifyClient(const CPage& page, uint32_t event, uint32_t first = 0, uint32_t count = 0);

  // ---- Branches of the contents that the client has selected

  const storage::CRangeSet& GetSelectedBranches() const { return selected_; }
  // The branch of a heading, or all of the contents for kRoot. Returns whether that changed anything.
  bool SelectBranch(const storage::CTumbler& heading, bool isSelected);

  // ---- Of a shadow: what its new master has changed too.
  AnySetPtr GetRecordsToReconcile() const;
  AnySetPtr GetReconciledRecords() const;

  // ---- Records change
  uint32_t GetIndexOfNewRecord(const storage::CBasicSet& set, const storage::CTumbler& position,
                               const STAVID& predecessor) const;
  void AddRecord(tagSRVPAGE* page, const storage::CTumbler& position, const STAVID& level,
                 const STAVID& predecessor, bool isRestored) override;
  void RemoveRecord(tagSRVPAGE* page, const storage::CTumbler& position, const STAVID& level) override;
  void PreUpdateRecord(tagSRVPAGE* page, const storage::CTumbler& position, const STAVID& oldLevel,
                       const STAVID& newLevel) override;
  void PostUpdateRecord(tagSRVPAGE* page, const storage::CTumbler& position, const STAVID& oldLevel,
                        const STAVID& newLevel) override;
  // Hits keep their order and new ones come behind, until the client asks the same again on a page that gives
  // texts. A client that cancels keeps what was found.
  void Refresh(TavQueryProc progress, void* user) override;
  void OnSaved() override;
  void OnOthersSaved() { answer_.MarkAllChanged(); }

 private:
  class RecordChange;

  SetPtr GetUniverse(bool isSelected, const storage::CRangeSet& branches) const;
  enum class Query { kNew, kSame, kSameInNewOrder };
  void ApplyResult(const std::string& text, const storage::CRangeSet& branches, const QueryResult& result,
                   std::unique_ptr<CQueryTree>&& tree, bool isInfobaseChanged, Query query,
                   storage::ShareTime* work = nullptr);
  uint32_t GetDepth(const STAVID& level) const;  // the greatest when it is none
  uint32_t GetPartitionDepth() const;            // 0: the query has no partition
  void DeselectBranch(tagSRVPAGE* page, const storage::CTumbler& heading);
  void RemoveFromSets(tagSRVPAGE* page, const storage::CTumbler& position, const STAVID& level);
  void KeepDeletedHit(const storage::CTumbler& record);
  std::optional<double> TakeDeletedHit(const storage::CTumbler& record);  // its value

  const SrvPageEventProc proc_;
  void* const user_;
  Pages pages_;
  uint32_t changeCount_ = 0;
  LastAnswer answer_;
  QueryHits hits_;  // as they are now
  storage::CRangeSet selected_;
  storage::CRangeSet queriedBranches_;  // the branches that were selected when the query was asked
  uint32_t version_ = 0;                // of the infobase, then
  std::map<STAVID, double>
      deletedHits_;  // hits that were deleted, and how good they were: Undo may bring them back
  bool wantsNewOrder_ = false;
};

// The binders that clients have open. They go with the infobase.
class OpenBinders final : public engine::InfobasePart {
 public:
  explicit OpenBinders(engine::CInfobase& infobase) { infobase.Get<OpenInfobase>(); }

  void OnChange(engine::Change change) override {
    if (change == engine::Change::kSaved || change == engine::Change::kAccess) return;
    for (const auto& binder : binders) binder->OnOthersSaved();
  }

  std::list<std::shared_ptr<CBinder>> binders;
};

}  // namespace retrieval
