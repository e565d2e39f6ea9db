// The layout of a table: its columns and rows, and the lines in its cells. All measurements are in device
// units.
#pragma once

#include <vector>

#include "controls/document/layout/paragraph_lines.h"
#include "controls/document/text/table.h"

namespace document {

// A rectangle in the text. It has 64-bit coordinates, because a long text can exceed the range of window
// coordinates.
struct Box {
  int64_t left = 0;
  int64_t top = 0;
  int64_t right = 0;
  int64_t bottom = 0;

  bool operator==(const Box&) const = default;
  int64_t Width() const { return right - left; }
  int64_t Height() const { return bottom - top; }
  Box MovedBy(int64_t dx, int64_t dy) const { return {left + dx, top + dy, right + dx, bottom + dy}; }
  // Converts the rectangle to window coordinates, and clamps them to the valid range.
  ZRECT ToRect() const;
};

// The width of the text area, and of the empty space on either side of it, in device units.
struct TextAreaWidth {
  TextAreaWidth(int64_t textWidth = 0, int64_t sideMargin = 0) : width(textWidth), margin(sideMargin) {}

  // Returns the left edge of a block. `rightEdge` is where the block would end if it started at the left edge
  // of the text area. A block that is too wide for the text area first uses the empty space to the right of
  // it. If this isn't enough, the block is moved to the left by up to `margin`, and the result is negative.
  int64_t GetLeftEdge(int64_t rightEdge) const {
    return -std::clamp<int64_t>(rightEdge - width - margin, 0, std::max<int64_t>(margin, 0));
  }

  int64_t width;
  int64_t margin;  // empty space on either side of the text area
};

// When the user scrolls in a table, its header rows and columns are "frozen": they are moved so that they
// remain visible. This is the distance by which they are moved.
struct HeaderShift {
  int64_t x = 0;
  int64_t y = 0;
};

struct CellPassage {
  uint32_t start;  // offset of the passage's first character, counted from the start of the table
  int64_t top;     // distance from the top of the table's block
  ParagraphLines passage;
};

// Rows are laid out from the top, and only as far as needed. Positions are measured from the left edge of the
// text area and from the top of the table's block.
struct TableLayout {
  TablePtr table;
  TextAreaWidth area;
  int64_t gap = 0;  // space to the left and right of the text in each cell
  int64_t padding = 0;
  bool isHidden = false;                        // the table contains only hidden text, and takes up no space
  std::vector<int64_t> columnEdges;             // left edges of the columns, and right edge of the last one
  std::vector<int64_t> rowEdges;                // tops of the rows so far, and bottom of the last one
  int64_t height = 0;                           // including the space before and after the table
  std::vector<std::vector<CellPassage>> cells;  // for each cell that is already laid out, in the same order
                                                // as in the table

  bool IsComplete() const { return cells.size() == table->Cells().size(); }
  uint32_t LaidOutLength() const { return table->Cells().GetStart(cells.size()); }
  Box GetCellBox(const Cell& cell) const {
    return {columnEdges[cell.column], rowEdges[cell.row], columnEdges[cell.EndColumn()],
            rowEdges[cell.EndRow()]};
  }
  // Returns the column or row at this position, or the nearest one if the position is outside the table.
  uint32_t ColumnAt(int64_t x) const;
  uint32_t RowAt(int64_t y) const;

  // Returns the area at the top left in which header rows and header columns overlap. Its width is 0 if there
  // are no header columns, and its height is 0 if there are no header rows.
  Box HeaderBox() const;
  // Reports whether the header rows remain visible in a view of this height. They aren't frozen if they would
  // fill more than half of the view, because the user could then see hardly any other rows.
  bool CanFreezeHeaderRows(int64_t viewHeight) const;
  // Returns how far the headers are moved to remain visible in `view`. They stay at its edge until the end of
  // the table pushes them out of the view. Header columns that would fill the whole view aren't frozen.
  HeaderShift GetFrozenShift(const Box& view) const;
  // Returns how far a cell is moved when the headers are moved by `tableShift`. Cells that aren't in a header
  // stay where they are.
  HeaderShift GetCellShift(const Cell& cell, HeaderShift tableShift) const {
    return {cell.column < table->HeaderColumns() ? tableShift.x : 0,
            cell.row < table->HeaderRows() ? tableShift.y : 0};
  }
};

// Reports whether all text in the table is hidden, including the end marks of its cells.
bool IsHidden(Typesetter& typesetter, const tagTAVID& level, const Table& table);

// Calculates the positions of a table's columns, and returns a layout that doesn't contain any rows yet. If
// the table is too wide, the caller must move it into the left margin.
TableLayout LayOutColumns(const Typesetter& typesetter, const TablePtr& table, TextAreaWidth area,
                          bool isHidden);

// Lays out the next row and all rows into which its merged cells extend. All header rows are laid out at
// once. Cells that have the same index, text and width in `previousLayout` keep their lines.
void LayOutRow(Typesetter& typesetter, const tagTAVID& level, TableLayout& layout,
               const TableLayout* previousLayout = nullptr);

}  // namespace document
