// A node of a query tree: an operator such as "and", a word, or a range of values.
//
// Each operator has its own class in its own file. A new operator derives from CQueryTreeNode, and implements
// `Evaluate`, which finds its records. It also overrides any of the small virtual functions below whose
// default implementation isn't suitable.
#pragma once

#include <memory>
#include <optional>
#include <set>
#include <span>
#include <string>
#include <vector>

#include "common/query_grammar.h"
#include "engine/retrieval/query_backend.h"

namespace retrieval {

class CHitList;
class CQueryTree;

// Reports the progress of a query to the client, who can cancel the query. The inherited `TimeSlice` is
// called regularly while pages are read from the file, and during long loops.
class QueryProgress : public storage::ShareTime {
 public:
  using ShareTime::ShareTime;

  // Called each time a part of the query has been evaluated. Like `TimeSlice`, it can end the evaluation by
  // calling `ThrowCanceled`.
  virtual void Results() = 0;
};

constexpr int32_t kCanceled = 16385;
[[noreturn]] void ThrowCanceled();

struct QueryResult {
  AnySetPtr hits;        // the records found, sorted by relevance if the query is ranked
  AnySetPtr partitions;  // partitions with hits, such as chapters; null if the query has no partitions
  bool isCanceled = false;
};

// Reports whether two shared sets are equal. Either pointer can be null.
template <class Shared>
bool AreSame(const Shared& a, const Shared& b) {
  return a == b || (a && b && *a == *b);
}

// The records in which a node searches.
struct Scope {
  SetPtr universe;         // null for all records
  RangeSetPtr partitions;  // if not null, "and" and "not" are applied to these ranges, not to single records

  friend bool operator==(const Scope& a, const Scope& b);
};

// The parameters of one evaluation of a query tree.
struct Evaluation {
  QueryBackend& infobase;
  QueryProgress* progress = nullptr;
  bool isCached = true;   // whether to use the infobase's cache of finished sets
  SetPtr deletedRecords;  // records that were deleted but are still in the index; can be null

  void RunTimeSliceIfDue() const {
    if (progress) progress->RunTimeSliceIfDue();
  }
};

class CQueryTreeNode {
 public:
  static constexpr uint32_t kNotCounted = UINT32_MAX;

  explicit CQueryTreeNode(int displayId = common::kQueryNone) : displayId(displayId) {}
  virtual ~CQueryTreeNode() = default;

  // ---- Set by the query builder.

  // The field or other item that the node refers to. A level or heading has only an ID and a name here.
  Item item;
  int displayId;      // keyword for this node when the query is displayed; common::kQueryNone for none
  std::string label;  // shown instead of the keyword, unless it is empty
  double weight = 1;
  std::vector<std::unique_ptr<CQueryTreeNode>> children;

  virtual size_t GetMaxChildren() const { return SIZE_MAX; }

  // ---- Finding records.

  // Returns the matching records; never null. The result is cached until the scope changes.
  HitSetPtr GetHitSet(const Evaluation& evaluation, const Scope& scope);
  // Returns the number of matching records, but only if counting them is faster than reading them.
  std::optional<uint32_t> CountRecordsWithoutReading(const Evaluation& evaluation, const Scope& scope) const;
  // Returns the matching records that are also in `records`. If the node matches much more often than the
  // other operands, this is faster than GetHitSet.
  HitSetPtr GetHitSetInRecords(const Evaluation& evaluation, const storage::Set& records) const;
  // Evaluates the node as the root of the query. Sets the hit count to the number of records or partitions
  // found.
  virtual QueryResult EvaluateRoot(const Evaluation& evaluation, const Scope& scope);

  // What determines whether a record matches: only the record itself, all records in the same partition (such
  // as a chapter), or any record in the infobase.
  enum class Dependency { kRecord, kPartition, kInfobase };
  Dependency GetDependency(bool hasPartition) const;  // of this node and all nodes below it

  // Adds the positions of those words in `record` that are hits only because of where they are, such as the
  // words of a phrase. `evaluation` must refer to an infobase that contains only this record. If the node
  // itself doesn't match the record, its children are searched.
  void FindHitPositions(const Evaluation& evaluation, const storage::CTumbler& record,
                        std::set<uint32_t>& positions);

  // The result of the last evaluation; null if it was freed or not read.
  HitSetPtr GetSet() const { return set_; }
  storage::HitData GetHitData() const { return hits_; }
  uint32_t GetHitCount() const { return hitCount_; }
  void SetHitCount(uint32_t count) { hitCount_ = count; }
  void ResetHitCount();  // also resets the hit counts of all nodes below this one
  // Remembers the records that were found, so that ReuseFoundRecords can use them later. The positions of the
  // hits aren't kept, which saves memory.
  void RememberFoundRecords();
  // Completes a node that was evaluated only for `evaluatedRecords`: copies the results for all other records
  // from `source`, the same node in an earlier tree of the same query.
  void ReuseFoundRecords(const CQueryTreeNode& source, const storage::Set& evaluatedRecords,
                         QueryBackend& infobase);
  void FreeSets();  // frees the results of this node and all nodes below, but keeps the hit counts
  // Moves the results of equal nodes from an older tree to this one. Returns whether the whole subtrees are
  // equal.
  bool TransferSets(CQueryTreeNode& oldNode);

