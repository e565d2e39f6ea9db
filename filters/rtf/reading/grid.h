// In RTF each row has edges of its own; a table of an infobase has one grid of columns.
#pragma once

#include "filters/kit/blocks.h"
#include "filters/rtf/reading/content.h"

namespace rtf::reading {

struct GridCell {
  tagTAVCELL format;
  flt::CellAttributes attributes;
  std::vector<const Paragraph*> paragraphs;
};

// Cells that others cover are left out, and so are rows of nothing else. Their text joins the covering cell.
struct Grid {
  tagTAVTABLE format;
  std::vector<std::vector<GridCell>> rows;
};

// The table has rows, and must outlive the grid.
Grid MakeGrid(const Table& table);

}  // namespace rtf::reading
