// What exactly one of two operands holds.
#pragma once

#include "engine/retrieval/proximity_node.h"

namespace retrieval {

class XorNode final : public CQueryTreeNode {
 public:
  XorNode() : CQueryTreeNode(common::kQueryXor) {}
  size_t GetMaxChildren() const override { return 2; }

 protected:
  HitSetPtr Evaluate(const Evaluation& evaluation, const Scope& scope) override {
    std::vector<HitSetPtr> sets = EvaluateChildren(evaluation, scope);
    for (HitSetPtr& set : sets) set = FindInField(evaluation.infobase, item, set);
    storage::Set either = Disjoint(*sets[0], *sets[1]);
    if (!GetHits().Any()) return Share(storage::CSmartSet(std::move(either)));
    return Share(Within(Union(Pointers(sets), GetHits()), either));
  }
  Reach GetOwnReach(bool) const override { return Reach::kRecord; }
  Simplified Simplify(const CQueryTreeNode*) override {
    return children.empty()       ? Simplified::kRemoved
           : children.size() == 1 ? Simplified::kLifted
                                  : Simplified::kKept;
  }
};

}  // namespace retrieval
