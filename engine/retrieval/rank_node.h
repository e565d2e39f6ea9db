// A ranked query, and what only stands in one.
#pragma once

#include "engine/retrieval/query_node.h"

namespace retrieval {

// Where the operands of a ranked query are looked for. Its first child, when there is one.
class DomainNode final : public CQueryTreeNode {
 public:
  DomainNode() : CQueryTreeNode(common::kQueryDomain) {}

 protected:
  HitSetPtr Evaluate(const Evaluation& evaluation, const Scope& scope) override {
    return children.empty() ? nullptr : EvaluateChild(0, evaluation, scope);
  }
  Simplification Simplify(const CQueryTreeNode*) override { return Simplification::kKept; }
  storage::HitData GetHitsForChildren(storage::HitData& own) const override {
    own.frequencies = false;
    return own;
  }
};

// The children are the operands, each with its weight and with frequencies in its set. A DomainNode may stand
// before them. As a set it is all records that hold an operand.
class RankNode final : public CQueryTreeNode {
 public:
  explicit RankNode(uint32_t count) : CQueryTreeNode(common::kQuerySum), maxCount(count) {}

  uint32_t maxCount;  // of the records, or partitions, that are wanted

  // Finds everything that holds one of the words by which another evaluation of this query has ranked.
  void RemoveLimit(const RankNode& evaluated);

  QueryResult EvaluateRoot(const Evaluation& evaluation, const Scope& scope) override;

  // Where the operands are looked for, given where the query looks, and the first of them.
  std::pair<Scope, size_t> EvaluateDomain(const Evaluation& evaluation, const Scope& scope);

 protected:
  HitSetPtr Evaluate(const Evaluation& evaluation, const Scope& scope) override;
  Simplification Simplify(const CQueryTreeNode*) override {
    return children.empty() ? Simplification::kRemoved : Simplification::kKept;
  }
  storage::HitData GetHitsForChildren(storage::HitData& own) const override { return {true, own.offsets}; }
  void WriteIdentity(common::ByteWriter& out) const override { out.WriteU32(maxCount); }
};

// Multiplies the weights of its operands. They take its place once the query is built.
class ScalarNode final : public CQueryTreeNode {
 public:
  explicit ScalarNode(uint32_t factor) : CQueryTreeNode(common::kQueryScalar), factor_(factor) {}

 protected:
  HitSetPtr Evaluate(const Evaluation&, const Scope&) override { return nullptr; }
  Simplification Simplify(const CQueryTreeNode*) override {
    return children.empty() ? Simplification::kRemoved : Simplification::kReplacedByChildren;
  }
  double GetFactor() const override { return factor_ * weight; }

 private:
  const uint32_t factor_;
};

}  // namespace retrieval
