// Finds headings of a certain level that have matches of all operands in their branch, and returns these
// matches. If no level is given, all operands must match the same record.
#pragma once

#include "engine/retrieval/query_node.h"
#include "engine/retrieval/record_and_heading_sets.h"

namespace retrieval {

class SameSectionProximityNode final : public CQueryTreeNode {
 public:
  SameSectionProximityNode() : CQueryTreeNode(common::kQueryLevelProx) {}

 protected:
  HitSetPtr Evaluate(const Evaluation& evaluation, const Scope& scope) override {
    if (IsNone(item.id))
      return MakeHitSet(Intersection(GetSetPointers(EvaluateChildren(evaluation, {scope.universe, nullptr})),
                                     GetHitData()));
    const RangeSetPtr ranges = GetLevelBranches(evaluation.infobase, item.id);
    return MakeHitSet(FindInSharedRanges(
        GetSetPointers(EvaluateChildren(evaluation, {scope.universe, ranges})), *ranges, GetHitData()));
  }
  Simplification Simplify(const CQueryTreeNode*) override {
    if (children.empty()) return Simplification::kRemoved;
    return children.size() == 1 && IsNone(item.id) ? Simplification::kReplacedByChildren
                                                   : Simplification::kKept;
  }
  std::string GetParameter() const override { return GetNameParameter(); }
};

}  // namespace retrieval
