// A table as one grid: its columns lie between the edges of all rows, and a cell spans as many as it covers.
#pragma once

#include "filters/word/walk/table.h"

namespace word::modern {

class GridTable final : public Table {
 public:
  // Reads all rows of the table that begins the range, and sends its beginning.
  GridTable(const Document& document, Range range);

  void Close() override { out_.Send(TF_END_TABLE); }

 private:
  void FormatCell(size_t index, size_t merged) override;
  bool IsCovered(size_t index) const override;
  bool HasColumnLeft() const override { return passed_ < TAVTABLE_MAX_COLUMNS; }
  void BeginNextRow() override;

  using CellNumber = std::pair<size_t, size_t>;  // with that of its row
  struct Span {
    bool isCovered = false;   // by a cell above
    uint8_t furtherRows = 0;  // that it covers itself
    Border bottom;            // of the last of them
    bool reachesEnd = false;  // of the table
  };
  // By their left and right edges, the cells of a row that may cover those below.
  using Openings = std::map<std::pair<int32_t, int32_t>, CellNumber>;

  Row ReadRowAt(uint32_t position) const;
  Openings JoinToRowAbove(const Row& row, size_t number, const Openings& above);
  tagTAVTABLE MakeFormat(const Tap& first, const Tap& last) const;
  void SetBorder(Side side, const Border& own, Side inRow, tagTAVCELL* cell) const;

  const Document& document_;
  const uint32_t end_;
  std::vector<int32_t> edges_;
  std::array<Border, 6> borders_;     // as the table's format has them
  size_t passed_ = 0;                 // the columns of the row's cells so far
  std::map<CellNumber, Span> spans_;  // the others have none
  size_t rowNumber_ = 0;
};

}  // namespace word::modern
