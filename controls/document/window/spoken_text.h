// What screen readers are told.
#pragma once

#include "controls/document/view/view.h"
#include "platform/desk/accessible.h"

namespace document {

// The text in view, and some of it before and behind, for screen readers. These compare offsets when the
// caret has moved, so both ends stay where they are as long as the view lies well between them.
class SpokenText {
 public:
  // The ends of the selection are as near as the text comes to them.
  desk::AccessInfo Describe(View& view, bool isReadOnly);

  // These two take offsets into the text of the last description.
  void MoveCaret(View& view, int32_t offset);
  // In the window; empty when it is out of view.
  ZRECT GetCharacterRect(View& view, int32_t offset) const;
  // Whether it was the reader that has put the caret there.
  bool IsCaretSetByReader(const Selection& selection) const {
    return selection.IsEmpty() && selection.caret == caretOfReader_;
  }

 private:
  Position End(View& view) const;
  void ChooseTextRange(View& view);

  Position start_;
  uint32_t recordsBehind_ = 0;     // behind the one in which it ends
  uint32_t charactersBehind_ = 0;  // of that one, behind the end
  uint64_t textsShown_ = 0;
  uint64_t part_ = 0;
  std::vector<Position> positions_;
  // Where a reader has put the caret. It counts on from the same start while it moves the caret along.
  std::optional<Position> caretOfReader_;
};

// What neither the text nor the caret's place in it tells.
struct CaretContext {
  std::pair<tagTAVID, uint32_t> visitedHit;  // record and offset
  std::optional<Position> link;              // where it begins
  std::optional<Position> note;              // where its paragraph does

  static CaretContext ReadFrom(View& view);
};
std::string GetLineAtCaret(View& view);
// The text of the cell, for a caret that was sent from cell to cell; nothing outside tables.
std::string GetCellAtCaret(View& view);
// What has come up there, or nothing.
std::string DescribeCaretChange(View& view, const CaretContext& before, const CaretContext& after);

}  // namespace document
