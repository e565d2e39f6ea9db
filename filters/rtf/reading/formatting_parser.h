// Applies the control words for characters, paragraphs, borders and table rows to the current formats.
#pragma once

#include <vector>

#include "filters/kit/messages.h"
#include "filters/rtf/reading/parsed_paragraphs_and_tables.h"

namespace rtf::reading {

// The `Apply` functions return false if they don't support the word.
class FormattingParser {
 public:
  FormattingParser(const flt::Messages& messages, const Tokenizer& tokens, const Fonts& fonts)
      : messages_(messages), tokens_(tokens), fonts_(fonts) {}

  // Reads everything up to the closing brace of the color table.
  void ReadColorTable(Tokenizer& tokens);

  bool Apply(const Token& word, CharacterState& characters);
  bool Apply(const Token& word, ParagraphState& paragraph);
  bool Apply(const Token& word, RowDefinition& row);
  // Ends the description of a border. A word such as "brdrl" selects the border that the following words
  // describe. Call this function before the paragraph or row with this border is destroyed.
  void ResetBorder() { border_ = nullptr; }

  // Returns the number that follows the word. If it isn't between `min` and 32767, returns 0 and logs a
  // message.
  int32_t GetCheckedNumber(const Token& word, int32_t min) const;
  int32_t GetDefaultTabWidth() const { return tabWidth_; }
  void SetDefaultTabWidth(int32_t width) { tabWidth_ = width; }

 private:
  uint32_t GetColor(int32_t colorNumber, uint32_t automaticColor) const;
  bool ApplyOnOffWord(const Token& word, CharacterState& characters);
  void SetHighlight(int32_t colorNumber, flt::CFltChar& format) const;
  bool ApplyMeasure(const Token& word, flt::CFltPara& format);
  bool ApplyTab(const Token& word, flt::CFltPara& format);
  bool ApplyBorderSide(const Token& word, ParagraphState& paragraph);
  bool ApplyBorder(const Token& word);
  bool ApplyCellWord(const Token& word, CellDefinition& cell);
  template <typename Record>
  void BeginBorder(Record& format, uint32_t maskBit, tagTAVBORDER& border);

  const flt::Messages& messages_;
  const Tokenizer& tokens_;
  const Fonts& fonts_;
  std::vector<uint32_t> colors_;

  int32_t tabWidth_ = kDefaultTabWidth;
  uint8_t nextTabKind_ = 0;
  // The last line spacing, in twips. It becomes a fixed line height if the control word "slmult0" follows,
  // which means that the spacing isn't a multiple of the normal height.
  int32_t lineHeight_ = 0;
  tagTAVBORDER* border_ = nullptr;
  int32_t borderLines_ = 1, borderShadow_ = 1;  // The next border width is multiplied by these two factors.
};

}  // namespace rtf::reading
