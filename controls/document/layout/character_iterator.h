// Iterates over the visible characters of a passage (see paragraph_lines.h), and measures them.
#pragma once

#include "controls/document/layout/paragraph_lines.h"

namespace document {

// Don't call `Next` at the last character of the passage, because the iteration ends there. This character is
// treated as visible even if it is hidden. To return to a position later, copy the iterator.
class CharacterIterator {
 public:
  // Starts at the first visible character at or after `offset`.
  CharacterIterator(Typesetter& typesetter, const ParagraphLines& passage, uint32_t offset)
      : typesetter_(&typesetter), passage_(&passage), offset_(offset) {
    EnterRun();
  }

  uint32_t Offset() const { return offset_; }
  char Character() const { return *character_; }
  const Run& GetRun() const { return *run_; }
  const CharLook& Look() const { return *look_; }

  void Next() {
    previous_ = Glyph();
    ++character_;
    if (++offset_ == runEnd_) EnterRun();
  }
  // Skips characters in the current run. The next call to `Next` then moves to the last character of the run
  // that is before `end`.
  void SkipWithinRun(uint32_t end) {
    const uint32_t next = std::max(std::min(runEnd_, end) - 1, offset_ + 1);
    character_ += next - 1 - offset_;
    offset_ = next - 1;
  }
  // Call this at the start of a line, so that its first character isn't kerned with the last one of the
  // previous line.
  void StartLine() { previous_ = 0; }

  // The width of the character, and its kerning with the previous one, in twips. Call these two functions
  // only for blanks and for characters in words (see `IsInWord`).
  double Width() const { return look_->measure.Width(Glyph()); }
  double Kerning() const { return previous_ < ' ' ? 0 : look_->measure.Kerning(previous_, Glyph()); }
  // The width of an object or generated text in twips.
  double EmbeddedWidth() const;

 private:
  uint8_t Glyph() const { return static_cast<uint8_t>(*character_ == kHardSpace ? ' ' : *character_); }
  void EnterRun();

  Typesetter* typesetter_;
  const ParagraphLines* passage_;
  uint32_t offset_;
  uint32_t runEnd_ = 0;
  const char* character_ = nullptr;
  const Run* run_ = nullptr;
  const CharLook* look_ = nullptr;
  uint8_t previous_ = 0;
};

constexpr bool IsInWord(char c) {
  return static_cast<uint8_t>(c) > ' ' || c == kHardSpace;
}

}  // namespace document
