// Ranked queries, and the operators that can occur only in them.
#pragma once

#include "engine/retrieval/query_node.h"

namespace retrieval {

// Limits a ranked query to the records that match the operand. This is always the first child of a RankNode.
class DomainNode final : public CQueryTreeNode {
 public:
  DomainNode() : CQueryTreeNode(common::kQueryDomain) {}

 protected:
  HitSetPtr Evaluate(const Evaluation& evaluation, const Scope& scope) override {
    return children.empty() ? nullptr : EvaluateChild(0, evaluation, scope);
  }
  Simplification Simplify(const CQueryTreeNode*) override { return Simplification::kKept; }
  storage::HitData GetHitDataForChildren(storage::HitData& own) const override {
    own.frequencies = false;
    return own;
  }
};

// The root of a ranked query. Its children are the operands to rank by, each with its weight. A DomainNode
// can come before them. EvaluateRoot returns the best records, and GetHitSet returns all records that match
// any operand.
class RankNode final : public CQueryTreeNode {
 public:
  explicit RankNode(uint32_t maxResults) : CQueryTreeNode(common::kQuerySum), maxCount(maxResults) {}

  uint32_t maxCount;  // maximum number of records or partitions to find

  // Removes the limit `maxCount`. From then on, the query finds all records with a word that affected the
  // ranking in `evaluatedNode`, the same node of an evaluated tree.
  void RemoveResultLimit(const RankNode& evaluatedNode);

  QueryResult EvaluateRoot(const Evaluation& evaluation, const Scope& scope) override;

  // Evaluates the DomainNode if there is one. Returns the scope in which to search for the other operands,
  // and the index of the first of them.
  std::pair<Scope, size_t> EvaluateDomain(const Evaluation& evaluation, const Scope& scope);

 protected:
  HitSetPtr Evaluate(const Evaluation& evaluation, const Scope& scope) override;
  Simplification Simplify(const CQueryTreeNode*) override {
    return children.empty() ? Simplification::kRemoved : Simplification::kKept;
  }
  storage::HitData GetHitDataForChildren(storage::HitData& own) const override { return {true, own.offsets}; }
  void WriteOwnIdentity(common::ByteWriter& out) const override { out.WriteU32(maxCount); }
};

// Multiplies the weights of its operands by a factor. This happens in `Optimize`, which then replaces the
// node with its operands.
class ScalarNode final : public CQueryTreeNode {
 public:
  explicit ScalarNode(uint32_t factor) : CQueryTreeNode(common::kQueryScalar), factor_(factor) {}

 protected:
  HitSetPtr Evaluate(const Evaluation&, const Scope&) override { return nullptr; }
  Simplification Simplify(const CQueryTreeNode*) override {
    return children.empty() ? Simplification::kRemoved : Simplification::kReplacedByChildren;
  }
  double GetChildWeightFactor() const override { return factor_ * weight; }

 private:
  const uint32_t factor_;
};

}  // namespace retrieval
