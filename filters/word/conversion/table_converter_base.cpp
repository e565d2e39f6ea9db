/*
 * Reads table rows ahead and steps through their cells, so that each cell's format is known when
 * its text ends. `ReadRow` collects paragraphs up to the mark that ends the row, then merges cells
 * without width. `EndCell` and `EndRow` advance `cell_` and `row_`, and leave the output of
 * formats to the derived class.
 */
#include "filters/word/conversion/table_converter_base.h"

#include <algorithm>
#include <utility>

namespace word {
namespace {

// Merges empty cells without width into the cell before them. LibreOffice writes such cells if a cell spans
// several columns.
void MergeInvisibleCells(Row& row) {
  std::vector<Cell>& cells = row.tap.cells;
  size_t visible = 0;
  for (size_t i = 1; i < std::min(cells.size(), row.hasText.size()); ++i) {
    if (row.hasText[i] || row.tap.edges[i] != row.tap.edges[i + 1]) {
      visible = i;
    } else if (!(cells[i].flags & Cell::kFirstMerged)) {
      // `visible` stays in place, so several invisible cells in succession all join the same cell.
      cells[visible].flags |= Cell::kFirstMerged;
      cells[i].flags = Cell::kMerged;
    }
  }
}

}  // namespace

Row ReadRow(const Document& document, Range range) {
  Row row{.end = range.begin};
  for (uint32_t cellBegin = range.begin; row.end < range.end && !row.isComplete;) {
    Tap tap;
    const Paragraph paragraph = document.GetParagraphAt(row.end, &tap);
    if (!paragraph.pap.isInTable || paragraph.end > range.end) break;
    row.end = paragraph.end;
    if (document.text[row.end - 1] != kCellMark) continue;
    if (paragraph.pap.isRowEnd) {
      row.tap = std::move(tap);
      row.isComplete = true;
    } else {
      ++row.cellCount;
      // A length of 1 is the cell mark alone. `cellBegin` moves only here, so a cell with several
      // paragraphs is measured as a whole.
      row.hasText.push_back(row.end - std::exchange(cellBegin, row.end) > 1);
    }
  }
  MergeInvisibleCells(row);
  return row;
}

void TableConverterBase::EndCell() {
  if (mergedLeft_) {
    --mergedLeft_;
  } else {
    mergedLeft_ = row_.tap.CountMergedCells(cell_);
    hasCell_ |= !IsCellCovered(cell_);
    FormatCell(cell_, mergedLeft_);
  }
  // `cell_` is increased first, so `IsInMergedCell` refers to the next cell here.
  if (++cell_ >= row_.cellCount || IsInMergedCell() || !hasCell_) return;
  if (HasMoreColumns()) {
    out_.Send(TF_COLBRK);
  } else {
    out_.Write(' ');  // no columns are left, so the remaining cells share the last one
  }
}

bool TableConverterBase::EndRow() {
  Row next = ReadNextRow(row_);
  if (!next.isComplete) return false;
  cell_ = mergedLeft_ = 0;
  hasCell_ = false;
  BeginRow(std::move(next));
  return true;
}

}  // namespace word
