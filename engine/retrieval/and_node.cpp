#include "engine/retrieval/and_node.h"

#include "engine/retrieval/same_field_proximity_node.h"
#include "engine/retrieval/term_range.h"

namespace retrieval {

HitSetPtr AndNode::Evaluate(const Evaluation& evaluation, const Scope& scope) {
  const std::vector<HitSetPtr> sets = EvaluateForIntersection(evaluation, scope);
  if (scope.partitions)
    return MakeHitSet(FindInSharedRanges(GetSetPointers(sets), *scope.partitions, GetHitData()));
  return MakeHitSet(item.HasFieldTags()
                        ? FindInField(evaluation.infobase, item, GetSetPointers(sets), GetHitData())
                        : Intersection(GetSetPointers(sets), GetHitData()));
}

CQueryTreeNode::Simplification AndNode::Simplify(const CQueryTreeNode* parent) {
  // Combine comparisons with values in the same field, such as "> 5" and "< 9", into one range.
  for (size_t i = 0; i < children.size(); ++i) {
    auto* range = dynamic_cast<TermRange*>(children[i].get());
    if (!range) continue;
    for (size_t j = i + 1; j < children.size();) {
      auto* other = dynamic_cast<const TermRange*>(children[j].get());
      if (other && range->Merge(*other)) {
        children.erase(children.begin() + j);
      } else {
        ++j;
      }
    }
  }
  if (children.empty()) return Simplification::kRemoved;
  if (dynamic_cast<const SameFieldProximityNode*>(parent)) return Simplification::kReplacedByChildren;
  const bool isNested = dynamic_cast<const AndNode*>(parent);
  return label.empty() && (children.size() == 1 || isNested) ? Simplification::kReplacedByChildren
                                                             : Simplification::kKept;
}

}  // namespace retrieval
