// Finds the records that contain the searched field, but don't match the operand. If the query searches
// partitions, such as chapters, instead of single records, finds the first record of each partition in which
// nothing matches.
#pragma once

#include "engine/retrieval/proximity_node.h"

namespace retrieval {

class NotNode final : public CQueryTreeNode {
 public:
  NotNode() : CQueryTreeNode(common::kQueryNot) {}
  size_t GetMaxChildren() const override { return 1; }

 protected:
  HitSetPtr Evaluate(const Evaluation& evaluation, const Scope& scope) override {
    const HitSetPtr denied = FindInField(evaluation.infobase, item, EvaluateChild(0, evaluation, scope));
    return MakeHitSet(storage::CSmartSet(
        scope.partitions ? GetStartsOfRangesWithoutHits(*scope.partitions, *denied)
                         : Difference(*evaluation.infobase.FieldSetGet(item.id), *denied)));
  }
  bool CanFindRecordsOutsideScope() const override { return true; }
  Dependency GetOwnDependency(bool hasPartition) const override {
    return hasPartition ? Dependency::kPartition : Dependency::kRecord;
  }
  Simplification Simplify(const CQueryTreeNode*) override {
    return children.empty() ? Simplification::kRemoved : Simplification::kKept;
  }
};

}  // namespace retrieval
