/*
 * Fills a sort key while the text of a record is parsed. Read passes the text to parser_, which
 * calls back with the start and end of fields, their words and their values. What a part still
 * needs reaches the key through Fill, which also lowers missing_, and at 0 IsFinished tells the
 * parser so. This state outlives a Read, so several records can contribute to one key until
 * TakeKey resets it.
 */
#include "engine/retrieval/sort_keys.h"

#include <algorithm>
#include <bit>

namespace retrieval {
namespace {

constexpr char kNoValue = 2;

template <class Number>
std::string HighestFirst(Number number) {
  std::string bytes;
  for (size_t shift = sizeof number * 8; shift > 0; shift -= 8)
    bytes += static_cast<char>(number >> (shift - 8));
  return bytes;
}

}  // namespace

size_t SortField::GetKeyWidth() const {
  constexpr size_t kText = 257, kLong = 5, kDouble = 9, kOther = 1;
  return type == engine::kTextType     ? kText
         : type == engine::kDoubleType ? kDouble
         : type <= engine::kTimeType   ? kLong
                                       : kOther;
}

SortParseInfo::SortParseInfo(const engine::ParsedInfobase& infobase, const std::vector<SortField>& fields)
    : parser_(this, infobase) {
  size_t width = 0;
  for (const SortField& field : fields) {
    // Keeps a pointer to the caller's field, so the vector must outlive this object and must not
    // be changed.
    parts_.push_back({&field, width});
    width += field.GetKeyWidth();
  }
  key_.resize(width);
  Clear();
}

void SortParseInfo::Clear() {
  std::fill(key_.begin(), key_.end(), '\0');
  missing_ = parts_.size();
  for (Part& part : parts_) {
    part.isFilled = false;
    part.words.clear();
    part.lastWord = 0;
    key_[part.offset] = kNoValue;
  }
}

std::string SortParseInfo::TakeKey() {
  std::string key = key_;
  Clear();
  return key;
}

void SortParseInfo::Read(common::Bytes text) {
  parser_.newRecord();
  parser_.writeRecord(text);
  parser_.closeRecord();
}

void SortParseInfo::Field(const STAVID& field, uint32_t wordNumber) {
  for (Part& part : parts_)
    if (part.field->field == field) part.begin = wordNumber;
}

// Completes a text that was too short for Term to fill the part. If the occurrence had too few
// words, `words` is still empty and a later occurrence can supply the value.
void SortParseInfo::FieldEnd(const STAVID& field, uint32_t) {
  for (Part& part : parts_)
    if (part.field->field == field && !part.isFilled && !part.words.empty()) Fill(part, part.words);
}

void SortParseInfo::Term(common::Bytes key, const engine::TextPosition& position, uint32_t,
                         const STAVID* field) {
  if (!field) return;
  for (Part& part : parts_) {
    // The parser can report the parts of a word after the whole word, and the value of a field after its
    // words.
    if (!part.Needs(*field, position.word) || position.word <= part.lastWord) continue;
    if (!part.words.empty()) part.words += '\0';
    part.words.append(key.begin(), key.end());
    // A word at position 5 that counts as 3 words sets this to 7, so reports of its parts at 5 to
    // 7 are skipped.
    part.lastWord = position.word + std::max(position.wordCount, 1u) - 1;
    if (part.words.size() >= part.field->GetKeyWidth()) Fill(part, part.words);
  }
}

void SortParseInfo::Long(int32_t value, const engine::TextPosition& position, uint32_t, const STAVID& field) {
  // Flipping the sign bit puts negative numbers first: -1 becomes 7F FF FF FF and 0 becomes 80 00
  // 00 00.
  UpdateKey(field, position.word, HighestFirst(static_cast<uint32_t>(value) ^ 0x80000000));
}

void SortParseInfo::Double(double value, const engine::TextPosition& position, uint32_t,
                           const STAVID& field) {
  const auto bits = std::bit_cast<uint64_t>(value);
  constexpr uint64_t kSign = uint64_t{1} << 63;
  // A negative number with a larger magnitude must come earlier, so all its bits are inverted.
  // Other numbers only get the sign bit, which puts them behind the negative ones.
  UpdateKey(field, position.word, HighestFirst(bits & kSign ? ~bits : bits | kSign));
}

void SortParseInfo::UpdateKey(const STAVID& field, uint32_t word, std::string_view value) {
  for (Part& part : parts_)
    if (part.Needs(field, word)) Fill(part, value);
}

void SortParseInfo::Fill(Part& part, std::string_view value) {
  const auto begin = key_.begin() + part.offset, end = begin + part.field->GetKeyWidth();
  // Cuts a long text and leaves the zeros from Clear behind a short one. A descending order
  // inverts these zeros too, so that "abc" comes before "ab".
  std::copy_n(value.begin(), std::min<size_t>(value.size(), end - begin - 1), begin + 1);
  if (!part.field->isAscending) std::transform(begin + 1, end, begin + 1, [](char c) { return ~c; });
  *begin = 0;
  part.isFilled = true;
  --missing_;
}

}  // namespace retrieval
