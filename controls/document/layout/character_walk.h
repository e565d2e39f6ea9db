// Steps through the characters of a passage that show, and measures them.
#pragma once

#include "controls/document/layout/passage.h"

namespace document {

// A copy remembers the place. The passage's last character always shows, and nobody steps beyond it.
class CharacterIterator {
 public:
  // At the first character from `offset` on that shows.
  CharacterIterator(Typesetter& typesetter, const Passage& passage, uint32_t offset)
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
  // The next step leads to the last character before `end` that the run has.
  void SkipWithinRun(uint32_t end) {
    const uint32_t next = std::max(std::min(runEnd_, end) - 1, offset_ + 1);
    character_ += next - 1 - offset_;
    offset_ = next - 1;
  }
  // Nothing is kerned across the start of a line.
  void StartLine() { previous_ = 0; }

  // Twips. Both are for blanks and the characters of words.
  double Width() const { return look_->measure.Width(Glyph()); }
  double Kerning() const { return previous_ < ' ' ? 0 : look_->measure.Kerning(previous_, Glyph()); }
  // Twips of an object or a generated field.
  double EmbeddedWidth() const;

 private:
  uint8_t Glyph() const { return static_cast<uint8_t>(*character_ == kHardSpace ? ' ' : *character_); }
  void EnterRun();

  Typesetter* typesetter_;
  const Passage* passage_;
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
