// Finds records in which all operands are inside the same occurrence of a field. The index must contain the
// positions where the field begins and ends.
#pragma once

#include "engine/retrieval/proximity_node.h"

namespace retrieval {

class SameFieldProximityNode final : public ProximityNode {
 public:
  using ProximityNode::ProximityNode;

  // If the field is indexed by whole values, an entire value is a hit. List it as a term, because a word
  // position would mark only the first word of the value.
  void BuildHitTermList(CHitList& list) const override {
    if (item.HasIndexOption(engine::kIndexValue))
      CQueryTreeNode::BuildHitTermList(list);
    else
      ProximityNode::BuildHitTermList(list);
  }

 protected:
  storage::CSmartSet FindProximityMatches(QueryBackend&, storage::SmartSets operands,
                                          storage::HitData hitsToKeep,
                                          const storage::FieldBoundaries* field) const override {
    return FindWordsInField(operands, *field, hitsToKeep);
  }
  Simplification Simplify(const CQueryTreeNode*) override {
    return children.empty() ? Simplification::kRemoved : Simplification::kKept;
  }
};

}  // namespace retrieval
