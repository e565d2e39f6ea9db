// A table, which is collected first and written at its end. This is necessary because the definition of a row
// precedes its cells, but depends on these cells, on the rows around it, and on a format that may be sent
// last.
#pragma once

#include <optional>
#include <vector>

#include "filters/kit/blocks.h"
#include "filters/kit/table_cell_column_finder.h"
#include "filters/rtf/writing/formatting_writer.h"

namespace rtf {

class Table {
 public:
  struct Cell {
    tagTAVCELL format{};
    flt::CellAttributes attributes;
    Range content;
  };
  struct Row {
    bool isHeader = false;
    std::vector<Cell> cells;
  };

  // All formats that are passed to this class can be null. `columnCount` can be too small: some senders don't
  // know the number of columns in advance.
  Table(TemporaryFiles& scratch, const tagTAVTABLE* format, size_t columnCount);

  // Returns the output for the paragraphs of the current cell. Begins a new cell if none is open.
  RtfTextBuffer& GetCellOutput();
  // Returns the width of the text in the current cell, in twips. If the sender hasn't specified the width of
  // the columns yet, this is an estimate.
  int32_t GetCellTextWidth();
  void FormatCell(const tagTAVCELL* format, flt::CellAttributes attributes);
  void MarkHeaderRow() { row_.isHeader = true; }
  bool HasOpenCell() const { return cell_.has_value(); }
  bool HasOpenRow() const { return cell_ || !row_.cells.empty(); }
  void EndCell();
  void EndRow();

  // Writes all completed rows. `fallbackFormat` is used only if the table began without a format.
  void Write(RtfTextBuffer& out, FormattingWriter& formats, const tagTAVTABLE* fallbackFormat);

 private:
  std::optional<tagTAVTABLE> format_;
  const size_t columnCount_;
  RtfTextBuffer content_;
  std::vector<Row> rows_;
  Row row_;
  std::optional<Cell> cell_;
  flt::TableCellColumnFinder columns_;
};

}  // namespace rtf
