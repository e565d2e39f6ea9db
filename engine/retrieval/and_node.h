// What all operands hold.
#pragma once

#include "engine/retrieval/query_node.h"

namespace retrieval {

class AndNode final : public CQueryTreeNode {
 public:
  AndNode() : CQueryTreeNode(common::kQueryAnd) {}

 protected:
  HitSetPtr Evaluate(const Evaluation& evaluation, const Scope& scope) override;
  Reach GetOwnReach(bool hasPartition) const override {
    return hasPartition ? Reach::kPartition : Reach::kRecord;
  }
  Simplified Simplify(const CQueryTreeNode* parent) override;
};

}  // namespace retrieval
