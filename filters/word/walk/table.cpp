#include "filters/word/walk/table.h"

namespace word {

std::optional<Row> ReadRow(const Document& document, Range range) {
  size_t cellCount = 0;
  for (uint32_t position = range.begin; position < range.end;) {
    Tap tap;
    const Paragraph paragraph = document.ParagraphAt(position, &tap);
    if (paragraph.end > range.end) break;
    position = paragraph.end;
    if (!paragraph.pap.isInTable || document.text[position - 1] != kCellMark) continue;
    if (paragraph.pap.isRowEnd) {
      const bool isLast = position == range.end || !document.ParagraphAt(position).pap.isInTable;
      return Row{std::move(tap), cellCount, position, isLast};
    }
    ++cellCount;
  }
  return std::nullopt;
}

void Table::EndCell() {
  if (mergedLeft_) {
    --mergedLeft_;
  } else {
    mergedLeft_ = row_.tap.CountMerged(cell_);
    FormatCell(cell_, mergedLeft_);
  }
  if (++cell_ >= row_.cellCount || mergedLeft_) return;
  if (HasColumnLeft()) {
    out_.Send(TF_COLBRK);
  } else {
    out_.Write(' ');  // the remaining cells share the last column
  }
}

bool Table::EndRow() {
  if (row_.isLast) return false;
  cell_ = mergedLeft_ = 0;
  BeginNextRow();
  return true;
}

}  // namespace word
