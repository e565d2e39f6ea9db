// Words within one occurrence of a field that has marks in the index.
#pragma once

#include "engine/retrieval/proximity_node.h"

namespace retrieval {

class FieldWordsNode final : public ProximityNode {
 public:
  using ProximityNode::ProximityNode;

  // A value is a hit as a whole, though it has the place of its first word.
  void BuildHitTermList(CHitList& list) const override {
    item.HasIndexOption(engine::kIndexValue) ? CQueryTreeNode::BuildHitTermList(list)
                                             : ProximityNode::BuildHitTermList(list);
  }

 protected:
  storage::CSmartSet FindNear(SearchedInfobase&, storage::SmartSets operands, storage::HitData hitsToKeep,
                              const storage::FieldBoundaries* field) const override {
    return FindWordsInField(operands, *field, hitsToKeep);
  }
  Simplification Simplify(const CQueryTreeNode*) override {
    return children.empty() ? Simplification::kRemoved : Simplification::kKept;
  }
};

}  // namespace retrieval
