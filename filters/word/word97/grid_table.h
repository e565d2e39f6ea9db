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
  bool HasColumnLeft() const override { return passed_ < TAVTABLE_MAX_COLUMNS; }
  void BeginNextRow() override;

  Row ReadRowAt(uint32_t position) const;
  tagTAVTABLE MakeFormat(const Tap& first, const Tap& last) const;
  void SetBorder(Side side, const Border& own, Side inRow, tagTAVCELL* cell) const;

  const Document& document_;
  const uint32_t end_;
  std::vector<int32_t> edges_;
  std::array<Border, 6> borders_;  // as the table's format has them
  size_t passed_ = 0;              // the columns of the row's cells so far
  bool isFirstRow_ = true;
};

}  // namespace word::modern
