#include "engine/text/field_values.h"

#include <algorithm>

namespace engine {
namespace {

constexpr size_t kMaxValueLength = 128;
constexpr size_t kWindow = 1024;  // bytes to search at a time; longer texts are rare in typed fields

}  // namespace

void FieldValues::Append(std::string_view text, uint32_t wordNumber, uint32_t characterNumber) {
  if (text.empty()) return;
  pieces_.push_back({offset_ + text_.size(), wordNumber, characterNumber});
  text_ += text;
  if (text_.size() < kWindow) return;
  ReportValues(false, wordNumber);
  // Keep only the last kMaxValueLength characters. A value that starts before them would be complete by now,
  // so it has already been reported.
  if (text_.size() > kMaxValueLength) DropProcessedText(text_.size() - kMaxValueLength);
}

void FieldValues::FinishField(uint32_t nextWordNumber) {
  ReportValues(true, nextWordNumber);
  DropProcessedText(text_.size());
  isStart_ = true;
}

void FieldValues::ReportValues(bool isComplete, uint32_t nextWord) {
  const uint32_t flags =
      (isComplete ? NL_COMPLETE : 0) | (definition_.options & kIndexYearsFrom2000 ? NL_YEARS_FROM_2000 : 0);
  const bool isOwnType = definition_.type < kLongType || definition_.type > kTimeType;
  while (!text_.empty()) {
    const uint32_t all = flags | (isStart_ ? NL_FROM_START : 0);
    isStart_ = false;
    const size_t taken = isOwnType ? ReportModuleValue(all, nextWord) : ReportNextValue(all, nextWord);
    if (taken == 0) break;
    DropProcessedText(taken);
  }
}

// Finds and reports the next value. Returns the number of bytes up to its end, or 0 if there are no more
// values.
size_t FieldValues::ReportNextValue(uint32_t flags, uint32_t nextWord) {
  FIELDVALUE value;
  uint32_t start = 0, length = 0;
  language_.ParseField(definition_.type, text_, flags, &value, &start, &length);
  if (length == 0) return 0;
  const TextPosition place = GetTextPosition(start, length, nextWord);
  if (definition_.type == kDoubleType) {
    listener_->Double(value.decimal == 0 ? 0 : value.decimal, place, termFlags_, field_);  // converts -0 to 0
  } else {
    listener_->Long(value.integer, place, termFlags_, field_);
  }
  return start + length;
}

// Lets the language module find and report all values in the text. Returns how many bytes it has processed.
size_t FieldValues::ReportModuleValue(uint32_t flags, uint32_t nextWord) {
  struct Walk {
    const FieldValues* values;
    uint32_t nextWord;
    std::exception_ptr thrown;  // exceptions must not pass through the module
  } walk{this, nextWord, nullptr};
  auto reportValue = [](void* context, const void* bytes, uint32_t count, uint32_t start,
                        uint32_t length) -> int32_t {
    Walk& walk = *static_cast<Walk*>(context);
    const FieldValues& self = *walk.values;
    try {
      self.listener_->User({static_cast<const uint8_t*>(bytes), count},
                           self.GetTextPosition(start, length, walk.nextWord), self.termFlags_, self.field_);
      return 0;
    } catch (...) {
      walk.thrown = std::current_exception();
      return 1;
    }
  };
  if (!language_.NL_ParseUser) return text_.size();
  uint32_t consumed = 0;
  language_.NL_ParseUser(reportValue, &walk, definition_.type, text_.data(),
                         static_cast<uint32_t>(text_.size()), flags, &consumed);
  if (walk.thrown) std::rethrow_exception(walk.thrown);
  return consumed;
}

TextPosition FieldValues::GetTextPosition(size_t start, size_t length, uint32_t nextWord) const {
  start = std::min(start, text_.size() - 1);
  const size_t end = std::clamp(start + length, start + 1, text_.size());
  auto characterAt = [this](size_t at) {
    const Piece& piece = FindPiece(at);
    return piece.character + static_cast<uint32_t>(offset_ + at - piece.offset);
  };
  TextPosition place;
  place.word = FindPiece(start).word;
  const uint32_t behind = end == text_.size() ? nextWord : FindPiece(end).word;
  place.wordCount = behind > place.word ? behind - place.word : 1;
  place.character = characterAt(start);
  place.characterCount = characterAt(end - 1) + 1 - place.character;
  return place;
}

const FieldValues::Piece& FieldValues::FindPiece(size_t position) const {
  return *std::prev(
      std::upper_bound(pieces_.begin(), pieces_.end(), offset_ + position,
                       [](size_t offset, const Piece& piece) { return offset < piece.offset; }));
}

void FieldValues::DropProcessedText(size_t characterCount) {
  characterCount = std::min(characterCount, text_.size());
  text_.erase(0, characterCount);
  offset_ += characterCount;
  if (text_.empty()) {
    pieces_.clear();
  } else {
    pieces_.erase(pieces_.begin(), pieces_.begin() + (&FindPiece(0) - pieces_.data()));
  }
}

}  // namespace engine
