// The rules for converting the text, notes, headers and text boxes of Word 2.0 to 95 documents.
#pragma once

#include "filters/word/conversion/text_converter_base.h"
#include "filters/word/word95_and_earlier/parsed_document.h"

namespace word::early {

class TextConverter27 final : public TextConverterBase {
 public:
  TextConverter27(Import& import, Range range, StoryContext context)
      : TextConverterBase(import, range, std::move(context)),
        nextHeader_(GetDocument().GetSeparatorCount()) {}

 private:
  std::unique_ptr<TextConverterBase> MakeStory(Range range, StoryContext context) const override;
  void EnterSection(size_t index) override;
  std::unique_ptr<TableConverterBase> BeginTable(Row first) override;
  void EndLastRow() override {
    if (context_.isInNote)
      EndParagraph();
    else
      EndRecord();
  }
  bool ProcessVersionSpecificMark(char16_t mark) override;
  FieldAction GetFieldAction(uint8_t type) const override;
  [[noreturn]] void FailUnclosedField(std::optional<uint8_t> type) const override;

  const ParsedDocument27& GetDocument() const { return static_cast<const ParsedDocument27&>(document_); }
  // Ends the paragraph. Also ends the record, unless the next paragraph belongs to the same record.
  void Break();

  size_t nextHeader_;
};

}  // namespace word::early
