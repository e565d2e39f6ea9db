// A table with its columns, rows and the lines of its cells. All lengths are units of the device.
#pragma once

#include <vector>

#include "controls/document/layout/passage.h"
#include "controls/document/text/table.h"

namespace document {

// A rectangle of text, which may lie further out than a window's coordinates reach.
struct Box {
  int64_t left = 0;
  int64_t top = 0;
  int64_t right = 0;
  int64_t bottom = 0;

  bool operator==(const Box&) const = default;
  int64_t Width() const { return right - left; }
  int64_t Height() const { return bottom - top; }
  Box MovedBy(int64_t dx, int64_t dy) const { return {left + dx, top + dy, right + dx, bottom + dy}; }
  // As near as a window's coordinates come.
  ZRECT ToRect() const;
};

// What a view has for its text, in units.
struct TextAreaWidth {
  TextAreaWidth(int64_t textWidth = 0, int64_t sideMargin = 0) : width(textWidth), margin(sideMargin) {}

  // Where something begins that is too wide: it reaches into the room at the right, and then moves to the
  // left as far as there is any.
  int64_t GetLeftEdge(int64_t rightEdge) const {
    return -std::clamp<int64_t>(rightEdge - width - margin, 0, std::max<int64_t>(margin, 0));
  }

  int64_t width;
  int64_t margin;  // free on either side
};

// How far frozen header columns and rows stand from their own places.
struct HeaderShift {
  int64_t x = 0;
  int64_t y = 0;
};

struct CellPassage {
  uint32_t start;  // in the table
  int64_t top;     // from the top of the block
  Passage passage;
};

// Rows are laid out from the top down, as far as somebody has asked. Places count from the left of the text
// area and from the top of the block.
struct TableLayout {
  TablePtr table;
  TextAreaWidth area;
  int64_t gap = 0;  // left and right of each cell's text
  int64_t padding = 0;
  bool isHidden = false;                        // takes no room
  std::vector<int64_t> columnEdges;             // one more than there are columns
  std::vector<int64_t> rowEdges;                // one more than there are rows so far
  int64_t height = 0;                           // with the spaces before and after
  std::vector<std::vector<CellPassage>> cells;  // as the table has them, so far

  bool IsComplete() const { return cells.size() == table->Cells().size(); }
  uint32_t LaidOutLength() const { return table->Cells().StartOf(cells.size()); }
  Box GetCellBox(const Cell& cell) const {
    return {columnEdges[cell.column], rowEdges[cell.row], columnEdges[cell.EndColumn()],
            rowEdges[cell.EndRow()]};
  }
  // The first or the last one for a place outside.
  uint32_t ColumnAt(int64_t x) const;
  uint32_t RowAt(int64_t y) const;

  // The corner in which header columns and header rows meet. It is empty along an axis without headers.
  Box HeaderBox() const;
  // Headers stay at the edge of a view until the table's far end pushes them along. Those that would fill the
  // view do not.
  HeaderShift GetFrozenShift(const Box& view) const;
  // That part of it which a cell takes part in.
  HeaderShift GetCellShift(const Cell& cell, HeaderShift tableShift) const {
    return {cell.column < table->HeaderColumns() ? tableShift.x : 0,
            cell.row < table->HeaderRows() ? tableShift.y : 0};
  }
};

// Whether nothing in it shows, not even the end of a cell.
bool IsHidden(Typesetter& typesetter, const tagTAVID& level, const Table& table);

// Without any row yet, and where the text begins.
TableLayout LayOutColumns(const Typesetter& typesetter, const TablePtr& table, TextAreaWidth area,
                          bool isHidden);

// The next row, with those that its cells reach into; the header rows all at once. Cells that `former` has
// too, at the same number and as wide, keep their lines.
void LayOutRow(Typesetter& typesetter, const tagTAVID& level, TableLayout& layout,
               const TableLayout* previousLayout = nullptr);

}  // namespace document
