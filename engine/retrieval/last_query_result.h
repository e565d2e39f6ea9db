// The results of the last query, and which records have changed since then. If the same query is evaluated
// again, only these records have to be searched.
#pragma once

#include <memory>
#include <optional>
#include <set>
#include <string>

#include "engine/retrieval/page.h"
#include "engine/retrieval/query_tree.h"

namespace retrieval {

// The results of a query that a client has tried out but not applied, with the query's tree and the records
// that were searched.
struct TriedQuery {
  std::unique_ptr<CQueryTree> tree;  // null if there is no such query
  SetPtr universe;
  QueryResult result;
  uint64_t revision = 0;  // revision of the infobase when the query was evaluated
  bool countsPartitions = false;
};

class LastQueryResult {
 public:
  explicit LastQueryResult(InfobaseQueryBackend& infobase) : infobase_(infobase) {}

  const std::string& GetText() const { return text_; }
  std::unique_ptr<CQueryTree>& GetTree() { return tree_; }  // null if no query has been evaluated yet
  const QueryHits& GetOriginalHits() const { return found_; }
  // Replaces the stored results. `isInKeptOrder` means that the hits were left in the order of an earlier
  // evaluation, which may differ from their current relevance. If this throws, nothing has changed, and
  // `tree` still belongs to the caller.
  void SetResult(const std::string& queryText, std::unique_ptr<CQueryTree>&& tree, SetPtr universe,
                 const QueryHits& foundHits, bool isInKeptOrder);
  void RememberTriedQuery(TriedQuery triedQuery) { tried_ = std::move(triedQuery); }

  // ---- Marking records as changed.
  void MarkRecordChanged(const storage::CTumbler& record);
  void MarkAllRecordsChanged() { changed_.reset(); }
  // Call this after `SetResult` if the results don't come from a complete evaluation. The next call to
  // Evaluate then searches all records.
  void MarkAllRecordsOutdated();
  bool HasRecordChanged(const storage::CTumbler& record) const {
    return !changed_ || changed_->contains(record);
  }

  // ---- Evaluating a query again.

  // Evaluates a query. If it is the same as the last one, searches only the records or partitions that have
  // changed since then. This isn't possible if other records or partitions affect whether a record or
  // partition matches.
  QueryResult Evaluate(CQueryTree& tree, const SetPtr& universe, QueryProgress* progress,
                       bool countsPartitions);
  // Reports whether the stored results are also valid for `tree`. This requires that `tree` is the same
  // query, and that the infobase has the same contents as when the stored query was evaluated, for example
  // because changes have been rolled back.
  bool IsUpToDateFor(const CQueryTree& tree) const;
  QueryResult ReuseResult(CQueryTree& tree) const {
    return EvaluateOutdatedRecords({}, tree, nullptr, nullptr, false);
  }
  // Sorts a new ranked result in the order of `hits`, the previous hits of the same query. New hits come
  // last.
  QueryResult KeepPreviousOrder(const QueryResult& result, const QueryHits& hits, const CQueryTree& tree,
                                const SetPtr& universe) const;
  // Returns the members of `hits` whose records still exist. Used if a client cancels the evaluation.
  QueryResult RemoveDeletedHits(const QueryHits& hits) const;

 private:
  storage::Set GetChangedRecords() const;
  // Returns the records that have to be searched again; null for all records.
  SetPtr FindOutdatedRecords(const CQueryTree& tree, const SetPtr& universe) const;
  QueryResult EvaluateOutdatedRecords(const storage::Set& outdatedRecords, CQueryTree& tree,
                                      const SetPtr& universe, QueryProgress* progress,
                                      bool countsPartitions) const;
  // Returns a number that identifies the current contents of the infobase. Returns nothing if it has unsaved
  // changes.
  std::optional<uint64_t> GetSavedState() const;

  InfobaseQueryBackend& infobase_;
  // The last query, its results, and the state of the infobase when it was evaluated:
  std::string text_;
  std::unique_ptr<CQueryTree> tree_;
  SetPtr universe_;         // the records that were searched
  RangeSetPtr partitions_;  // all partitions; null if the query doesn't depend on them
  QueryHits found_;
  bool isInKeptOrder_ = false;
  uint64_t revision_ = 0;               // result of InfobaseQueryBackend::GetRevision
  std::optional<uint64_t> savedState_;  // result of GetSavedState
  // The records that have changed since the evaluation; std::nullopt if any record may have changed.
  std::optional<std::set<storage::CTumbler>> changed_{std::in_place};
  TriedQuery tried_;
};

}  // namespace retrieval
