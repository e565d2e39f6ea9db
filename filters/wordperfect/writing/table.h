// A table is collected up to its end, since its definition needs the number of its columns, and every place
// of its grid needs a cell.
#pragma once

#include <deque>
#include <optional>
#include <vector>

#include "filters/kit/blocks.h"
#include "filters/wordperfect/shared/field_writer.h"

namespace wp {

struct Cell {
  std::optional<tagTAVCELL> format;
  flt::CellAttributes spans;
  FieldWriter content;
};

struct Grid {
  // In twips; 0 where there is no line. What one of two neighbours has on their common side has the other.
  struct Lines {
    int32_t left, top, right, bottom;
  };
  struct GridCell {
    uint8_t column = 0, columns = 1;
    uint8_t rows = 1;        // from this one down
    bool isCovered = false;  // by a cell above
    Cell* cell = nullptr;    // null also where a row was too short
    Lines lines{};           // those of a covered place are the cell's, without its upper one
  };
  // Null for no fill.
  const tagTAVSHADE* GetShade(const GridCell& gridCell) const;

  std::optional<tagTAVTABLE> format;
  std::vector<int32_t> widths;  // in units
  std::vector<std::vector<GridCell>> rows;
};

class Table {
 public:
  explicit Table(const tagTAVTABLE* format) { SetFormat(format); }

  // The first one counts.
  void SetFormat(const tagTAVTABLE* format);
  // Content begins a cell, and a cell a row.
  Cell& OpenCell();
  bool HasOpenCell() const { return isInCell_; }
  void EndCell() { isInCell_ = false; }
  void EndRow() { isInCell_ = isInRow_ = false; }

  // Cells beyond the last possible column join the one before, behind `separator`. The grid points into this.
  Grid MakeGrid(std::string_view separator);

  bool isFramedByBegins = false;  // then break codes say nothing new

 private:
  std::optional<tagTAVTABLE> format_;
  std::deque<std::deque<Cell>> rows_;
  bool isInRow_ = false, isInCell_ = false;
};

}  // namespace wp
