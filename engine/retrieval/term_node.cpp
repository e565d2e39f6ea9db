/*
 * Evaluates query terms, either from the index or, if the positions of an item must come from the
 * texts, in two steps. In the second case Evaluate only narrows down the candidate records, and
 * AddMissingPositions later reads the texts of those that the other operands also allow.
 * CombineHitsOfMatchingTerms serves terms that match many index entries and keeps the united set
 * in the infobase's cache. The key functions at the end compare index keys and write them into
 * cache keys.
 */
#include "engine/retrieval/term_node.h"

#include "engine/retrieval/hit_list.h"
#include "engine/retrieval/proximity_node.h"
#include "engine/retrieval/record_and_heading_sets.h"
#include "engine/retrieval/set_union.h"

namespace retrieval {
namespace {

constexpr int kFoundSets = 1;  // kind of set; distinguishes these cache keys from others

}  // namespace

HitSetPtr LeafNode::GetCachedOrFind(const Evaluation& evaluation, const std::string& key,
                                    const std::function<HitSetPtr()>& findRecords) {
  if (!evaluation.isCached) return findRecords();
  using Key = storage::SetKeyOf<kFoundSets, std::string>;
  storage::CSetCache& cache = evaluation.infobase.GetSetCache();
  // The cast below isn't checked, so only a CSmartSet may be stored under a key of this kind.
  if (const AnySetPtr cached = cache.Find(Key(key)))
    return std::static_pointer_cast<const storage::CSmartSet>(cached);
  HitSetPtr found = findRecords();
  cache.Add(std::make_unique<Key>(key), found);
  return found;
}

HitSetPtr TermNode::Evaluate(const Evaluation& evaluation, const Scope&) {
  if (item.positionSource != PositionSource::kTexts) return LookUpTerm(evaluation, item.id, GetHitData());
  QueryBackend& infobase = evaluation.infobase;
  const STAVID text = infobase.GetTextField();
  storage::Set records = *infobase.FieldSetGet(item.id);
  // The text field can't rule out these records, because they have fields whose words it lacks.
  // They are set aside before the narrowing and added again at the end: if records 1, 2 and 3 have
  // the item, 3 is incomplete and the word is only in 1, the result is 1 and 3.
  const storage::Set incomplete = Intersection(records, GetRecordsWithFieldsNotInTextField(infobase));
  // Known words are looked up one by one, and a record must have them all. Without them, the term
  // itself is looked up if the text field has the item's words. Otherwise all records with the
  // item remain candidates.
  if (const std::optional<std::vector<std::string>> words = GetWords()) {
    for (const std::string& word : *words) {
      const std::vector<uint8_t> key = infobase.GetLanguageInfo().MakeSortKey(word);
      const std::string_view plain(reinterpret_cast<const char*>(key.data()), key.size());
      records = Intersection(records, *infobase.GetTerm(text, plain, {}));
    }
  } else if (AreWordsInTextField(item.definition)) {
    records = Intersection(records, *LookUpTerm(evaluation, text, {}));
  }
  return MakeHitSet(storage::CSmartSet(Union(records, incomplete)));
}

HitSetPtr TermNode::AddMissingPositions(const Evaluation& evaluation, HitSetPtr set,
                                        const std::vector<HitSetPtr>& others) const {
  if (item.positionSource != PositionSource::kTexts) return set;
  // Reading texts is slow, so only records that are in this set and in all the others are read.
  std::vector<const storage::Set*> recordSets{set.get()};
  for (const HitSetPtr& other : others) recordSets.push_back(other.get());
  const STAVID field = AreWordsInTextField(item.definition) ? evaluation.infobase.GetTextField() : item.id;
  return ReadPositionsFromTexts(evaluation, field, {{this}}, Intersection(std::move(recordSets)),
                                GetHitData(), true)[0];
}

void TermNode::BuildHitTermList(CHitList& list) const {
  CHitListNode& node = list.GetOrAddNode(item);
  if (!node.isWhole) node.terms.push_back(this);
}

std::string TermNode::GetParameter() const {
  return GetNameParameter();
}

// The cache key contains neither `firstKey` nor `chooseAction`. WriteOwnIdentity must therefore
// write everything that they depend on, or different terms would get each other's records.
HitSetPtr TermNode::CombineHitsOfMatchingTerms(
    const Evaluation& evaluation, const STAVID& field, const TermKey& firstKey, storage::HitData hitsToLoad,
    const std::function<ScanAction(const TermKey& key)>& chooseAction) const {
  common::ByteWriter key;
  Append(key, field, hitsToLoad);
  WriteOwnIdentity(key);
  return GetCachedOrFind(evaluation, {key.Get().begin(), key.Get().end()}, [&] {
    QueryBackend& infobase = evaluation.infobase;
    SetUnion all(infobase.FieldSetGet(infobase.GetTextField()), hitsToLoad);
    infobase.ScanTerms(field, firstKey, [&](const QueryBackend::FoundTerm& term) {
      evaluation.RunTimeSliceIfDue();
      const ScanAction next = chooseAction(term.GetKey());
      if (next == ScanAction::kInclude) all.Add(term.GetSet(hitsToLoad));
      return next != ScanAction::kStop;
    });
    return MakeHitSet(all.FinishUnion());
  });
}

// The result refers to the data of `key`, which must outlive it.
TermKey GetKeyView(const OwnedKey& key) {
  return std::visit([](const auto& value) { return TermKey(value); }, key);
}

bool IsLess(const TermKey& a, const TermKey& b) {
  if (const auto* bytes = std::get_if<common::Bytes>(&a))
    return engine::LanguageInfo::Compare(*bytes, std::get<common::Bytes>(b)) < 0;
  return std::visit(
      [&](const auto& value) {
        using Value = std::remove_cvref_t<decltype(value)>;
        // Never reached, because byte keys have returned above, but std::visit needs the function
        // to compile for each type.
        if constexpr (std::is_same_v<Value, common::Bytes>) {
          return false;
        } else {
          return value < std::get<Value>(b);
        }
      },
      a);
}

// The type comes first, so that equal bytes of different types stay distinct. Data of variable
// size is preceded by its length; otherwise "ab" followed by "c" would look like "a" followed by
// "bc".
void Append(common::ByteWriter& out, const TermKey& key) {
  out.WriteU8(static_cast<uint8_t>(key.index()));
  std::visit(
      [&](const auto& value) {
        if constexpr (std::is_arithmetic_v<std::remove_cvref_t<decltype(value)>>) {
          const auto* bytes = reinterpret_cast<const uint8_t*>(&value);
          out.Append(common::Bytes(bytes, sizeof value));
        } else {
          out.WriteU32(static_cast<uint32_t>(value.size()));
          out.Append(value);
        }
      },
      key);
}

}  // namespace retrieval
