/*
 * Turns what the parser reports about a text into terms of a batch. Fields, levels, numbers and
 * users become a group and a value, and the subclass decides how the batch takes them. Words go to
 * the batch directly, with a group from `GetWordGroup`. A text that comes in adds its words with
 * their places, while one that leaves only has them mentioned.
 */
#include "engine/index/text_terms.h"

#include "engine/storage/items/item_kinds.h"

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

// `lastField_` and `lastWords_` must change together. They start as the text field and its group,
// so the pair is valid from the first call.
TermBatch::Group TermParseInfo::GetWordGroup(const STAVID* field) {
  if (!field) return textWords_;
  if (*field != lastField_) {
    lastField_ = *field;
    lastWords_ = batch_.GetGroup(TermKind::kText, *field);
  }
  return lastWords_;
}

// The set of whoever has this ID is kept under the next one.
void TermParseInfo::TakeContainer(const STAVID& owner) {
  // The text field's value was built in the constructor. Any other value is a temporary string
  // that lives only until the call ends.
  if (owner == textField_) return Take(containers_, AsBytes(textContainer_));
  Take(containers_, AsBytes(MakeIdValue(storage::NextId(owner))));
}

void TermParseInfo::Take(TermKind kind, const STAVID& field, const std::string& value) {
  Take(batch_.GetGroup(kind, field), AsBytes(value));
}

void TermParseInfo::Field(const STAVID& field, uint32_t) {
  TakeContainer(field);
}
void TermParseInfo::Long(int32_t value, const TextPlace&, uint32_t, const STAVID& field) {
  Take(TermKind::kLong, field, MakeLongValue(value));
}
void TermParseInfo::Double(double value, const TextPlace&, uint32_t, const STAVID& field) {
  Take(TermKind::kDouble, field, MakeDoubleValue(value));
}
void TermParseInfo::User(Bytes value, const TextPlace&, uint32_t, const STAVID& field) {
  // Users that agree in their first `kMaxUserValue` bytes share one term.
  Take(batch_.GetGroup(TermKind::kUser, field), value.first(std::min(value.size(), kMaxUserValue)));
}

void ParseSingleRecord::Reset(const STAVID& level) {
  if (!IsNone(level)) TakeContainer(level);
}

void ParseSingleRecord::Term(Bytes key, const TextPlace& place, uint32_t flags, const STAVID* field) {
  const Group group = GetWordGroup(field);
  // Such words are added without a place. Others get place 0 if the parser gave none.
  if (flags & kFieldHasTags)
    batch_.AddCounted(group, key, flags & kSameKey);
  else
    batch_.AddWord(group, key, flags & kHasPosition ? place.word : 0, flags & kSameKey);
}

void ParseRecordForDelete::Term(Bytes key, const TextPlace&, uint32_t, const STAVID* field) {
  batch_.Mention(GetWordGroup(field), key);
}

}  // namespace engine
