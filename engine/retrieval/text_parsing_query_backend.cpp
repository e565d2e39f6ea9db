/*
 * Builds a small index in memory from the texts of single records and answers lookups from it. Add
 * notes the current record and the built-in text field, then runs the parser, which calls back
 * into Field, Term, Long and Double. These fill two maps: the records for each item, and the
 * positions of each term by field, key and record. The lookup functions read the same maps, so
 * they find just the records that were added before.
 */
#include "engine/retrieval/text_parsing_query_backend.h"

#include "engine/storage/record_sets/hit_merger.h"

namespace retrieval {
namespace {

// Views of text and bytes refer to memory of the caller, so the map needs keys that own their
// contents. The type of the value is preserved, because IsBefore sorts by it first.
OwnedKey CopyKey(const TermKey& key) {
  if (const auto* text = std::get_if<std::string_view>(&key)) return std::string(*text);
  if (const auto* bytes = std::get_if<common::Bytes>(&key))
    return std::vector<uint8_t>(bytes->begin(), bytes->end());
  if (const auto* number = std::get_if<int32_t>(&key)) return *number;
  return std::get<double>(key);
}

}  // namespace

// Refers to an entry of the map without copying it. Scan creates it as a temporary for each call
// of the visitor, so a visitor must not keep a reference to it.
struct ParsedTerms::Found final : QueryBackend::FoundTerm {
  explicit Found(const Terms::value_type& term) : term(term) {}
  TermKey GetKey() const override { return GetKeyView(term.first); }
  HitSetPtr GetSet(storage::HitData hitsToLoad) const override { return term.second.GetSet(hitsToLoad); }
  const Terms::value_type& term;
};

HitSetPtr ParsedTerms::TermPositions::GetSet(storage::HitData hitsToLoad) const {
  // Offsets are dropped from the request if no occurrence of the term was indexed with a position.
  hitsToLoad.offsets &= areIndexed;
  storage::SmartSetWriter out(hitsToLoad);
  // The map yields the records in ascending order. A record with the word at positions 3 and 8 is
  // appended with the count 2 and both positions.
  for (const auto& [record, places] : records)
    out.Append(storage::PackedPosition(record), static_cast<uint32_t>(places.size()), places);
  return MakeHitSet(out.Finish());
}

uint32_t ParsedTerms::Add(const engine::ParsedInfobase& infobase, const storage::CTumbler& record,
                          common::Bytes text) {
  // Both members must be set before parsing, because the callbacks read them to file what they
  // receive.
  textField_ = infobase.textField;
  record_ = record;
  engine::ParseSif parser(this, infobase);
  parser.newRecord();
  parser.writeRecord(text);
  return parser.closeRecord();
}

SetPtr ParsedTerms::GetRecordsWithItem(const STAVID& item) const {
  const auto found = recordsByItem_.find(item);
  // An unknown item yields an empty set, not a null pointer. Otherwise, the result is a copy that
  // later calls of Add don't change.
  return std::make_shared<const storage::Set>(found == recordsByItem_.end() ? storage::Set() : found->second);
}

HitSetPtr ParsedTerms::GetTerm(const STAVID& field, const TermKey& key, storage::HitData hitsToLoad) const {
  const auto terms = terms_.find(field);
  if (terms == terms_.end()) return MakeHitSet({});
  const auto found = terms->second.find(CopyKey(key));
  return found == terms->second.end() ? MakeHitSet({}) : found->second.GetSet(hitsToLoad);
}

void ParsedTerms::Scan(const STAVID& field, const TermKey& firstKey,
                       const std::function<bool(const QueryBackend::FoundTerm&)>& visitTerm) const {
  const auto terms = terms_.find(field);
  if (terms == terms_.end()) return;
  // The scan ends at the first key of another type. As keys are sorted by type first, a scan that
  // starts at a word can't run on into numbers.
  for (auto at = terms->second.lower_bound(CopyKey(firstKey)); at != terms->second.end(); ++at)
    if (at->first.index() != firstKey.index() || !visitTerm(Found(*at))) return;
}

void ParsedTerms::Field(const STAVID& field, uint32_t) {
  recordsByItem_[field].Add(record_);
}

void ParsedTerms::Term(common::Bytes key, const engine::TextPosition& position, uint32_t flags,
                       const STAVID* field) {
  if (flags & engine::kFieldHasTags) return;  // for words in fields with tags, the index only counts records
  // Words that come without a field belong to the built-in text field.
  AddTerm(field ? *field : textField_, std::string(key.begin(), key.end()), position, flags);
}
void ParsedTerms::Long(int32_t value, const engine::TextPosition& position, uint32_t flags,
                       const STAVID& field) {
  AddTerm(field, value, position, flags);
}
void ParsedTerms::Double(double value, const engine::TextPosition& position, uint32_t flags,
                         const STAVID& field) {
  AddTerm(field, value, position, flags);
}

void ParsedTerms::AddTerm(const STAVID& field, const OwnedKey& key, const engine::TextPosition& position,
                          uint32_t flags) {
  TermPositions& places = terms_[field][key];
  // One occurrence with a position is enough to set this for the term in all records.
  places.areIndexed |= (flags & engine::kHasPosition) != 0;
  std::vector<uint32_t>& words = places.records[record_];
  // Keeps the positions strictly ascending, so a word that is reported twice at one position
  // counts once: 4, 4, 7 is stored as 4, 7.
  if (words.empty() || words.back() < position.word) words.push_back(position.word);
}

}  // namespace retrieval
