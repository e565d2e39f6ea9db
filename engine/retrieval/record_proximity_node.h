// Finds matches of all operands within a certain number of consecutive records.
#pragma once

#include "engine/retrieval/query_node.h"

namespace retrieval {

// Evaluates all operands in the same scope and lets FindNearbyRecords combine their hit sets,
// together with the records of the text field and the allowed distance.
class RecordProximityNode final : public CQueryTreeNode {
 public:
  explicit RecordProximityNode(uint32_t distance)
      : CQueryTreeNode(common::kQueryRecordProx), distance_(distance) {}

 protected:
  HitSetPtr Evaluate(const Evaluation& evaluation, const Scope& scope) override {
    QueryBackend& infobase = evaluation.infobase;
    const std::vector<HitSetPtr> sets = EvaluateChildren(evaluation, scope);
    return MakeHitSet(FindNearbyRecords(*infobase.FieldSetGet(infobase.GetTextField()), GetSetPointers(sets),
                                        distance_, GetHitData()));
  }
  // A single operand has nothing to be near to, so it takes the place of the node. Evaluate
  // therefore needs to handle only two or more operands once the tree is simplified.
  Simplification Simplify(const CQueryTreeNode*) override {
    return children.empty()       ? Simplification::kRemoved
           : children.size() == 1 ? Simplification::kReplacedByChildren
                                  : Simplification::kKept;
  }
  // Queries that differ only in their distance have different results, so their identities must
  // differ, too.
  void WriteOwnIdentity(common::ByteWriter& out) const override { out.WriteU32(distance_); }
  std::string GetParameter() const override { return ',' + std::to_string(distance_); }

 private:
  const uint32_t distance_;
};

}  // namespace retrieval
