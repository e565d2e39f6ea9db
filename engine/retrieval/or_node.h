// What any operand holds.
#pragma once

#include <algorithm>
#include <typeinfo>

#include "engine/retrieval/proximity_node.h"

namespace retrieval {

class OrNode : public CQueryTreeNode {
 public:
  explicit OrNode(int displayId = common::kQueryOr) : CQueryTreeNode(displayId) {}

 protected:
  HitSetPtr Evaluate(const Evaluation& evaluation, const Scope& scope) override {
    std::vector<HitSetPtr> sets = EvaluateChildren(evaluation, scope);
    // Beside an operand that has no places, words outside of the field must not speak for the record.
    if (std::ranges::any_of(sets, [](const HitSetPtr& set) { return !set->Has().offsets; }))
      for (HitSetPtr& set : sets) set = FindInField(evaluation.infobase, item, set);
    return Share(NeedsPlaces() ? UnionOfWords(Pointers(sets), GetHits()) : Union(Pointers(sets), GetHits()));
  }
  Reach GetOwnReach(bool) const override { return Reach::kRecord; }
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
