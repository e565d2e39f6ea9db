// What any operand holds.
#pragma once

#include <typeinfo>

#include "engine/retrieval/query_node.h"

namespace retrieval {

class OrNode : public CQueryTreeNode {
 public:
  explicit OrNode(int displayId = common::kQueryOr) : CQueryTreeNode(displayId) {}

 protected:
  HitSetPtr Evaluate(const Evaluation& evaluation, const Scope& scope) override {
    return Share(Union(Pointers(EvaluateChildren(evaluation, scope)), GetHits()));
  }
  Simplified Simplify(const CQueryTreeNode* parent) override {
    if (children.empty()) return Simplified::kRemoved;
    const bool isNested = parent && typeid(*parent) == typeid(*this);
    return label.empty() && (children.size() == 1 || isNested) ? Simplified::kLifted : Simplified::kKept;
  }
};

// The same in a ranked query: one operand, whatever the number of its words.
class MergeNode final : public OrNode {
 public:
  MergeNode() : OrNode(common::kQueryMerge) {}
};

}  // namespace retrieval
