// A table whose rows share a grid of columns. The grid has a column edge wherever any row has a cell edge,
// and each cell spans the columns that it covers. If the rows are too different for a common grid, the table
// ends and another one begins.
#pragma once

#include "filters/word/word97/table_grid.h"

namespace word::modern {

class TableConverter97 final : public TableConverterBase {
 public:
  // Reads as many rows as fit in a common grid, and sends the beginning of the table.
  TableConverter97(const Document& document, Row first, uint32_t end);

  void Close() override { out_.Send(TF_END_TABLE); }

 private:
  void FormatCell(size_t index, size_t merged) override;
  bool IsCellCovered(size_t index) const override;
  bool HasMoreColumns() const override { return passedColumns_ < TAVTABLE_MAX_COLUMNS; }
  void BeginRow(Row next) override;

  using CellNumber = std::pair<size_t, size_t>;  // indexes of the row and the cell
  struct Span {
    bool isCovered = false;   // whether a cell above covers this one
    uint8_t extraRows = 0;    // number of rows that the cell spans in addition to its own
    Border bottom;            // bottom border of the last row that the cell covers
    bool reachesEnd = false;  // whether the cell extends to the end of the table
  };
  // The cells of a row that may extend into the next row, by their left and right edges.
  using OpenSpans = std::map<std::pair<int32_t, int32_t>, CellNumber>;

  // Reads the rows that share a grid, beginning with the current one. Returns the format of their table.
  tagTAVTABLE ReadTablePart();
  bool IsLastRow(const Row& row) const { return row.end == tableEnd_; }
  OpenSpans JoinToRowAbove(const Row& row, size_t number, const OpenSpans& spansAbove);
  tagTAVTABLE MakeFormat(const Tap& first, const Tap& last) const;
  void SetBorder(Side side, const Border& cellBorder, Side rowSide, tagTAVCELL* cell) const;

  uint32_t partEnd_ = 0;
  uint32_t tableEnd_ = 0;  // position after the last row of the table; 0 if another part of the table follows
  std::vector<int32_t> edges_;
  std::array<Border, 6> borders_;     // borders that the table's format sets
  size_t passedColumns_ = 0;          // number of columns that the row has filled so far
  std::map<CellNumber, Span> spans_;  // contains only cells that cover others or are covered
  size_t rowNumber_ = 0;              // index of the current row, counted across all parts of the table
};

}  // namespace word::modern
