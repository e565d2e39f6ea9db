/*
 * Turns the calls of the text parser into terms of a batch, each in the group for its kind and
 * field. Fields and levels become container terms. The calls end in `Term` or the virtual
 * `AddTerm`, where the derived classes differ: one adds the term to the current record, so the
 * batch must have begun a record before, and the other only makes sure that the batch has an entry
 * for the term.
 */
#include "engine/index/record_term_collectors.h"

#include "engine/storage/database_items/item_types.h"

namespace engine {

using common::Bytes;

namespace {

Bytes AsBytes(const std::string& value) {
  return {reinterpret_cast<const uint8_t*>(value.data()), value.size()};
}

}  // namespace

TermParseInfo::TermParseInfo(TermBatch& batch, const STAVID& textField)
    : batch_(batch),
      containers_(batch.GetGroup(TermKind::kContainer, {})),
      textWords_(batch.GetGroup(TermKind::kText, textField)),
      textField_(textField),
      textContainer_(MakeIdValue(storage::NextId(textField))),
      lastField_(textField),
      lastWords_(textWords_) {}

// Remembers the group of the last field, so that the batch has to look it up only when the field
// changes.
TermBatch::Group TermParseInfo::GetWordGroup(const STAVID* field) {
  if (!field) return textWords_;
  if (*field != lastField_) {
    lastField_ = *field;
    lastWords_ = batch_.GetGroup(TermKind::kText, *field);
  }
  return lastWords_;
}

// The set of all records that contain an item is stored under the ID that follows the item's own ID.
void TermParseInfo::AddContainerTerm(const STAVID& itemId) {
  if (itemId == textField_) return AddTerm(containers_, AsBytes(textContainer_));
  AddTerm(containers_, AsBytes(MakeIdValue(storage::NextId(itemId))));
}

void TermParseInfo::AddTerm(TermKind kind, const STAVID& field, const std::string& value) {
  AddTerm(batch_.GetGroup(kind, field), AsBytes(value));
}

void TermParseInfo::Field(const STAVID& field, uint32_t) {
  AddContainerTerm(field);
}
void TermParseInfo::Long(int32_t value, const TextPosition&, uint32_t, const STAVID& field) {
  AddTerm(TermKind::kLong, field, MakeLongValue(value));
}
void TermParseInfo::Double(double value, const TextPosition&, uint32_t, const STAVID& field) {
  AddTerm(TermKind::kDouble, field, MakeDoubleValue(value));
}
void TermParseInfo::User(Bytes value, const TextPosition&, uint32_t, const STAVID& field) {
  // Values that agree in their first `kMaxUserValue` bytes become the same term.
  AddTerm(batch_.GetGroup(TermKind::kUser, field), value.first(std::min(value.size(), kMaxUserValue)));
}

void ParseSingleRecord::Reset(const STAVID& level) {
  if (!IsNone(level)) AddContainerTerm(level);
}

void ParseSingleRecord::Term(Bytes key, const TextPosition& position, uint32_t flags, const STAVID* field) {
  const Group group = GetWordGroup(field);
  // A word without a position is passed on with 0 and still counts for the frequency. With
  // `kFieldHasTags`, only the number of records is kept.
  if (flags & kFieldHasTags)
    batch_.AddTermWithoutPositions(group, key, flags & kSameKey);
  else
    batch_.AddWord(group, key, flags & kHasPosition ? position.word : 0, flags & kSameKey);
}

void ParseRecordForDelete::Term(Bytes key, const TextPosition&, uint32_t, const STAVID* field) {
  batch_.AddTermWithoutRecord(GetWordGroup(field), key);
}

}  // namespace engine
