#include "engine/retrieval/rank_node.h"

namespace retrieval {

std::pair<Scope, size_t> RankNode::EvaluateDomain(const Evaluation& evaluation, const Scope& scope) {
  if (children.empty() || !dynamic_cast<const DomainNode*>(children[0].get())) return {scope, 0};
  return {{EvaluateChild(0, evaluation, scope), scope.partitions}, 1};
}

HitSetPtr RankNode::Evaluate(const Evaluation& evaluation, const Scope& scope) {
  const auto [within, first] = EvaluateDomain(evaluation, scope);
  std::vector<HitSetPtr> sets;
  for (size_t i = first; i < children.size(); ++i) sets.push_back(EvaluateChild(i, evaluation, within));
  return Share(Union(Pointers(sets), GetHits()));
}

}  // namespace retrieval
