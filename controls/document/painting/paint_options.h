// Parameters for painting records.
#pragma once

#include <functional>
#include <optional>

#include "controls/document/layout/record_layout.h"

namespace document {

// The default text colors. They are the same in every theme, because documents also contain their own colors,
// which are meant for white paper.
constexpr ZCOLOR kPaperColor = desk::kWhite;
constexpr ZCOLOR kTextColor = desk::kBlack;

struct PaintOptions {
  ZDC surface = nullptr;
  ZRECT area;              // the part of the surface to be painted; its background has already been painted
  bool isOnScreen = true;  // if true, paints marks in the margin, and highlights search hits in theme colors
  bool showsCodes = false;
  int32_t margin = 0;  // width of the space to the left of the text area
  // Paints the picture of an object into a rectangle on the surface. The frame around the picture is painted
  // separately.
  std::function<void(const ObjectPtr& object, ZSIZE twips, const ZRECT& picture)> paintObject;
  // If this function is set, only lines for which it returns true are painted. It receives each line with its
  // position in surface coordinates.
  std::function<bool(const LineBox& line)> shouldPaintLine;
};

// The selected part of a record: the characters [from, to), or cells in the table that contains `from`.
struct SelectedPart {
  uint32_t from = 0;
  uint32_t to = 0;
  std::optional<CellRange> cells;
  CharacterRange hit;  // the search hit at the caret, which is painted in different colors than other hits
};

// The position of a record on the surface.
struct RecordPlacement {
  int64_t left = 0;  // left edge of the text area
  int64_t top = 0;
  // The visible part of the record, in the coordinates of the record's layout. Table headers are frozen at
  // the edges of this area. If it is empty, the headers aren't frozen.
  Box view;
};

}  // namespace document
