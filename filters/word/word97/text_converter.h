// The rules for converting the text, notes, headers and text boxes of documents from Word 97 and later.
#pragma once

#include "filters/word/conversion/text_converter_base.h"
#include "filters/word/word97/list_numbering.h"

namespace word::modern {

class TextConverter97 final : public TextConverterBase {
 public:
  TextConverter97(Import& import, ListNumbering& lists, Range range, StoryContext context)
      : TextConverterBase(import, range, std::move(context)), lists_(lists) {}

  // Sends one header and one footer: the first of each that isn't empty.
  void SendHeaders();

 private:
  std::unique_ptr<TextConverterBase> MakeStory(Range range, StoryContext context) const override;
  std::unique_ptr<TableConverterBase> BeginTable(Row first) override;
  void EndLastRow() override;
  void WriteNumber() override;
  bool ProcessVersionSpecificMark(char16_t mark) override;
  void SendAnchoredObjects(uint32_t position) override;
  uint8_t GuessFieldType(const Field& field) override;
  FieldAction GetFieldAction(uint8_t type) const override;
  [[noreturn]] void FailUnclosedField(std::optional<uint8_t> type) const override;

  const ParsedDocument97& GetDocument() const { return static_cast<const ParsedDocument97&>(document_); }
  // Ends the paragraph. Also ends the record, unless the next paragraph belongs to the same record.
  void Break();
  bool StartsNewRecord() const;
  // Returns the position after the current paragraph and any deleted paragraphs that follow it.
  uint32_t FindNextParagraph() const;
  // Reports whether the format of the next paragraph contains a page break.
  bool IsPageBreakNext() const;
  // Sends everything that belongs to the current paragraph, and then a page break.
  void SendPageBreak();
  // Ends a cell or row of a table that is inside another table's cell. Each row of the inner table becomes a
  // line, with tabs between its cells. Returns false if the paragraph doesn't end such a cell or row.
  bool EndNestedCell();
  void WriteListNumber(const ListNumbering::Number& number);

  ListNumbering& lists_;
  // The number of tabs to send for empty cells at the start of a row of an inner table. These tabs are sent
  // later, because the first cell with text determines the format of the line.
  uint32_t tabs_ = 0;
  std::optional<uint32_t> tableEnd_;  // the position after the last table
};

}  // namespace word::modern
