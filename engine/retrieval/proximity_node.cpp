#include "engine/retrieval/proximity_node.h"

#include <algorithm>

#include "engine/retrieval/exact_term.h"
#include "engine/retrieval/hit_list.h"
#include "engine/retrieval/multithreaded_text_parsing.h"
#include "engine/retrieval/or_node.h"
#include "engine/retrieval/record_and_heading_sets.h"
#include "engine/storage/record_sets/hit_merger.h"

namespace retrieval {
namespace {

void CollectTerms(const CQueryTreeNode& node, Alternatives& words) {
  if (const auto* term = dynamic_cast<const TermNode*>(&node)) words.push_back(term);
  for (const auto& child : node.children) CollectTerms(*child, words);
}

// Returns the phrase that an operand can also be, such as "UTF 8" for "UTF8". Returns null if there is none.
ProximityNode* FindAlternativeToWord(CQueryTreeNode& operand) {
  auto* const phrase = dynamic_cast<ProximityNode*>(&operand);
  if (phrase && phrase->IsAlternativeToWord()) return phrase;
  if (!dynamic_cast<const OrNode*>(&operand)) return nullptr;
  for (const auto& child : operand.children)
    if (ProximityNode* const found = FindAlternativeToWord(*child)) return found;
  return nullptr;
}

// The positions of an operand's words in a record.
struct FoundWords {
  uint32_t record;  // ordinal of the record
  size_t operand;
  std::vector<uint32_t> places;
};

class PositionFinder final : public engine::ParseInfo {
 public:
  PositionFinder(const engine::ParsedInfobase& infobase, const STAVID& field,
                 const std::vector<Alternatives>& operands)
      : textField_(infobase.textField),
        field_(field),
        operands_(operands),
        found_(operands.size()),
        parser_(this, infobase) {}

  std::vector<FoundWords> Find(const TextBatch& batch) {
    std::vector<FoundWords> all;
    for (uint32_t i = 0; i < batch.texts.size(); ++i) {
      parser_.newRecord();
      parser_.writeRecord(Expand(batch.texts[i]));
      parser_.closeRecord();
      for (size_t operand = 0; operand < found_.size(); ++operand)
        if (!found_[operand].empty()) all.push_back({batch.first + i, operand, std::move(found_[operand])});
      for (auto& places : found_) places.clear();
    }
    return all;
  }

 private:
  void Term(common::Bytes key, const engine::TextPosition& place, uint32_t, const STAVID* field) override {
    if ((field ? *field : textField_) != field_) return;
    const TermKey word = std::string_view(reinterpret_cast<const char*>(key.data()), key.size());
    for (size_t i = 0; i < operands_.size(); ++i) {
      if (!found_[i].empty() && found_[i].back() >= place.word) continue;
      if (std::any_of(operands_[i].begin(), operands_[i].end(),
                      [&](const TermNode* term) { return term->MatchesTerm(word); }))
        found_[i].push_back(place.word);
    }
  }

