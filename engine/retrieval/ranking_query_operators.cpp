/*
 * Evaluates ranked queries while reading as few hit sets as it can. EvaluateRoot first settles the
 * domain, then counts the operands, sorts them from rare to common and drops those that are too
 * common to rank by. With partitions it reads all remaining words. Otherwise it first tries to
 * rank only the records of the decisive words, and reads everything if that fails. The hit counts
 * that it leaves in the children are what RemoveResultLimit later uses to tell which words took
 * part.
 */
#include "engine/retrieval/ranking_query_operators.h"

#include <algorithm>

#include "engine/retrieval/relevance_ranking.h"

namespace retrieval {

void RankNode::RemoveResultLimit(const RankNode& evaluatedNode) {
  maxCount = UINT32_MAX;
  // Goes backwards so that erasing a child doesn't shift those still to be visited. Children are
  // compared by index, so both nodes must have the same operands in the same order. A hit count of
  // 0 means that the word had no records or was too common.
  for (size_t i = std::min(children.size(), evaluatedNode.children.size()); i-- > 0;) {
    const bool isWord = !dynamic_cast<const DomainNode*>(children[i].get());
    if (isWord && evaluatedNode.children[i]->GetHitCount() == 0) children.erase(children.begin() + i);
  }
}

std::pair<Scope, size_t> RankNode::EvaluateDomain(const Evaluation& evaluation, const Scope& scope) {
  if (children.empty() || !dynamic_cast<const DomainNode*>(children[0].get())) return {scope, 0};
  // Only the records of the scope are replaced by the domain. The partitions stay, and the
  // operands start at index 1.
  return {{EvaluateChild(0, evaluation, scope), scope.partitions}, 1};
}

// Nothing is ranked here and `maxCount` isn't applied: the result is the plain union of the
// operands.
HitSetPtr RankNode::Evaluate(const Evaluation& evaluation, const Scope& scope) {
  const auto [within, first] = EvaluateDomain(evaluation, scope);
  std::vector<HitSetPtr> sets;
  for (size_t i = first; i < children.size(); ++i) sets.push_back(EvaluateChild(i, evaluation, within));
  return MakeHitSet(Union(GetSetPointers(sets), GetHitData()));
}

QueryResult RankNode::EvaluateRoot(const Evaluation& evaluation, const Scope& scope) {
  constexpr double kMinWeight = 1, kMaxWeight = 16384;
  constexpr uint32_t kMaxRanked = UINT16_MAX;
  const auto [within, first] = EvaluateDomain(evaluation, scope);

  // The operands, sorted from rare to common. If several operands are equally rare, the last of them comes
  // first.
  struct Operand {
    RankedWord word;  // its records are null until they have been read
    size_t child;
  };
  std::vector<Operand> operands;
  for (size_t i = first; i < children.size(); ++i) {
    children[i]->ResetHitCount();
    // Without a value, the count can't be had cheaply, so the operand is read at once and its set
    // is kept for the ranking.
    const std::optional<uint32_t> unread = children[i]->CountRecordsWithoutReading(evaluation, within);
    const HitSetPtr records = unread ? nullptr : EvaluateChild(i, evaluation, within);
    const uint32_t recordCount = unread ? *unread : records->GetCount();
    if (unread) children[i]->SetHitCount(recordCount);
    if (recordCount == 0) continue;
    // Finds the first operand that isn't rarer. With counts 3 and 9, a new operand with 9 goes to
    // index 1, before the old 9.
    const auto place = std::partition_point(operands.begin(), operands.end(), [&](const Operand& operand) {
      return operand.word.recordCount < recordCount;
    });
    const double weight = std::clamp(children[i]->weight, kMinWeight, kMaxWeight);
    operands.insert(place, {{weight, recordCount, records}, i});
  }
  QueryResult result;
  if (operands.empty()) {
    result.hits = std::make_shared<const storage::CSmartSet>();
    if (scope.partitions) result.partitions = std::make_shared<const storage::CRangeSet>();
    SetHitCount(0);
    return result;
  }

  std::vector<RankedWord> words;
  // `words[i]` belongs to `operands[i]` from here on. Shortening `words` keeps this true, because
  // only common words at the end are cut off.
  for (const Operand& operand : operands) words.push_back(operand.word);
  const size_t rankedCount = CountWordsToRank(words, evaluation.infobase.GetRankingOptions());
  // Words that are too common to be used for ranking aren't highlighted as hits, either.
  for (size_t i = rankedCount; i < operands.size(); ++i) children[operands[i].child]->SetHitCount(0);
  words.resize(rankedCount);

  // A limit of 0 becomes 1, and the UINT32_MAX set by RemoveResultLimit becomes 65535.
  const uint32_t maxResults = std::clamp(maxCount, 1u, kMaxRanked);
  const auto isUnread = [](const RankedWord& word) { return !word.records; };
  // Skips words that already have their records, so it can be called again with a larger count
  // without reading anything twice.
  const auto read = [&](size_t count) {
    for (size_t i = 0; i < count; ++i)
      if (isUnread(words[i])) words[i].records = EvaluateChild(operands[i].child, evaluation, within);
  };
  if (scope.partitions) {
    read(words.size());
    const auto ranges = RankRanges(evaluation, words, *scope.partitions, maxResults);
    result.hits = GetHitsInRanges(words, *ranges);
    result.partitions = ranges;
    SetHitCount(ranges->GetCount());
    return result;
  }

  // Tries to find the best records without reading all records of the common words. This usually works,
  // because the best records also contain a rare word. If it doesn't work, returns null.
  const auto rankRecordsOfRareWords = [&]() -> AnySetPtr {
    // If all words have been read already, the shortcut can't save anything.
    if (std::ranges::none_of(words, isUnread)) return nullptr;
    const size_t decisive = CountDecisiveWords(evaluation.infobase, words, maxResults);
    read(decisive);
    // Reading the decisive words may have covered the last unread ones. Then ranking all records
    // costs no further reading.
    if (std::ranges::none_of(words, isUnread)) return nullptr;
    const storage::Set candidates = UniteRecordsOfWords({words.data(), decisive});
    // Works on a copy, because the sets of the common words are now cut down to the candidates. If
    // the attempt fails, `words` must still show these words as unread, so that they are read in
    // full.
    std::vector<RankedWord> knownWords = words;
    for (size_t i = decisive; i < words.size(); ++i)
      knownWords[i].records = isUnread(words[i])
                                  ? children[operands[i].child]->GetHitSetInRecords(evaluation, candidates)
                                  : MakeHitSet(Intersect(*words[i].records, candidates));
    return RankCandidates(evaluation, knownWords, maxResults, decisive, candidates);
  };
  result.hits = rankRecordsOfRareWords();
  if (!result.hits) {
    read(words.size());
    result.hits = RankRecords(evaluation, words, maxResults);
  }
  // Counts the results that were returned, not all records that match.
  SetHitCount(result.hits->GetCount());
  return result;
}

}  // namespace retrieval
