// Arranges the cells of a table in a grid. In RTF, each row defines the edges of its own cells. In an
// infobase, all rows of a table have the same columns.
#pragma once

#include "filters/kit/blocks.h"
#include "filters/rtf/reading/parsed_paragraphs_and_tables.h"

namespace rtf::reading {

struct GridCell {
  tagTAVCELL format;
  flt::CellAttributes attributes;
  std::vector<const Paragraph*> paragraphs;
};

// Cells that are covered by a merged cell are left out, and so are rows without any other cells. The text of
// these cells is added to the merged cell.
struct TableGrid {
  tagTAVTABLE format;
  std::vector<std::vector<GridCell>> rows;
};

// The table must have at least one row, and must outlive the grid.
TableGrid MakeGrid(const Table& table);

}  // namespace rtf::reading