  const STAVID textField_, field_;
  const std::vector<Alternatives>& operands_;
  std::vector<std::vector<uint32_t>> found_;  // positions of each operand in the current record
  engine::ParseSif parser_;
};

}  // namespace

std::vector<HitSetPtr> ReadPositionsFromTexts(const Evaluation& evaluation, const STAVID& field,
                                              const std::vector<Alternatives>& operands,
                                              const storage::Set& records, storage::HitData hitsToKeep,
                                              bool includesLeftOutText) {
  std::vector<std::unique_ptr<storage::SmartSetWriter>> out;
  for (size_t i = 0; i < operands.size(); ++i)
    out.push_back(std::make_unique<storage::SmartSetWriter>(hitsToKeep));
  size_t wordCount = 0;
  for (const Alternatives& operand : operands) wordCount += operand.size();
  storage::SetCursor record(records);
  ParseTexts(
      evaluation.infobase, records, wordCount,
      [&](engine::ParsedInfobase infobase, const TextBatch& batch) {
        infobase.reportsLeftOutWords = includesLeftOutText;
        return PositionFinder(infobase, field, operands).Find(batch);
      },
      [&](const std::vector<FoundWords>& found) {
        evaluation.RunTimeSliceIfDue();
        for (const FoundWords& words : found) {
          record.SkipToOrdinal(words.record);
          out[words.operand]->Append(record.GetPackedPosition(), static_cast<uint32_t>(words.places.size()),
                                     words.places);
        }
      });
  std::vector<HitSetPtr> sets;
  for (const auto& words : out) sets.push_back(MakeHitSet(words->Finish()));
  return sets;
}

HitSetPtr GetTagPositions(QueryBackend& infobase, std::string_view tag) {
  return infobase.GetTerm(infobase.GetParserContext().tagField, tag, {.offsets = true});
}

FieldBoundarySets::FieldBoundarySets(QueryBackend& infobase, const STAVID& field)
    : begins_(GetTagPositions(infobase, engine::ParseSif::GetFieldBeginTag(field))),
      ends_(GetTagPositions(infobase, engine::ParseSif::GetFieldEndTag(field))),
      marks_{*begins_, *ends_} {}

storage::CSmartSet FindInField(QueryBackend& infobase, const Item& field, storage::SmartSets operands,
                               storage::HitData hitsToKeep) {
  return FindWordsInField(operands, FieldBoundarySets(infobase, field.id).Get(), hitsToKeep);
}

HitSetPtr FindInField(QueryBackend& infobase, const Item& item, HitSetPtr operand) {
  if (!item.HasFieldTags()) return operand;
  const storage::CSmartSet* set = operand.get();
  return MakeHitSet(FindInField(infobase, item, {&set, 1}, set->GetHitData()));
}

HitSetPtr ProximityNode::Evaluate(const Evaluation& evaluation, const Scope& scope) {
  // `GetSeparateWords` needs all records of each word.
  std::vector<HitSetPtr> sets = IsAlternativeToWord() && NeedsPositions()
                                    ? EvaluateChildren(evaluation, scope)
                                    : EvaluateForIntersection(evaluation, scope);
  if (item.positionSource == PositionSource::kUnknown)
    return EvaluateByReadingTexts(evaluation, std::move(sets));
  storage::CSmartSet found = Find(evaluation.infobase, sets, GetHitData());
  const std::vector<HitSetPtr> words = GetSeparateWords(evaluation, scope, sets);
  if (words.empty()) return MakeHitSet(std::move(found));
  const storage::CSmartSet more = Find(evaluation.infobase, words, GetHitData());
  const storage::CSmartSet* const both[] = {&found, &more};
  return MakeHitSet(Union(both, GetHitData()));
}

// A phrase has room for only one word per operand. Therefore, a phrase such as "new UTF8 text" is also
// searched for as "new UTF 8 text".
std::vector<HitSetPtr> ProximityNode::GetSeparateWords(const Evaluation& evaluation, const Scope& scope,
                                                       const std::vector<HitSetPtr>& operands) const {
  std::vector<HitSetPtr> words;
  if (!IsPhrase()) return words;
  for (size_t i = 0; i < operands.size(); ++i) {
    if (ProximityNode* const separate = FindAlternativeToWord(*children[i])) {
      for (HitSetPtr& word : separate->EvaluateChildren(evaluation, scope)) words.push_back(std::move(word));
    } else {
      words.push_back(operands[i]);
    }
  }
  if (words.size() == operands.size()) words.clear();
  return words;
}

storage::CSmartSet ProximityNode::Find(QueryBackend& infobase, const std::vector<HitSetPtr>& sets,
                                       storage::HitData hitsToKeep) const {
  if (!item.HasFieldTags()) return FindProximityMatches(infobase, GetSetPointers(sets), hitsToKeep, nullptr);
  const FieldBoundarySets field(infobase, item.id);
  return FindProximityMatches(infobase, GetSetPointers(sets), hitsToKeep, &field.Get());
}

// Called if the index doesn't contain the word positions for the field. Reads these positions from the texts
// of the records that contain all operands.
HitSetPtr ProximityNode::EvaluateByReadingTexts(const Evaluation& evaluation,
                                                std::vector<HitSetPtr> sets) const {
  QueryBackend& infobase = evaluation.infobase;
  std::vector<const storage::Set*> recordSets;
  for (const HitSetPtr& set : sets) recordSets.push_back(set.get());
  const SetPtr recordsWithField = infobase.FieldSetGet(item.id);
  recordSets.push_back(recordsWithField.get());
  storage::Set candidates = Intersection(std::move(recordSets));
  if (candidates.Empty()) return nullptr;

  std::vector<Alternatives> operands(children.size());
  for (size_t i = 0; i < children.size(); ++i) CollectTerms(*children[i], operands[i]);
  candidates = FindMatchesInTexts(evaluation, operands, std::move(candidates));

  const storage::HitData hitsToRead{GetHitData().frequencies, true};
  return MakeHitSet(Find(
      infobase, ReadPositionsFromTexts(evaluation, item.id, operands, candidates, hitsToRead), GetHitData()));
}

// Uses the index of the built-in text field to reduce the number of texts that must be read. This index
// usually also contains the words of other fields, and may contain their positions. If these positions show
// that the words of the query aren't near each other in a record, the record is skipped. Records in which the
// index may lack some words are always read.
storage::Set ProximityNode::FindMatchesInTexts(const Evaluation& evaluation,
                                               const std::vector<Alternatives>& operands,
                                               storage::Set candidates) const {
  constexpr uint32_t kFew = 100;
  QueryBackend& infobase = evaluation.infobase;
  const STAVID textField = infobase.GetTextField();
  const std::optional<Item> text = infobase.GetItem(textField);
  const bool areInText = text && ArePositionsInTextField(item.definition, text->definition);
  if (candidates.GetCount() <= kFew || !areInText) return candidates;

  std::vector<HitSetPtr> words;
  for (const Alternatives& operand : operands) {
    std::vector<HitSetPtr> sets;
    for (const TermNode* term : operand) {
      if (!dynamic_cast<const ExactTerm*>(term)) return candidates;
      sets.push_back(term->LookUpTerm(evaluation, textField, {.offsets = true}));
    }
    words.push_back(sets.size() == 1 ? sets[0] : MakeHitSet(Union(GetSetPointers(sets), {.offsets = true})));
  }
  return Union(Intersection(candidates, Find(infobase, words, {})),
               Intersection(candidates, GetRecordsWithFieldsNotInTextField(infobase)));
}

// Adds the item to the list, but not the words of this operator, because they are hits only at certain
// positions. Inside items that aren't in the list, these positions would be ignored.
void ProximityNode::BuildHitTermList(CHitList& list) const {
  if (item.HasFieldTags())
    list.GetTextNode();
  else
    list.GetOrAddNode(item);
}

}  // namespace retrieval
