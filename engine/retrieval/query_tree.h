// A parsed query for one infobase. It can be evaluated any number of times.
//
//   std::unique_ptr<CQueryTree> tree = CreateQueryTree(infobase, "[and:cat dog]");
//   if (!tree->GetError().empty()) ...
//   QueryResult result = tree->DoQuery(infobase, universe, progress);
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/retrieval/hit_list.h"
#include "engine/retrieval/query_node.h"

namespace retrieval {

class CQueryTree {
 public:
  // ---- Set by the query builder.

  // What is wrong with the query text; empty if it is valid.
  const std::string& GetError() const { return error_; }
  void SetError(std::string error) { error_ = std::move(error); }
  CQueryTreeNode* GetRoot() const { return root_.get(); }           // null for an empty query
  bool IsLimitedToSelectedBranches() const { return isSelected_; }  // searches only selected branches
  void SetLimitedToSelectedBranches(bool isLimited) { isSelected_ = isLimited; }
  // The level whose headings divide the infobase into partitions; zero if the query has no partitions. Hits
  // are then counted and shown by partition. `kDefault` means that the query doesn't specify a level, so that
  // the default of the infobase is used.
  enum class Partition { kGiven, kDefault };
  const STAVID& GetPartitionId() const { return partition_; }
  bool IsPartitionTree() const { return !IsNone(partition_); }
  void SetPartitionId(const STAVID& level, Partition kind = Partition::kGiven);
  // Takes ownership of the nodes, simplifies them and prepares them for the evaluation.
  void SetRoot(std::unique_ptr<CQueryTreeNode> root);

  // ---- Evaluation. The nodes keep the records that they have found, so that the next evaluation or the next
  // tree can reuse them.

  // Evaluates the query. `searchedRecords` contains the records to search; null means all. If
  // `countPartitions` is set, the hit counts of the operators are numbers of partitions, not of records. If
  // `progress` cancels the query, `isCanceled` is set in the result. If the evaluation fails for any other
  // reason, the results of the nodes are freed, and the exception is rethrown.
  QueryResult DoQuery(QueryBackend& infobase, const SetPtr& searchedRecords,
                      QueryProgress* progress = nullptr, bool countPartitions = false);
  // Reports whether a ranked query has found its maximum number of results, so that others may be missing.
  bool HasReachedResultLimit(const QueryResult& result) const;
  // Removes the maximum number of results from a ranked query. From then on, the query finds all records with
  // a word that affected the ranking in `evaluatedTree`, which is a tree of the same query that has been
  // evaluated.
  void RemoveResultLimit(const CQueryTree& evaluatedTree);
  // Searches all records, without using any caches. Throws if the query text is invalid, or if the query
  // isn't simple (msg::kInvalidQueryTree). Returns null for an empty query.
  SetPtr DoSimpleQuery(QueryBackend& infobase);

  bool IsSimpleQuery() const;  // not ranked, and specifies no partition

  // Moves the results of all parts that the two trees have in common from `oldTree` to this one.
  void TransferSets(CQueryTree& oldTree);
  void FreeSets();  // frees all results, but keeps the hit counts
  void ResetHitCount();

  // ---- Evaluating the query again after some records have changed.
  using Dependency = CQueryTreeNode::Dependency;
  Dependency GetDependency() const {
    return root_ ? root_->GetDependency(IsPartitionTree()) : Dependency::kRecord;
  }
  // Saves the records that each node found, but not the positions of the hits.
  void RememberFoundRecords();
  // Completes a tree that was evaluated only for `evaluatedRecords`: copies the results for all other records
  // from `source`, an earlier tree of the same query.
  void ReuseFoundRecords(const CQueryTree& source, const storage::Set& evaluatedRecords,
                         QueryBackend& infobase);

  // ---- Comparing.
  bool Compare(const CQueryTree& other) const;  // ignores partitions
  bool IsSame(const CQueryTree& other) const;   // also compares partitions, errors, and whether only selected
                                                // branches are searched
  // Reports whether `other` could reuse everything that this tree has evaluated so far. Called during the
  // evaluation.
  bool CompareCurrent(const CQueryTree& other) const;

  // ---- For displaying the results.

  // Returns the positions of words that are hits only because of where they are, such as the words of a
  // phrase. Uses the current text of the record, which may not be indexed yet.
  std::vector<uint32_t> FindHitPositions(QueryBackend& infobase, const storage::CTumbler& record) const;
  uint32_t GetHitCount() const { return root_ ? root_->GetHitCount() : 0; }
  const CHitList* GetHitTermList(QueryBackend& infobase);  // null for an empty query
  // Calls `visitNode` for each node, after its children. The language module can leave out some children,
  // such as those without hits. `kind` is 2 if any children were visited, otherwise 1. If `visitNode` returns
  // false, Map stops and returns false, too.
  using MapProc =
      std::function<bool(uint32_t kind, uint32_t children, const std::string& text, uint32_t hits)>;
  bool Map(QueryBackend& infobase, const MapProc& visitNode) const;

 private:
  friend class CQueryTreeNode;

  uint32_t CountHits(const storage::Set& records) const;

  std::unique_ptr<CQueryTreeNode> root_;
  std::string error_;
  bool isSelected_ = false;
  STAVID partition_{};
  Partition partitionKind_ = Partition::kDefault;
  RangeSetPtr partitions_;
  bool countPartitions_ = false;
  uint64_t revision_ = 0;  // revision of the infobase when the records were found
  // Path to the node that is being evaluated: the index of the child on each level.
  std::vector<size_t> path_;
  std::unique_ptr<CHitList> hitTerms_;
};

// Parses a query. Always returns a tree. If the text is invalid, GetError() describes what is wrong and
// where. A blank text is a valid query that finds nothing.
std::unique_ptr<CQueryTree> CreateQueryTree(QueryBackend& infobase, std::string_view text);

}  // namespace retrieval
