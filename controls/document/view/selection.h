// What lies between an anchor and a caret.
#pragma once

#include "controls/document/painting/paint_options.h"
#include "controls/document/view/loaded_records.h"

namespace document {

struct Selection {
  enum class Kind { kText, kObject, kCells };

  Position anchor;
  Position caret;
  // What is selected. It takes in the whole of a table whose border it crosses, and cells whole.
  Position start;
  Position end;
  Kind kind = Kind::kText;
  CellRange cells;  // for kCells
  bool isInParagraph = true;
  bool isInCell = false;
  bool isInTable = false;

  // Both must be places of the text.
  static Selection Between(LoadedRecords& records, Position anchor, Position caret);

  bool operator==(const Selection&) const = default;
  bool IsEmpty() const { return anchor == caret; }
  Position AnchorEdge() const { return anchor < caret ? start : end; }
  Position CaretEdge() const { return anchor < caret ? end : start; }
  SelectedPart GetSelectedPart(uint32_t recordIndex) const;
};

}  // namespace document
