// What the words for characters, paragraphs, borders and rows do to the formats in force.
#pragma once

#include <vector>

#include "filters/kit/messages.h"
#include "filters/rtf/reading/content.h"

namespace rtf::reading {

// Each `Apply` answers false for a word that is not of its kind.
class Formatter {
 public:
  Formatter(const flt::Messages& messages, const Tokenizer& tokens, const Fonts& fonts)
      : messages_(messages), tokens_(tokens), fonts_(fonts) {}

  // Up to the closing brace of the table.
  void ReadColorTable(Tokenizer& tokens);

  bool Apply(const Token& word, CharacterState& characters);
  bool Apply(const Token& word, ParagraphState& paragraph);
  bool Apply(const Token& word, RowDefinition& row);
  // A word that names a side makes later words describe it; this must come before that record goes.
  void ResetBorder() { border_ = nullptr; }

  // The word's number; 0, with a message, when it is outside `least` to 32767.
  int32_t GetCheckedNumber(const Token& word, int32_t min) const;
  int32_t TabWidth() const { return tabWidth_; }

 private:
  uint32_t GetColor(int32_t number, uint32_t automatic) const;
  bool ApplySwitch(const Token& word, CharacterState& characters);
  void SetHighlight(int32_t number, flt::CFltChar& format) const;
  bool ApplyMeasure(const Token& word, flt::CFltPara& format);
  bool ApplyTab(const Token& word, flt::CFltPara& format);
  bool ApplyBorderSide(const Token& word, ParagraphState& paragraph);
  bool ApplyBorder(const Token& word);
  bool ApplyCellWord(const Token& word, CellDefinition& cell);
  template <typename Record>
  void BeginBorder(Record& record, uint32_t bit, tagTAVBORDER& border);

  const flt::Messages& messages_;
  const Tokenizer& tokens_;
  const Fonts& fonts_;
  std::vector<uint32_t> colors_;

  int32_t tabWidth_ = kDefaultTabWidth;
  uint8_t nextTabKind_ = 0;
  int32_t lineHeight_ = 0;  // the last spacing, until it is known to be a multiple
  tagTAVBORDER* border_ = nullptr;
  int32_t borderLines_ = 1, borderShadow_ = 1;  // factors of the next width
};

}  // namespace rtf::reading
