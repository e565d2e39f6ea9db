// A table is collected and written at its end: a row's definition stands before its cells, and depends on
// them, on the rows around it and on a format that may come last.
#pragma once

#include <optional>
#include <vector>

#include "filters/kit/blocks.h"
#include "filters/rtf/writing/formats.h"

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

  // Any format may be null.
  Table(Scratch& scratch, const tagTAVTABLE* format);

  // Where the open cell's paragraphs go. It opens one when there is none.
  Section& GetCellOutput();
  void FormatCell(const tagTAVCELL* format, flt::CellAttributes attributes);
  void MarkHeaderRow() { row_.isHeader = true; }
  bool HasOpenCell() const { return cell_.has_value(); }
  bool HasOpenRow() const { return cell_ || !row_.cells.empty(); }
  void EndCell();
  void EndRow();

  // The rows that have been ended. `lateFormat` counts when the table began without one.
  void Write(Section& out, FormatWriter& formats, const tagTAVTABLE* lateFormat);

 private:
  std::optional<tagTAVTABLE> format_;
  Section content_;
  std::vector<Row> rows_;
  Row row_;
  std::optional<Cell> cell_;
};

}  // namespace rtf
