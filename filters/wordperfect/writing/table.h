// Collects a whole table before it is written. This is necessary because its definition contains the number
// of columns, and every position in its grid needs a cell.
#pragma once

#include <deque>
#include <optional>
#include <vector>

#include "filters/kit/blocks.h"
#include "filters/kit/table_cell_column_finder.h"
#include "filters/wordperfect/shared/byte_writer.h"

namespace wp {

struct Cell {
  std::optional<tagTAVCELL> format;
  flt::CellAttributes spans;
  ByteWriter content;
};

struct Grid {
  // The widths of the lines in twips; 0 if there is no line. Two neighboring cells have the same line on
  // their common side.
  struct Lines {
    int32_t left, top, right, bottom;
  };
  struct GridCell {
    uint8_t column = 0, columns = 1;
    uint8_t rows = 1;        // number of rows that the cell spans, from this one down
    bool isCovered = false;  // whether a cell above extends over this position
    Cell* cell = nullptr;    // null if the position is covered or the row had too few cells
    // For a covered position, the borders of the cell that covers it, without the top border.
    Lines lines{};
  };
  // Returns null if there is no fill.
  const tagTAVSHADE* GetShade(const GridCell& gridCell) const;

  std::optional<tagTAVTABLE> format;
  std::vector<int32_t> widths;  // in units of 1/1200 inch
  std::vector<std::vector<GridCell>> rows;
};

class Table {
 public:
  // `columnCount` can be too small: some senders don't know the number of columns in advance.
  Table(const tagTAVTABLE* format, uint8_t columnCount) : columnCount_(columnCount) { SetFormat(format); }

  // Sets the format of the table. Only the first format is used.
  void SetFormat(const tagTAVTABLE* format);
  // Returns the current cell. If there is none, begins a cell, and also a row if necessary.
  Cell& OpenCell();
  bool HasOpenCell() const { return isInCell_; }
  void EndCell();
  void EndRow();
  // Returns the width of the text in the current cell, in twips. If the sender hasn't specified the width of
  // the columns yet, this is an estimate.
  int32_t GetCellTextWidth();

  // Returns the table as a grid, which refers to the cells of this object. Cells beyond the maximum number of
  // columns are appended to the previous cell, after `separator`.
  Grid MakeGrid(std::string_view separator);

  // Whether the table has codes for the beginning of its rows and cells. If so, codes for the breaks between
  // them are ignored.
  bool isFramedByBegins = false;

 private:
  std::optional<tagTAVTABLE> format_;
  const uint8_t columnCount_;
  std::deque<std::deque<Cell>> rows_;
  flt::TableCellColumnFinder columns_;
  bool isInRow_ = false, isInCell_ = false;
};

}  // namespace wp
