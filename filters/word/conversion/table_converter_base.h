// Converts a table. In a Word document, each cell ends with a cell mark. After the last cell, a paragraph
// with another cell mark ends the row and contains its format. Each row must therefore be read ahead to find
// out the format of its cells.
#pragma once

#include "filters/word/model/document.h"

namespace word {

struct Row {
  Tap tap;
  size_t cellCount = 0;       // number of cells, without the mark that ends the row
  std::vector<bool> hasText;  // whether each cell contains text
  uint32_t end = 0;           // position after the row
  // Whether a mark ends the row. Otherwise, the paragraphs up to `end` don't form a row.
  bool isComplete = false;
};

// Reads the table row at the beginning of the range.
Row ReadRow(const Document& document, Range range);

class TableConverterBase {
 public:
  // The table can't extend beyond the position `end`.
  TableConverterBase(const Document& document, Row first, uint32_t end)
      : document_(document), out_(document.out), end_(end), row_(std::move(first)) {}
  virtual ~TableConverterBase() = default;

  // Reports whether the text of the current cell is hidden, because the cell is merged into the previous one
  // or covered by a cell above it.
  bool IsInMergedCell() const { return mergedLeft_ > 0 || IsCellCovered(cell_); }
  void EndCell();
  // Returns false after the last row. The caller must then close the table.
  bool EndRow();
  virtual void Close() = 0;

 protected:
  // Sends the format of the cell that ends here. `mergedCount` is the number of cells that are merged into
  // it.
  virtual void FormatCell(size_t cellIndex, size_t mergedCount) = 0;
  // Reports whether a cell from a row above extends over this cell.
  virtual bool IsCellCovered(size_t /*index*/) const { return false; }
  virtual bool HasMoreColumns() const = 0;
  // Sends the code for a new row, and stores `next` in `row_`.
  virtual void BeginRow(Row next) = 0;
  // Returns the row after this one. If the table ends here, `isComplete` is false in the result.
  Row ReadNextRow(const Row& row) const { return ReadRow(document_, {row.end, end_}); }

  const Document& document_;
  ImportedDocumentStream& out_;
  const uint32_t end_;
  Row row_;
  size_t cell_ = 0;  // number of cells in the current row that are already complete

 private:
  size_t mergedLeft_ = 0;
  bool hasCell_ = false;  // whether the row has had a visible cell
};

}  // namespace word
