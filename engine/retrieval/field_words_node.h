// Words within one occurrence of a field, whose words the index knows by their place in the text.
#pragma once

#include "engine/retrieval/proximity_node.h"

namespace retrieval {

class FieldWordsNode final : public ProximityNode {
 public:
  using ProximityNode::ProximityNode;

  void BuildHitTermList(CHitList& list) const override;

 protected:
  storage::CSmartSet FindNear(SearchedInfobase& infobase, storage::SmartSets operands,
                              storage::Hits keep) const override {
    return WithinField(operands, *GetMarks(infobase, engine::ParseSif::GetFieldBeginTag(item.id)),
                       *GetMarks(infobase, engine::ParseSif::GetFieldEndTag(item.id)), keep);
  }
  Simplified Simplify(const CQueryTreeNode*) override {
    return children.empty() ? Simplified::kRemoved : Simplified::kKept;
  }
  STAVID GetSearchedField(SearchedInfobase& infobase) const override { return infobase.GetTextField(); }
};

}  // namespace retrieval
