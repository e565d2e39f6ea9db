// Operands that occur within a number of neighbouring records.
#pragma once

#include "engine/retrieval/query_node.h"

namespace retrieval {

class RecordsNearNode final : public CQueryTreeNode {
 public:
  explicit RecordsNearNode(uint32_t distance)
      : CQueryTreeNode(common::kQueryRecordProx), distance_(distance) {}

 protected:
  HitSetPtr Evaluate(const Evaluation& evaluation, const Scope& scope) override {
    SearchedInfobase& infobase = evaluation.infobase;
    // Keeps shared ownership of the children's results while RecordsNear works with the pointers
    // taken from them.
    const std::vector<HitSetPtr> sets = EvaluateChildren(evaluation, scope);
    return Share(
        RecordsNear(*infobase.FieldSetGet(infobase.GetTextField()), Pointers(sets), distance_, GetHits()));
  }
  // One operand has no neighbour to be near to, so a single child is reported as kLifted, whatever
  // the distance. Proximity matters from two children on.
  Simplified Simplify(const CQueryTreeNode*) override {
    return children.empty()       ? Simplified::kRemoved
           : children.size() == 1 ? Simplified::kLifted
                                  : Simplified::kKept;
  }
  // The distance is part of both the description and the parameter, which reads ",2" for a
  // distance of 2.
  void Describe(common::ByteWriter& out) const override { out.U32(distance_); }
  std::string GetParameter() const override { return ',' + std::to_string(distance_); }

 private:
  const uint32_t distance_;
};

}  // namespace retrieval
