#include "engine/retrieval/rank_node.h"

#include <algorithm>

#include "engine/retrieval/relevance.h"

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

QueryResult RankNode::EvaluateRoot(const Evaluation& evaluation, const Scope& scope) {
  constexpr double kLeastWeight = 1, kMostWeight = 16384;
  constexpr uint32_t kMostRanked = UINT16_MAX;
  const auto [within, first] = EvaluateDomain(evaluation, scope);

  // The rarest first; of equally rare ones the last.
  struct Operand {
    RankedWord word;
    CQueryTreeNode* node;
  };
  std::vector<Operand> operands;
  for (size_t i = first; i < children.size(); ++i) {
    children[i]->ResetHitCount();
    const HitSetPtr records = EvaluateChild(i, evaluation, within);
    if (records->Empty()) continue;
    const auto place = std::partition_point(operands.begin(), operands.end(), [&](const Operand& operand) {
      return operand.word.records->GetCount() < records->GetCount();
    });
    const double weight = std::clamp(children[i]->weight, kLeastWeight, kMostWeight);
    operands.insert(place, {{weight, records}, children[i].get()});
  }
  QueryResult result;
  if (operands.empty()) {
    result.hits = std::make_shared<const storage::CSmartSet>();
    if (scope.partitions) result.partitions = std::make_shared<const storage::CRangeSet>();
    SetHitCount(0);
    return result;
  }

  std::vector<RankedWord> words;
  for (const Operand& operand : operands) words.push_back(operand.word);
  const size_t worthIt = CountWorthRanking(words, evaluation.infobase.GetRankOptions());
  // What is left out marks no hits either.
  for (size_t i = worthIt; i < operands.size(); ++i) operands[i].node->SetHitCount(0);
  words.resize(worthIt);

  const uint32_t most = std::clamp(count, 1u, kMostRanked);
  if (scope.partitions) {
    const auto ranges = RankRanges(evaluation, words, *scope.partitions, most);
    result.hits = GetHitsInRanges(words, *ranges);
    result.partitions = ranges;
    SetHitCount(ranges->GetCount());
  } else {
    result.hits = RankRecords(evaluation, words, most);
    SetHitCount(result.hits->GetCount());
  }
  return result;
}

}  // namespace retrieval