  // ---- Comparing.
  bool IsEqual(const CQueryTreeNode& other) const;  // ignores the children
  bool Compare(const CQueryTreeNode& other) const;
  // Compares only the nodes along a path and everything below the last one. `nodePath` contains the index of
  // the child on each level.
  bool CompareCurrent(const CQueryTreeNode& other, std::span<const size_t> nodePath) const;
  // Returns a key that consists of the class, the item, the requested hit data and the output of
  // WriteOwnIdentity. Nodes without children find the same records if their keys are equal.
  std::string GetIdentity() const;

  // ---- Displaying the query.
  std::string GetString() const;  // at most 255 characters
  // Adds the words and values of this subtree that are hits wherever they occur in a record.
  virtual void BuildHitTermList(CHitList& list) const;

  // ---- Called after the tree has been built.
  enum class Simplification { kKept, kReplacedByChildren, kRemoved };
  Simplification Optimize(const CQueryTreeNode* parent);
  storage::HitData Setup(CQueryTree& tree, storage::HitData hitsToKeep);

 protected:
  // Finds the records that match, with the hit data that GetHitData() specifies. Null means that there are
  // none.
  virtual HitSetPtr Evaluate(const Evaluation& evaluation, const Scope& scope) = 0;
  // The next three functions are called only if all records are searched. This one returns the number of
  // matching records if it is known without reading them.
  virtual std::optional<uint32_t> CountRecords(const Evaluation&) const { return {}; }
  // Returns the matching records that are in a given set.
  virtual HitSetPtr LookUpTermInRecords(const Evaluation&, const storage::Set& /*records*/) const {
    return nullptr;
  }
  // Reports whether an earlier query has already requested the matching records.
  virtual bool WasTermRequestedBefore(const Evaluation&) const { return false; }
  // Reports whether the node can find records that none of its children has found. If so, records outside the
  // scope are removed from its result.
  virtual bool CanFindRecordsOutsideScope() const { return false; }
  // Returns the dependency of this node without its children. An operator that doesn't override this function
  // is evaluated from scratch whenever any record has changed.
  virtual Dependency GetOwnDependency(bool /*hasPartition*/) const { return Dependency::kInfobase; }

  // Called after the children have been simplified.
  virtual Simplification Simplify(const CQueryTreeNode* parent) = 0;
  virtual double GetChildWeightFactor() const { return weight; }  // factor for the weights of the children
  // Returns which hit data (word frequencies and positions) the children must provide. If this node needs
  // more hit data itself, it adds that to `ownHits`.
  virtual storage::HitData GetHitDataForChildren(storage::HitData& ownHits) const { return ownHits; }
  // Writes the parameters that distinguish this node from others of the same class.
  virtual void WriteOwnIdentity(common::ByteWriter&) const {}
  virtual std::string GetParameter() const { return {}; }    // text after the keyword, starting with a comma
  virtual std::string GetOperandText() const { return {}; }  // text after the ']' of the operator

  // Adds word positions to a set if the index doesn't contain them. They are read from the texts of the
  // records. Only records that are also in all of `others` are kept.
  virtual HitSetPtr AddMissingPositions(const Evaluation&, HitSetPtr set,
                                        const std::vector<HitSetPtr>& /*others*/) const {
    return set;
  }

  HitSetPtr EvaluateChild(size_t index, const Evaluation& evaluation, const Scope& scope);
  std::vector<HitSetPtr> EvaluateChildren(const Evaluation& evaluation, const Scope& scope);
  // Evaluates the children of an operator that finds only records matching all of them. To save time, records
  // that don't match all children may be missing from the sets.
  std::vector<HitSetPtr> EvaluateForIntersection(const Evaluation& evaluation, const Scope& scope);
  std::string GetNameParameter() const;
  // Reports whether the parent needs the positions of the words.
  bool NeedsPositions() const { return needsPositions_; }

  // For a phrase: the records of its words in each wording that was found. For example, "UTF8 text" can also
  // be "UTF 8 text". A phrase around this one needs them.
  std::vector<std::vector<HitSetPtr>> wordings_;

 private:
  HitSetPtr EvaluateChildWithPath(size_t index, const Evaluation& evaluation, const Scope& scope);
  HitSetPtr LimitToScope(const Evaluation& evaluation, const Scope& scope, HitSetPtr set) const;
  uint32_t CountHits() const;
  // Determines all hit counts in this subtree that are still missing.
  void CountMissingHits(const Evaluation& evaluation, const Scope& scope);

  CQueryTree* tree_ = nullptr;
  storage::HitData hits_;
  bool needsPositions_ = false;
  // For nodes without children: the records found, before they were limited to the scope.
  HitSetPtr unlimitedSet_;
  HitSetPtr set_;
  Scope scope_;  // the scope for which `set_` was evaluated
  std::shared_ptr<const storage::Set> savedRecords_;
  uint32_t hitCount_ = kNotCounted;
};

// Returns plain pointers to the sets, as the functions that combine several sets expect them.
std::vector<const storage::CSmartSet*> GetSetPointers(const std::vector<HitSetPtr>& sets);

inline HitSetPtr MakeHitSet(storage::CSmartSet set) {
  return std::make_shared<const storage::CSmartSet>(std::move(set));
}

// Writes the beginning of a cache key: the item to which a set belongs, and which hit data the set contains.
void Append(common::ByteWriter& out, const STAVID& item, storage::HitData hits);

// Inserts a backslash before each backslash and before each character in `specialCharacters`.
std::string Escape(std::string_view text, std::string_view specialCharacters = {});

}  // namespace retrieval
