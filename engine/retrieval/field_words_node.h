// Words within one occurrence of a field, whose words the index knows by their place in the text.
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
    return children.empty() ? Simplified::kRemoved : Simplified::kKept;
  }
};

}  // namespace retrieval
