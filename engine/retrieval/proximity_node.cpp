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

// An operand consists of single words and of phrases, such as "UTF 8" for "UTF8".
struct OperandParts {
  explicit OperandParts(CQueryTreeNode& operand) { Collect(operand); }

  Alternatives words;
  std::vector<ProximityNode*> phrases;

 private:
  void Collect(CQueryTreeNode& node) {
    if (const auto* word = dynamic_cast<const TermNode*>(&node)) return words.push_back(word);
    if (auto* phrase = dynamic_cast<ProximityNode*>(&node)) return phrases.push_back(phrase);
    for (const auto& child : node.children) Collect(*child);
  }
};

// Reports whether an operand can be found by the positions of its words alone. This isn't possible with
// operators such as "and" or "not", which need exact results.
bool HasOnlyWordsAndPhrases(const CQueryTreeNode& operand, const STAVID& field) {
  if (dynamic_cast<const TermNode*>(&operand)) return true;
  const bool isPhrase = dynamic_cast<const ProximityNode*>(&operand) && operand.item.id == field;
  return (isPhrase || dynamic_cast<const OrNode*>(&operand)) &&
         std::ranges::all_of(operand.children,
                             [&](const auto& child) { return HasOnlyWordsAndPhrases(*child, field); });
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
  if (item.positionSource == PositionSource::kUnknown) return EvaluateByReadingTexts(evaluation, scope);
  const std::vector<HitSetPtr> operands = EvaluateForIntersection(evaluation, scope);
  wordings_ = GetWordings(evaluation.infobase, operands);
  HitSetPtr found = Find(evaluation.infobase, wordings_, GetHitData());
  // The wordings of phrases inside an "and" are also found in records that the "and" doesn't match.
  for (size_t i = 0; i < children.size(); ++i)
    if (!HasOnlyWordsAndPhrases(*children[i], item.id)) found = MakeHitSet(Intersect(*found, *operands[i]));
  return found;
}

// A phrase has room for only one word per operand. If an operand can also be several words, such as "UTF 8"
// for "UTF8", these words become operands of the phrase.
std::vector<ProximityNode::Wording> ProximityNode::GetWordings(QueryBackend& infobase,
                                                               const std::vector<HitSetPtr>& operands) const {
  constexpr size_t kFewWordings = 16, kMaxWordings = 1000;
  std::vector<Wording> wordings{{}};
  for (size_t i = 0; i < operands.size(); ++i) {
    std::vector<Wording> alternatives{{operands[i]}};
    if (IsPhrase())
      for (const ProximityNode* phrase : OperandParts(*children[i]).phrases)
        if (phrase->IsPhrase())
          alternatives.insert(alternatives.end(), phrase->wordings_.begin(), phrase->wordings_.end());
    std::vector<Wording> longer;
    for (const Wording& alternative : alternatives) {
      for (const Wording& wording : wordings) {
        if (longer.size() == kMaxWordings) break;
        longer.push_back(wording);
        longer.back().insert(longer.back().end(), alternative.begin(), alternative.end());
      }
    }
    wordings = std::move(longer);
    if (wordings.size() > kFewWordings) Find(infobase, wordings, {});  // keep only beginnings that occur
  }
  return wordings;
}

HitSetPtr ProximityNode::Find(QueryBackend& infobase, std::vector<Wording>& wordings,
                              storage::HitData hitsToKeep) const {
  std::optional<FieldBoundarySets> field;
  if (item.HasFieldTags()) field.emplace(infobase, item.id);
  std::vector<HitSetPtr> found;
  std::erase_if(wordings, [&](const Wording& wording) {
    found.push_back(MakeHitSet(FindProximityMatches(infobase, GetSetPointers(wording), hitsToKeep,
                                                    field ? &field->Get() : nullptr)));
    const bool isMissing = found.back()->Empty();
    if (isMissing) found.pop_back();
    return isMissing;
  });
  return found.size() == 1 ? found[0] : MakeHitSet(Union(GetSetPointers(found), hitsToKeep));
}

