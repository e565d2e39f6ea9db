// Finds records that match exactly one of two operands.
#pragma once

#include "engine/retrieval/proximity_node.h"

namespace retrieval {

// Keeps the records that exactly one operand matches: {1, 2} and {2, 3} give {1, 3}. Evaluate
// indexes two child sets, so it needs both operands; Simplify keeps the node only when it has more
// than one child.
class XorNode final : public CQueryTreeNode {
 public:
  XorNode() : CQueryTreeNode(common::kQueryXor) {}
  size_t GetMaxChildren() const override { return 2; }

 protected:
  HitSetPtr Evaluate(const Evaluation& evaluation, const Scope& scope) override {
    std::vector<HitSetPtr> sets = EvaluateChildren(evaluation, scope);
    for (HitSetPtr& set : sets) set = FindInField(evaluation.infobase, item, set);
    storage::Set either = SymmetricDifference(*sets[0], *sets[1]);
    // Without hit data the record set suffices; otherwise the operands' hits are merged and cut
    // down to these records.
    if (!GetHitData().HasAny()) return MakeHitSet(storage::CSmartSet(std::move(either)));
    return MakeHitSet(Intersect(Union(GetSetPointers(sets), GetHitData()), either));
  }
  Dependency GetOwnDependency(bool) const override { return Dependency::kRecord; }
  Simplification Simplify(const CQueryTreeNode*) override {
    return children.empty()       ? Simplification::kRemoved
           : children.size() == 1 ? Simplification::kReplacedByChildren
                                  : Simplification::kKept;
  }
};

}  // namespace retrieval
