// A table while its text is walked. Each cell ends with a cell mark, and each row with one more, in a
// paragraph of its own that holds the row's format: so formats are read ahead.
#pragma once

#include "filters/word/model/document.h"

namespace word {

struct Row {
  Tap tap;
  size_t cellCount = 0;       // by its marks
  std::vector<bool> hasText;  // each cell
  uint32_t end = 0;           // behind its own mark, or where the paragraphs end that lack one
  bool isComplete = false;    // it has that mark; else its paragraphs are no row
};

// What begins the range.
Row ReadRow(const Document& document, Range range);

class Table {
 public:
  // The table ends before `end`.
  Table(const Document& document, Row first, uint32_t end)
      : document_(document), out_(document.out), end_(end), row_(std::move(first)) {}
  virtual ~Table() = default;

  // The text of a cell that is merged into the one before it is not shown, nor is one that lies under
  // another.
  bool IsInMergedCell() const { return mergedLeft_ > 0 || IsCovered(cell_); }
  void EndCell();
  // False when it was the last, and the table is to be closed.
  bool EndRow();
  virtual void Close() = 0;

 protected:
  // The format of the cell that ends, with so many merged into it.
  virtual void FormatCell(size_t index, size_t merged) = 0;
  // By a cell of a row above.
  virtual bool IsCovered(size_t /*index*/) const { return false; }
  virtual bool HasColumnLeft() const = 0;
  // Sends the break and makes it `row_`.
  virtual void BeginRow(Row next) = 0;
  // The one that follows, if there is any.
  Row ReadNext(const Row& row) const { return ReadRow(document_, {row.end, end_}); }

  const Document& document_;
  Output& out_;
  const uint32_t end_;
  Row row_;
  size_t cell_ = 0;  // how many of the row have ended

 private:
  size_t mergedLeft_ = 0;
  bool hasCell_ = false;  // the row, one that is shown
};

}  // namespace word
