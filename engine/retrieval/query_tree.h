// A query against one infobase, ready to be evaluated any number of times.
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
  // ---- As the builder made it.
  const std::string& GetError() const { return error_; }  // why it is no query; empty when it is one
  void SetError(std::string error) { error_ = std::move(error); }
  CQueryTreeNode* GetRoot() const { return root_.get(); }  // null: an empty query
  bool IsSelected() const { return isSelected_; }          // only in the branches that are selected
  void SetSelected(bool selected) { isSelected_ = selected; }
  // The level in whose ranges hits are counted and shown; zero: none. The infobase's own counts where the
  // query gives none.
  enum class Partition { kGiven, kDefault };
  const STAVID& GetPartitionId() const { return partition_; }
  bool IsPartitionTree() const { return !IsNone(partition_); }
  void SetPartitionId(const STAVID& level, Partition kind = Partition::kGiven);
  // Takes the nodes, and brings them into the form in which they are evaluated.
  void SetRoot(std::unique_ptr<CQueryTreeNode> root);

  // ---- Evaluation. The nodes keep their sets, for the next evaluation and for the next tree.

  // `universe`: where to look; null: everywhere. `countPartitions`: operators count ranges in place of
  // records. When `progress` cancels, the result says so. What else is thrown frees the sets and passes on.
  QueryResult DoQuery(SearchedInfobase& infobase, const SetPtr& universe, QueryProgress* progress = nullptr,
                      bool countPartitions = false);
  // Whether a ranked query has found as many as it wants, and leaves others out.
  bool HasReachedLimit(const QueryResult& result) const;
  // From now on it finds all records that have a word by which `evaluated`, a tree of the same text, has
  // ranked.
  void RemoveLimit(const CQueryTree& evaluated);
  // Everywhere and without caches. Throws what is wrong with the query, and msg::kInvalidQueryTree unless it
  // is simple; null when it is empty.
  SetPtr DoSimpleQuery(SearchedInfobase& infobase);

  bool IsSimple() const;  // neither ranked nor with a partition

  // Takes over what an older tree has evaluated and this one needs too.
  void TransferSets(CQueryTree& oldTree);
  void FreeSets();  // all but the counts
  void ResetHitCount();

  // ---- When some records have changed.
  using Dependency = CQueryTreeNode::Dependency;
  Dependency GetDependency() const {
    return root_ ? root_->GetDependency(IsPartitionTree()) : Dependency::kRecord;
  }
  // Keeps the records of each node, but not their hits.
  void SaveRecords();
  // For a tree that was only evaluated for the records `asked`: takes all others from `same`, which asks for
  // the same.
  void CopyRecords(const CQueryTree& source, const storage::Set& evaluatedRecords,
                   SearchedInfobase& infobase);

  // ---- Comparing.
  bool Compare(const CQueryTree& other) const;  // the same query, whatever its partition
  bool IsSame(const CQueryTree& other) const;   // with its partition, and with what is wrong with it
  // Whether this tree's evaluation, as far as it has come, also serves the other one. Called while it runs.
  bool CompareCurrent(const CQueryTree& other) const;

  // ---- For whoever shows the result.
  // The numbers of words that are hits by where they stand, in the text that the record has now.
  std::vector<uint32_t> FindHitPositions(SearchedInfobase& infobase, const storage::CTumbler& record) const;
  uint32_t GetHitCount() const { return root_ ? root_->GetHitCount() : 0; }
  const CHitList* GetHitTermList(SearchedInfobase& infobase);  // null for an empty query
  // Every node after its children, of which those without hits may be left out. `kind`: 2 for one with
  // children, else 1. The node's false ends the walk and is the result.
  using MapProc =
      std::function<bool(uint32_t kind, uint32_t children, const std::string& text, uint32_t hits)>;
  bool Map(SearchedInfobase& infobase, const MapProc& visitNode) const;

 private:
  friend class CQueryTreeNode;

  uint32_t CountHits(const storage::Set& set) const;

  std::unique_ptr<CQueryTreeNode> root_;
  std::string error_;
  bool isSelected_ = false;
  STAVID partition_{};
  Partition partitionKind_ = Partition::kDefault;
  RangeSetPtr partitions_;
  bool countPartitions_ = false;
  uint64_t revision_ = 0;     // of the infobase, when the sets were made
  std::vector<size_t> path_;  // to the node that is being evaluated: its place among the children, and so on
  std::unique_ptr<CHitList> hitTerms_;
};

// Always gives a tree. What is wrong with the text stands in its error, with the position. A blank text is a
// query that finds nothing.
std::unique_ptr<CQueryTree> CreateQueryTree(SearchedInfobase& infobase, std::string_view text);

}  // namespace retrieval
