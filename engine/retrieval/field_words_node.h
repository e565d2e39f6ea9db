// Words within one occurrence of a field that has marks in the index.
#pragma once

#include "engine/retrieval/proximity_node.h"

namespace retrieval {

class FieldWordsNode final : public ProximityNode {
 public:
  using ProximityNode::ProximityNode;

 protected:
  storage::CSmartSet FindNear(SearchedInfobase&, storage::SmartSets operands, storage::Hits keep,
                              const storage::FieldMarks* field) const override {
    return WithinField(operands, *field, keep);
  }
  Simplified Simplify(const CQueryTreeNode*) override {
    if (children.empty()) return Simplified::kRemoved;
    // By itself each operand is in the field: its words are the field's own.
    const bool isInField = item.HasTerms() && !item.Has(engine::kIndexPositions);
    return isInField && children.size() == 1 ? Simplified::kLifted : Simplified::kKept;
  }
};

}  // namespace retrieval
