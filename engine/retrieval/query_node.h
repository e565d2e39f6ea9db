// One operator, word or range of a query.
//
// Every way of combining records is a class of its own, in a file of its own. A new one says how it finds its
// records, and what differs from the rest in the small operations below.
#pragma once

#include <memory>
#include <optional>
#include <set>
#include <span>
#include <string>
#include <vector>

#include "common/query_grammar.h"
#include "engine/retrieval/searched_infobase.h"

namespace retrieval {

class CHitList;
class CQueryTree;

// Tells the client how far a query is, which the client may cancel. Its time slices run while pages are read,
// and from long loops.
class QueryProgress : public storage::ShareTime {
 public:
  using ShareTime::ShareTime;

  // A part of the query has its records. This, as every time slice, may end the evaluation with
  // ThrowCancelled.
  virtual void Results() = 0;
};

constexpr int32_t kCanceled = 16385;
[[noreturn]] void ThrowCanceled();

struct QueryResult {
  AnySetPtr hits;        // the records; of a ranked query the best first
  AnySetPtr partitions;  // the ranges that hold them; null when the query has no partition
  bool isCanceled = false;
};

// Sets that may be null.
template <class Shared>
bool AreSame(const Shared& a, const Shared& b) {
  return a == b || (a && b && *a == *b);
}

// Where the records of a node may lie.
struct Scope {
  SetPtr universe;         // null: anywhere
  RangeSetPtr partitions;  // null; or "and" joins and "not" denies whole ranges of these

  friend bool operator==(const Scope& a, const Scope& b);
};

// One evaluation of a tree.
struct Evaluation {
  SearchedInfobase& infobase;
  QueryProgress* progress = nullptr;
  bool isCached = true;   // the infobase's cache of finished sets is read and filled
  SetPtr deletedRecords;  // records that only the index still knows; null when there are none

  void RunTimeSliceIfDue() const {
    if (progress) progress->RunTimeSliceIfDue();
  }
};

class CQueryTreeNode {
 public:
  static constexpr uint32_t kNotCounted = UINT32_MAX;

  explicit CQueryTreeNode(int displayId = common::kQueryNone) : displayId(displayId) {}
  virtual ~CQueryTreeNode() = default;

  // ---- As the builder made it.
  Item item;          // what it is bound to; a level or a heading has only ID and name
  int displayId;      // the keyword shown for it; common::kQueryNone: none
  std::string label;  // shown in its place
  double weight = 1;
  std::vector<std::unique_ptr<CQueryTreeNode>> children;

  virtual size_t GetMaxChildren() const { return SIZE_MAX; }

  // ---- Its records.

  // Kept until the scope is another one. Never null.
  HitSetPtr GetHitSet(const Evaluation& evaluation, const Scope& scope);
  // A word that is much more common than others need not be read whole: the number of its records, and those
  // that are in `among`. No number: GetHitSet is as quick, or the only way.
  std::optional<uint32_t> CountWithoutReading(const Evaluation& evaluation, const Scope& scope) const;
  HitSetPtr GetHitSetInRecords(const Evaluation& evaluation, const storage::Set& records) const;
  // As the root of a query. Sets the hit count to what the query has found.
  virtual QueryResult EvaluateRoot(const Evaluation& evaluation, const Scope& scope);

  // What decides whether a record is found: the record alone, the records of its partition, or anything.
  enum class Dependency { kRecord, kPartition, kInfobase };
  Dependency GetDependency(bool hasPartition) const;  // of the whole subtree

  // In an infobase of this one record: adds the numbers of its words that are hits by where they stand, as
  // those of a phrase. When the node does not find the record, its children are asked.
  void FindHitPositions(const Evaluation& evaluation, const storage::CTumbler& record,
                        std::set<uint32_t>& positions);

  HitSetPtr GetSet() const { return set_; }  // as evaluated last
  storage::HitData GetHits() const { return hits_; }
  uint32_t GetHitCount() const { return hitCount_; }
  void SetHitCount(uint32_t count) { hitCount_ = count; }
  void ResetHitCount();  // in the whole subtree
  // Keeps the records that were found, for `TakeRecords`. Without their hits they take little room.
  void SaveRecords();
  // For a node that was only evaluated for the records `asked`: takes all others from `same`, which asks for
  // the same.
  void CopyRecords(const CQueryTreeNode& source, const storage::Set& evaluatedRecords,
                   SearchedInfobase& infobase);
  void FreeSets();                             // in the whole subtree; the counts stay
  bool TransferSets(CQueryTreeNode& oldNode);  // returns whether the subtrees are the same

