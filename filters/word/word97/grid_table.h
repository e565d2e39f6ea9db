// A table as one grid: its columns lie between the edges of all rows, and a cell spans as many as it covers.
// Where the rows differ too much for that, it ends and another begins.
#pragma once

#include "filters/word/word97/grid.h"

namespace word::modern {

class GridTable final : public Table {
 public:
  // Reads ahead as many rows as fit, and sends the beginning.
  GridTable(const Document& document, Row first, uint32_t end);

  void Close() override { out_.Send(TF_END_TABLE); }

 private:
  void FormatCell(size_t index, size_t merged) override;
  bool IsCovered(size_t index) const override;
  bool HasColumnLeft() const override { return passedColumns_ < TAVTABLE_MAX_COLUMNS; }
  void BeginRow(Row next) override;

  using CellNumber = std::pair<size_t, size_t>;  // with that of its row
  struct Span {
    bool isCovered = false;   // by a cell above
    uint8_t extraRows = 0;    // that it covers itself
    Border bottom;            // of the last of them
    bool reachesEnd = false;  // of the table
  };
  // By their left and right edges, the cells of a row that may cover those below.
  using OpenSpans = std::map<std::pair<int32_t, int32_t>, CellNumber>;

  // The rows from the current one on that share a grid.
  tagTAVTABLE ReadTablePart();
  bool IsLast(const Row& row) const { return row.end == tableEnd_; }
  OpenSpans JoinToRowAbove(const Row& row, size_t number, const OpenSpans& above);
  tagTAVTABLE MakeFormat(const Tap& first, const Tap& last) const;
  void SetBorder(Side side, const Border& own, Side inRow, tagTAVCELL* cell) const;

  uint32_t partEnd_ = 0;
  uint32_t tableEnd_ = 0;  // 0 when another part follows
  std::vector<int32_t> edges_;
  std::array<Border, 6> borders_;     // as the table's format has them
  size_t passedColumns_ = 0;          // the columns of the row's cells so far
  std::map<CellNumber, Span> spans_;  // the others have none
  size_t rowNumber_ = 0;              // in all parts
};

}  // namespace word::modern