// Called if the index doesn't contain the word positions for the field. Reads these positions from the texts
// of the records that contain all operands. In a large infobase, phrases inside this one don't read any texts
// themselves, and their hits aren't counted.
HitSetPtr ProximityNode::EvaluateByReadingTexts(const Evaluation& evaluation, const Scope& scope) {
  constexpr uint32_t kManyTexts = 10000;
  struct Inexact {
    std::vector<CQueryTreeNode*> nodes;
    ~Inexact() {
      for (CQueryTreeNode* node : nodes) node->ResetHitCount(), node->FreeSets();
    }
  } inexact;
  QueryBackend& infobase = evaluation.infobase;
  const bool isLarge = infobase.GetUniverseSet()->GetCount() > kManyTexts;
  for (const auto& child : children)
    if (SetFindsCandidates(*child, isLarge && HasOnlyWordsAndPhrases(*child, item.id)))
      inexact.nodes.push_back(child.get());

  const std::vector<HitSetPtr> operands = EvaluateForIntersection(evaluation, scope);
  std::vector<const storage::Set*> recordSets;
  for (const HitSetPtr& set : operands) recordSets.push_back(set.get());
  const SetPtr recordsWithField = infobase.FieldSetGet(item.id);
  recordSets.push_back(recordsWithField.get());
  storage::Set candidates = Intersection(std::move(recordSets));
  if (findsCandidates_) return MakeHitSet(storage::CSmartSet(std::move(candidates)));
  candidates = FindMatchesInTextIndex(evaluation, std::move(candidates));

  std::vector<Alternatives> words;
  FindAtPositions(infobase, {}, [&](const Alternatives& operand) {
    words.push_back(operand);
    return MakeHitSet({});
  });
  const std::vector<HitSetPtr> sets =
      ReadPositionsFromTexts(evaluation, item.id, words, candidates, {GetHitData().frequencies, true});
  const HitSetPtr found = FindAtPositions(
      infobase, GetHitData(), [next = sets.begin()](const Alternatives&) mutable { return *next++; });
  // Exact phrases inside an "and" are also found in records that the "and" doesn't match.
  return MakeHitSet(Intersect(*found, candidates));
}

// Determines whether the phrases in an operand, and those inside them, only find candidates. Returns whether
// there are such phrases.
bool ProximityNode::SetFindsCandidates(CQueryTreeNode& operand, bool findsCandidates) {
  auto* phrase = dynamic_cast<ProximityNode*>(&operand);
  if (phrase) phrase->findsCandidates_ = findsCandidates;
  bool any = phrase && findsCandidates;
  for (const auto& child : operand.children) any |= SetFindsCandidates(*child, findsCandidates);
  return any;
}

// Searches for the phrase at positions that don't come from the field's index. `getPositions` returns those
// of the single words of an operand.
HitSetPtr ProximityNode::FindAtPositions(QueryBackend& infobase, storage::HitData hitsToKeep,
                                         const PositionGetter& getPositions) {
  const storage::HitData hits{hitsToKeep.frequencies, true};
  std::vector<HitSetPtr> operands;
  for (const auto& child : children) {
    const OperandParts parts(*child);
    std::vector<HitSetPtr> sets{getPositions(parts.words)};
    for (ProximityNode* phrase : parts.phrases)
      sets.push_back(phrase->findsCandidates_ ? phrase->FindAtPositions(infobase, hits, getPositions)
                                              : phrase->GetSet());
    operands.push_back(sets.size() == 1 ? sets[0] : MakeHitSet(UnionOfWords(GetSetPointers(sets), hits)));
  }
  wordings_ = GetWordings(infobase, operands);
  return Find(infobase, wordings_, hitsToKeep);
}

// Uses the index of the built-in text field to reduce the number of texts that must be read. This index
// usually also contains the words of other fields, and may contain their positions. If these positions show
// that the words of the query aren't near each other in a record, the record is skipped. Records in which the
// index may lack some words are always read.
storage::Set ProximityNode::FindMatchesInTextIndex(const Evaluation& evaluation, storage::Set candidates) {
  constexpr uint32_t kFew = 100;
  QueryBackend& infobase = evaluation.infobase;
  const STAVID textField = infobase.GetTextField();
  const std::optional<Item> text = infobase.GetItem(textField);
  const bool areInText = text && ArePositionsInTextField(item.definition, text->definition);
  if (candidates.GetCount() <= kFew || !areInText) return candidates;

  bool areWordsKnown = true;
  const HitSetPtr found = FindAtPositions(infobase, {}, [&](const Alternatives& operand) {
    std::vector<HitSetPtr> sets;
    for (const TermNode* term : operand) {
      areWordsKnown &= dynamic_cast<const ExactTerm*>(term) != nullptr;
      if (areWordsKnown) sets.push_back(term->LookUpTerm(evaluation, textField, {.offsets = true}));
    }
    return MakeHitSet(Union(GetSetPointers(sets), {.offsets = true}));
  });
  if (!areWordsKnown) return candidates;
  return Union(Intersection(candidates, *found),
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
