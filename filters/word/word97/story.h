// The rules of Word 97 and later for the walk over a story.
#pragma once

#include "filters/word/walk/story.h"
#include "filters/word/word97/lists.h"

namespace word::modern {

class Story97 final : public Story {
 public:
  Story97(Import& import, Lists& lists, Range range, StoryContext place)
      : Story(import, range, std::move(place)), lists_(lists) {}

  // The first header and the first footer that are not empty.
  void SendHeaders();

 private:
  std::unique_ptr<Story> MakeStory(Range range, StoryContext context) const override;
  std::unique_ptr<Table> BeginTable(Row first) override;
  void EndLastRow() override;
  void WriteNumber() override;
  bool ProcessMark(char16_t mark) override;
  void SendAnchored(uint32_t position) override;
  uint8_t GuessFieldType(const Field& field) override;
  FieldAction GetFieldAction(uint8_t type) const override;
  [[noreturn]] void FailOpenField(std::optional<uint8_t> type) const override;

  const Document97& GetDocument() const { return static_cast<const Document97&>(document_); }
  // Ends a paragraph, and its record unless what follows belongs to it.
  void Break();
  // The rows of a table inside a cell become lines, with tabs between their cells. False outside of such.
  bool EndNestedCell();
  void WriteListNumber(const Lists::Number& number);

  Lists& lists_;
  uint32_t tabs_ = 0;  // for empty cells before the first with text, which gives the line its format
};

}  // namespace word::modern
