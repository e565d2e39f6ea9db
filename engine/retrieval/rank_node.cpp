/*
 * Finds the best records, or the best partitions, for a ranked query. A DomainNode as first child
 * only narrows the search; the other children are the words to rank. EvaluateRoot sorts them from
 * rare to common, cuts off those that are too common, and puts off reading records where it can,
 * first trying to manage with the full sets of the rare words alone. Evaluate doesn't rank and
 * returns the union of the operands.
 */
#include "engine/retrieval/rank_node.h"

#include <algorithm>

#include "engine/retrieval/relevance.h"

namespace retrieval {

void RankNode::RemoveLimit(const RankNode& evaluated) {
  maxCount = UINT32_MAX;
  // Runs backwards so that erasing a child doesn't shift the ones still to be checked. Children
  // are matched by index, so both trees must have them in the same order. A hit count of 0 means
  // that the word wasn't found or that EvaluateRoot considered it too common.
  for (size_t i = std::min(children.size(), evaluated.children.size()); i-- > 0;) {
    const bool isWord = !dynamic_cast<const DomainNode*>(children[i].get());
    if (isWord && evaluated.children[i]->GetHitCount() == 0) children.erase(children.begin() + i);
  }
}

std::pair<Scope, size_t> RankNode::EvaluateDomain(const Evaluation& evaluation, const Scope& scope) {
  if (children.empty() || !dynamic_cast<const DomainNode*>(children[0].get())) return {scope, 0};
  return {{EvaluateChild(0, evaluation, scope), scope.partitions}, 1};
}

HitSetPtr RankNode::Evaluate(const Evaluation& evaluation, const Scope& scope) {
  const auto [within, first] = EvaluateDomain(evaluation, scope);
  std::vector<HitSetPtr> sets;
  for (size_t i = first; i < children.size(); ++i) sets.push_back(EvaluateChild(i, evaluation, within));
  return MakeHitSet(Union(GetPointers(sets), GetHits()));
}

QueryResult RankNode::EvaluateRoot(const Evaluation& evaluation, const Scope& scope) {
  constexpr double kLeastWeight = 1, kMostWeight = 16384;
  constexpr uint32_t kMostRanked = UINT16_MAX;
  const auto [within, first] = EvaluateDomain(evaluation, scope);

  // The operands, sorted from rare to common. Of equally rare operands, the last one comes first.
  struct Operand {
    RankedWord word;  // its records are null until they have been read
    size_t child;
  };
  std::vector<Operand> operands;
  for (size_t i = first; i < children.size(); ++i) {
    // An earlier evaluation may have set the count to 0 because the word was too common.
    children[i]->ResetHitCount();
    const std::optional<uint32_t> unread = children[i]->CountWithoutReading(evaluation, within);
    const HitSetPtr records = unread ? nullptr : EvaluateChild(i, evaluation, within);
    const uint32_t holders = unread ? *unread : records->GetCount();
    if (unread) children[i]->SetHitCount(holders);
    if (holders == 0) continue;
    // With counts 3, 5 and 9 in place, a new 5 goes to index 1, before the old 5.
    const auto place = std::partition_point(operands.begin(), operands.end(), [&](const Operand& operand) {
      return operand.word.recordCount < holders;
    });
    const double weight = std::clamp(children[i]->weight, kLeastWeight, kMostWeight);
    operands.insert(place, {{weight, holders, records}, i});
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
  // The words kept are a prefix of the sorted list, so `words[i]` and `operands[i]` still belong
  // together after the resize.
  const size_t worthIt = CountWordsToRank(words, evaluation.infobase.GetRankOptions());
  // Words that are too common to be used for ranking aren't highlighted as hits, either.
  for (size_t i = worthIt; i < operands.size(); ++i) children[operands[i].child]->SetHitCount(0);
  words.resize(worthIt);

  const uint32_t most = std::clamp(maxCount, 1u, kMostRanked);
  const auto isUnread = [](const RankedWord& word) { return !word.records; };
  const auto read = [&](size_t count) {
    for (size_t i = 0; i < count; ++i)
      if (isUnread(words[i])) words[i].records = EvaluateChild(operands[i].child, evaluation, within);
  };
  if (scope.partitions) {
    // Partitions are ranked from the complete sets; the shortcut below applies only to records.
    read(words.size());
    const auto ranges = RankRanges(evaluation, words, *scope.partitions, most);
    result.hits = GetHitsInRanges(words, *ranges);
    result.partitions = ranges;
    SetHitCount(ranges->GetCount());
    return result;
  }

  // The best records usually contain a rare word. So read all records of the rare words, but the common words
  // only in these records. Returns null if that isn't sufficient.
  const auto rankFew = [&]() -> AnySetPtr {
    if (std::ranges::none_of(words, isUnread)) return nullptr;
    const size_t decisive = CountDecisiveWords(evaluation.infobase, words, most);
    read(decisive);
    // If reading the decisive words leaves nothing unread, the shortcut saves nothing.
    if (std::ranges::none_of(words, isUnread)) return nullptr;
    const storage::Set among = UniteRecords({words.data(), decisive});
    // The sets of the common words in `known` are cut down to the candidates. They must stay out
    // of `words`, whose sets have to be complete if the fallback ranks all records.
    std::vector<RankedWord> known = words;
    for (size_t i = decisive; i < words.size(); ++i)
      known[i].records = isUnread(words[i])
                             ? children[operands[i].child]->GetHitSetInRecords(evaluation, among)
                             : MakeHitSet(Intersect(*words[i].records, among));
    return RankCandidates(evaluation, known, most, decisive, among);
  };
  result.hits = rankFew();
  if (!result.hits) {
    // Words that rankFew has already read are skipped.
    read(words.size());
    result.hits = RankRecords(evaluation, words, most);
  }
  SetHitCount(result.hits->GetCount());
  return result;
}

}  // namespace retrieval
