// The selected text, which extends from the anchor, where the selection was started, to the caret.
#pragma once

#include "controls/document/painting/paint_options.h"
#include "controls/document/view/loaded_records.h"

namespace document {

struct Selection {
  enum class Kind { kText, kObject, kCells };

  Position anchor;
  Position caret;
  // The selected text. If one end of the selection is in a table and the other end isn't in the same table,
  // the whole table is selected. If the ends are in different cells of a table, whole cells are selected.
  Position start;
  Position end;
  Kind kind = Kind::kText;
  CellRange cells;  // for kCells
  bool isInParagraph = true;
  bool isInCell = false;
  bool isInTable = false;

  // Both positions must exist in the text.
  static Selection Between(LoadedRecords& records, Position anchor, Position caret);

  bool operator==(const Selection&) const = default;
  bool IsEmpty() const { return anchor == caret; }
  Position AnchorEdge() const { return anchor < caret ? start : end; }
  Position CaretEdge() const { return anchor < caret ? end : start; }
  SelectedPart GetSelectedPart(uint32_t recordIndex) const;
};

}  // namespace document
