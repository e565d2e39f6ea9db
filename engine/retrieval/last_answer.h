// What a query has found when it was asked last, and which records have changed since: when the same is asked
// again, only these are judged.
#pragma once

#include <memory>
#include <optional>
#include <set>
#include <string>

#include "engine/retrieval/page.h"
#include "engine/retrieval/query_tree.h"

namespace retrieval {

// What a query has found that the client did not take, and the tree and the records that it was asked of.
struct TriedQuery {
  std::unique_ptr<CQueryTree> tree;  // null: nothing
  SetPtr universe;
  QueryResult result;
  uint64_t revision = 0;  // of the infobase
  bool countsPartitions = false;
};

class LastAnswer {
 public:
  explicit LastAnswer(OpenInfobase& infobase) : infobase_(infobase) {}

  const std::string& GetText() const { return text_; }
  std::unique_ptr<CQueryTree>& GetTree() { return tree_; }  // null: nothing was asked yet
  const QueryHits& GetOriginalHits() const { return found_; }
  // `isInKeptOrder`: the hits are not as they would be ranked now. What fails leaves all as it was, and the
  // tree with the caller.
  void SetResult(const std::string& text, std::unique_ptr<CQueryTree>&& tree, SetPtr universe,
                 const QueryHits& found, bool isInKeptOrder);
  void KeepTriedQuery(TriedQuery triedQuery) { tried_ = std::move(triedQuery); }

  // ---- Records change
  void MarkChanged(const storage::CTumbler& record);
  void MarkAllChanged() { changed_.reset(); }
  // For an answer that was not found by asking: the next `Ask` judges all records.
  void MarkAllOutdated();
  bool HasChanged(const storage::CTumbler& record) const { return !changed_ || changed_->contains(record); }

  // ---- Asked again
  // Evaluates a tree, as far as its answer is not known already. When only some records have changed since
  // the same was asked, and it judges each by itself, only these are asked again.
  QueryResult Evaluate(CQueryTree& tree, const SetPtr& universe, QueryProgress* progress,
                       bool countsPartitions);
  // Whether `tree` asks for the same and the infobase is as it was then, as after a change that was given up.
  bool IsUpToDateFor(const CQueryTree& tree) const;
  QueryResult ReuseResult(CQueryTree& tree) const {
    return EvaluateOutdated({}, tree, nullptr, nullptr, false);
  }
  // `hits`: those of this answer, as they are now. A ranked result gets their order, and what is new comes
  // behind.
  QueryResult KeepOrder(const QueryResult& result, const QueryHits& hits, const CQueryTree& tree,
                        const SetPtr& universe) const;
  // For a query that was cancelled: those of `hits` that the infobase still has.
  QueryResult RemoveDeletedHits(const QueryHits& hits) const;

 private:
  storage::Set GetChangedRecords() const;
  // The records that must be judged again. Null: all.
  SetPtr FindOutdated(const CQueryTree& tree, const SetPtr& universe) const;
  QueryResult EvaluateOutdated(const storage::Set& outdated, CQueryTree& tree, const SetPtr& universe,
                               QueryProgress* progress, bool countsPartitions) const;
  // The same number stands for the same contents. None while something is not saved.
  std::optional<uint64_t> GetSavedState() const;

  OpenInfobase& infobase_;
  std::string text_;
  std::unique_ptr<CQueryTree> tree_;
  SetPtr universe_;         // where it was asked
  RangeSetPtr partitions_;  // all that there were then; null: the query judges each record by itself
  QueryHits found_;
  bool isInKeptOrder_ = false;
  uint64_t revision_ = 0;                                              // of the infobase's sets, then
  std::optional<uint64_t> savedState_;                                 // of the infobase, then
  std::optional<std::set<storage::CTumbler>> changed_{std::in_place};  // since then; none: any may have
  TriedQuery tried_;
};

}  // namespace retrieval
