// The text and the announcements that screen readers get from a document window.
#pragma once

#include "controls/document/view/document_view_model.h"
#include "platform/desk/accessibility.h"

namespace document {

// The text that screen readers get: the text in view, and some text before and after it. Screen readers find
// out how the caret has moved by comparing its offsets in this text. So the text keeps its start and end
// until the view gets close to one of them.
class ScreenReaderText {
 public:
  // Returns the text, with its formats and the selection. If the caret or the anchor is outside this text, it
  // is reported at the nearest end of the text.
  desk::AccessInfo DescribeText(DocumentViewModel& view, bool isReadOnly);

  // The offsets in these two functions refer to the text that `DescribeText` last returned.
  void MoveCaret(DocumentViewModel& view, int32_t offset);
  // Returns the position of the character in the window, or an empty rectangle if it is out of view.
  ZRECT GetCharacterRect(DocumentViewModel& view, int32_t offset) const;
  // Returns whether the caret is still where a screen reader has put it.
  bool IsCaretSetByReader(const Selection& selection) const {
    return selection.IsEmpty() && selection.caret == caretOfReader_;
  }

 private:
  Position GetTextEnd(DocumentViewModel& view) const;
  void UpdateSpokenRange(DocumentViewModel& view);

  Position start_;
  uint32_t recordsAfterEnd_ = 0;     // number of records after the one in which the spoken text ends
  uint32_t charactersAfterEnd_ = 0;  // number of characters after the spoken text in that record
  uint64_t textsShown_ = 0;
  uint64_t partId_ = 0;
  std::vector<Position> positions_;
  // Position where a screen reader has put the caret. While the screen reader moves the caret on from there,
  // the start of the spoken text must stay the same.
  std::optional<Position> caretOfReader_;
};

// The search hit, link and note at the caret. Screen readers can't find these from the text and the caret's
// position.
struct CaretContext {
  std::pair<tagTAVID, uint32_t> visitedHit;  // record ID and offset
  std::optional<Position> link;              // start of the link
  std::optional<Position> note;              // start of the paragraph that has the note

  static CaretContext ReadFrom(DocumentViewModel& view);
};
std::string GetLineAtCaret(DocumentViewModel& view);
// Returns the text of the caret's cell, which is announced after the Tab key has moved the caret there.
// Returns an empty string outside tables.
std::string GetCellAtCaret(DocumentViewModel& view);
// Returns an announcement of the search hit, link or note that the caret has just reached, or an empty
// string.
std::string DescribeCaretChange(DocumentViewModel& view, const CaretContext& before,
                                const CaretContext& after);

}  // namespace document