  // ---- Comparing.
  bool IsEqual(const CQueryTreeNode& other) const;  // children apart
  bool Compare(const CQueryTreeNode& other) const;
  // Along the path only, and with all that stands below its end.
  bool CompareCurrent(const CQueryTreeNode& other, std::span<const size_t> path) const;
  // Class, item, hits and what Describe says: the same for nodes with the same records.
  std::string GetIdentity() const;

  // ---- Showing.
  std::string GetString() const;  // at most 255 characters
  // Words and values that are hits wherever they stand.
  virtual void BuildHitTermList(CHitList& list) const;

  // ---- After building.
  enum class Simplification { kKept, kReplacedByChildren, kRemoved };  // kLifted: its children take its place
  Simplification Optimize(const CQueryTreeNode* parent);
  storage::HitData Setup(CQueryTree& tree, storage::HitData hitsToKeep);

 protected:
  // The records, with the hits of GetHits(). Null: none.
  virtual HitSetPtr Evaluate(const Evaluation& evaluation, const Scope& scope) = 0;
  // Its records where the scope is everything: their number, when they need not be read for it, those in
  // `among`, and whether an earlier query has asked for them.
  virtual std::optional<uint32_t> CountRecords(const Evaluation&) const { return {}; }
  virtual HitSetPtr LookUpInRecords(const Evaluation&, const storage::Set&) const { return nullptr; }
  virtual bool WasRequestedBefore(const Evaluation&) const { return false; }
  // Whether it may find records that none of its children has. These are cut to the universe afterwards.
  virtual bool CanLeaveScope() const { return false; }
  // Its own part in GetReach. An operator without this is evaluated anew whenever any record has changed.
  virtual Dependency GetOwnDependency(bool /*hasPartition*/) const { return Dependency::kInfobase; }

  // Its children are simplified already.
  virtual Simplification Simplify(const CQueryTreeNode* parent) = 0;
  virtual double GetFactor() const { return weight; }  // for the weights of the children
  // Adds to its own hits what it needs, and returns those that its children must keep.
  virtual storage::HitData GetHitsForChildren(storage::HitData& ownHits) const { return ownHits; }
  virtual void WriteIdentity(common::ByteWriter&) const {}   // what sets it apart from others of its class
  virtual std::string GetParameter() const { return {}; }    // as shown behind the keyword, with its comma
  virtual std::string GetOperandText() const { return {}; }  // as shown behind the operator

  // Its set with the places that the index does not keep. They are read from the records that are also in all
  // of `others`; the rest goes.
  virtual HitSetPtr AddPositions(const Evaluation&, HitSetPtr set, const std::vector<HitSetPtr>&) const {
    return set;
  }

  HitSetPtr EvaluateChild(size_t index, const Evaluation& evaluation, const Scope& scope);
  std::vector<HitSetPtr> EvaluateChildren(const Evaluation& evaluation, const Scope& scope);
  // The same for an operator that only wants records that all children have: others may be missing.
  std::vector<HitSetPtr> EvaluateForIntersection(const Evaluation& evaluation, const Scope& scope);
  std::string GetNameParameter() const;
  bool NeedsPositions() const { return needsPositions_; }  // what it is an operand of does

 private:
  HitSetPtr FindChild(size_t index, const Evaluation& evaluation, const Scope& scope);
  HitSetPtr LimitToScope(const Evaluation& evaluation, const Scope& scope, HitSetPtr set) const;
  uint32_t CountHits() const;
  void CountMissingHits(const Evaluation& evaluation,
                        const Scope& scope);  // what is not counted in the subtree

  CQueryTree* tree_ = nullptr;
  storage::HitData hits_;
  bool needsPositions_ = false;
  HitSetPtr unlimitedSet_;  // of a leaf: before it was cut
  HitSetPtr set_;
  Scope scope_;  // of `set_`
  std::shared_ptr<const storage::Set> savedRecords_;
  uint32_t hitCount_ = kNotCounted;
};

// The sets as the functions over many sets take them.
std::vector<const storage::CSmartSet*> GetPointers(const std::vector<HitSetPtr>& sets);

inline HitSetPtr MakeHitSet(storage::CSmartSet set) {
  return std::make_shared<const storage::CSmartSet>(std::move(set));
}

// What begins the keys of sets that are kept: whose they are, and with which hits.
void Append(common::ByteWriter& out, const STAVID& item, storage::HitData hits);

// Before each character of `special`, and before a backslash, goes a backslash.
std::string Escape(std::string_view text, std::string_view special = {});

}  // namespace retrieval
