// One operator, word or range of a query.
//
// Every way of combining records is a class of its own, in a file of its own. A new one says how it
// evaluates, and what differs from the rest in the small operations below.
#pragma once

#include <atomic>
#include <memory>
#include <string>
#include <vector>

#include "common/query_grammar.h"
#include "engine/retrieval/searched_infobase.h"

namespace retrieval {

class CHitList;
class CQueryTree;

// Whoever waits for a query. It runs while pages are read, and in between from long loops.
class QueryProgress : public storage::ShareTime {
 public:
  using ShareTime::ShareTime;

  // A part of the query has its records. This, as every time slice, may end the evaluation by throwing
  // code 16385.
  virtual void Results() = 0;
  // A time slice about every 10 milliseconds, from loops that may read no pages.
  void Tick();

 private:
  uint64_t lastTick_ = 0;
};

constexpr int32_t kCancelled = 16385;
[[noreturn]] void ThrowCancelled();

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
  bool cached = true;  // whether the infobase's cache of finished sets is read and filled
  SetPtr gone;         // records that only the index still knows; null when there are none

  void Tick() const {
    if (progress) progress->Tick();
  }
};

class CQueryTreeNode {
 public:
  using Children = std::vector<std::unique_ptr<CQueryTreeNode>>;

  static constexpr uint32_t kNotCounted = UINT32_MAX;
  static constexpr size_t kAnyNumber = SIZE_MAX;

  explicit CQueryTreeNode(int displayId = common::kQueryNone) : displayId(displayId) {}
  virtual ~CQueryTreeNode() = default;

  // ---- As the builder made it.
  Item item;          // what it is bound to; a level or a heading has only ID and name
  int displayId;      // the keyword shown for it; common::kQueryNone: none
  std::string label;  // shown in its place
  double weight = 1;
  Children children;

  virtual size_t GetMaxChildren() const { return kAnyNumber; }

  // ---- Its records.

  // Null only when the node has no operands. Kept until the scope is another one.
  HitSetPtr GetHitSet(const Evaluation& evaluation, const Scope& scope);
  HitSetPtr GetSet() const { return set_; }  // as evaluated last
  storage::Hits GetHits() const { return hits_; }
  uint32_t GetHitCount() const { return hitCount_; }
  void SetHitCount(uint32_t count) { hitCount_ = count; }
  bool FreeSets();       // the counts stay; returns whether there was anything
  void ResetHitCount();  // for another partition
  void TransferSets(CQueryTreeNode& old);

  // ---- Comparing. All but the children.
  bool IsEqual(const CQueryTreeNode& other) const;
  bool Compare(const CQueryTreeNode& other) const;  // with the children
  // Equal as far as the evaluation that runs has come; see CQueryTree::CompareCurrent.
  bool CompareCurrent(const CQueryTreeNode& other, std::span<const size_t> path) const;

  // ---- Showing.
  std::string GetString() const;  // at most 255 characters
  // Words and values that are hits wherever they stand. `all`: also of operands without hits.
  virtual void BuildHitTermList(CHitList& list, bool all) const;

  // ---- After building.
  enum class Simplified { kKept, kLifted, kRemoved };  // kLifted: its children take its place
  Simplified Optimize(const CQueryTreeNode* parent);
  storage::Hits Setup(CQueryTree& tree, storage::Hits passed);

 protected:
  // The records, with the hits of GetHits(). `MayLeaveScope` nodes need not look at the universe.
  virtual HitSetPtr Evaluate(const Evaluation& evaluation, const Scope& scope) = 0;
  // Whether it may find records that none of its children has. These are then cut to the universe.
  virtual bool MayLeaveScope() const { return false; }

  virtual Simplified Simplify(const CQueryTreeNode* parent) = 0;
  virtual double GetFactor() const { return weight; }  // for the weights of the children
  // Which hits its children must keep, given its own; may add to its own.
  virtual storage::Hits PassHits(storage::Hits& own) const { return own; }
  virtual bool IsSame(const CQueryTreeNode& /*of the same class*/) const { return true; }
  virtual std::string GetParameter() const { return {}; }  // as shown behind the keyword, with its comma
  virtual std::string GetOperand() const { return {}; }    // as shown behind the operator

  HitSetPtr EvaluateChild(size_t index, const Evaluation& evaluation, const Scope& scope);
  std::vector<HitSetPtr> EvaluateChildren(const Evaluation& evaluation, const Scope& scope);

  CQueryTree* tree_ = nullptr;

 private:
  HitSetPtr Cut(const Evaluation& evaluation, const Scope& scope, HitSetPtr set) const;

  storage::Hits hits_;
  HitSetPtr whole_;  // before it was cut; only of nodes that may leave the scope and do not depend on it
  HitSetPtr set_;
  Scope scope_;  // of `set_`
  uint32_t hitCount_ = kNotCounted;
};

}  // namespace retrieval
