// Finds records that match at least one operand.
#pragma once

#include <algorithm>
#include <typeinfo>

#include "engine/retrieval/proximity_node.h"

namespace retrieval {

class OrNode : public CQueryTreeNode {
 public:
  explicit OrNode(int displayId = common::kQueryOr) : CQueryTreeNode(displayId) {}

 protected:
  HitSetPtr Evaluate(const Evaluation& evaluation, const Scope& scope) override {
    std::vector<HitSetPtr> sets = EvaluateOperands(evaluation, scope);
    // Usually, the operator around this one checks whether the words are inside the field. It can't do this
    // if an operand has no word positions, so check each operand here. Otherwise, words outside the field
    // would be found, too.
    if (std::ranges::any_of(sets, [](const HitSetPtr& set) { return !set->GetHitData().offsets; }))
      for (HitSetPtr& set : sets) set = FindInField(evaluation.infobase, item, set);
    return MakeHitSet(NeedsPositions() ? UnionOfWords(GetSetPointers(sets), GetHitData())
                                       : Union(GetSetPointers(sets), GetHitData()));
  }
  virtual std::vector<HitSetPtr> EvaluateOperands(const Evaluation& evaluation, const Scope& scope) {
    return EvaluateChildren(evaluation, scope);
  }
  Dependency GetOwnDependency(bool) const override { return Dependency::kRecord; }
  Simplification Simplify(const CQueryTreeNode* parent) override {
    if (children.empty()) return Simplification::kRemoved;
    const bool isNested = parent && typeid(*parent) == typeid(*this);
    return label.empty() && (children.size() == 1 || isNested) ? Simplification::kReplacedByChildren
                                                               : Simplification::kKept;
  }
};

// Like "or", but a ranked query treats the operands as a single word.
class MergeNode final : public OrNode {
 public:
  MergeNode() : OrNode(common::kQueryMerge) {}
};

}  // namespace retrieval
