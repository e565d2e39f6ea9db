// Finds records that match all operands. If the query searches partitions, such as chapters, instead of
// single records, the operands can also match different records in the same partition.
#pragma once

#include "engine/retrieval/query_node.h"

namespace retrieval {

class AndNode final : public CQueryTreeNode {
 public:
  AndNode() : CQueryTreeNode(common::kQueryAnd) {}

 protected:
  HitSetPtr Evaluate(const Evaluation& evaluation, const Scope& scope) override;
  Dependency GetOwnDependency(bool hasPartition) const override {
    return hasPartition ? Dependency::kPartition : Dependency::kRecord;
  }
  Simplification Simplify(const CQueryTreeNode* parent) override;
};

}  // namespace retrieval
