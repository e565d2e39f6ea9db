/*
 * Reads the format of a table row ahead of its text, then keeps track of the cells while that text
 * is sent. ReadRow scans paragraphs up to the row's own mark. EndCell and EndRow advance through
 * that row, and EndRow moves on to the next one.
 */
#include "filters/word/walk/table.h"

namespace word {

std::optional<Row> ReadRow(const Document& document, Range range) {
  size_t cellCount = 0;
  uint32_t cellBegin = range.begin;
  std::vector<bool> hasText;
  for (uint32_t position = range.begin; position < range.end;) {
    Tap tap;
    const Paragraph paragraph = document.ParagraphAt(position, &tap);
    if (paragraph.end > range.end) break;
    position = paragraph.end;
    if (!paragraph.pap.isInTable || document.text[position - 1] != kCellMark) continue;
    if (paragraph.pap.isRowEnd) {
      const bool isLast = position == range.end || !document.ParagraphAt(position).pap.isInTable;
      return Row{std::move(tap), cellCount, std::move(hasText), position, isLast};
    }
    ++cellCount;
    // The length includes the cell mark, so a cell from 10 to 11 is empty.
    hasText.push_back(position - std::exchange(cellBegin, position) > 1);
  }
  return std::nullopt;
}

void Table::EndCell() {
  if (mergedLeft_) {
    --mergedLeft_;
  } else {
    mergedLeft_ = row_.tap.CountMerged(cell_);
    hasCell_ |= !IsCovered(cell_);
    FormatCell(cell_, mergedLeft_);
  }
  // The increment comes first, because IsInMergedCell must look at the next cell.
  if (++cell_ >= row_.cellCount || IsInMergedCell() || !hasCell_) return;
  if (HasColumnLeft()) {
    out_.Send(TF_COLBRK);
  } else {
    out_.Write(' ');  // the remaining cells share the last column
  }
}

bool Table::EndRow() {
  if (row_.isLast) return false;
  cell_ = mergedLeft_ = 0;
  hasCell_ = false;
  BeginNextRow();
  return true;
}

}  // namespace word
