// A table that becomes several: a new one begins wherever the rows change their format.
#pragma once

#include "filters/word/walk/table.h"

namespace word::early {

class SplitTable final : public Table {
 public:
  // Sends the beginning of the table that begins the range. Its format goes with its end.
  SplitTable(const Document& document, Range range);

  void Close() override { SendEnd(false); }

 private:
  void FormatCell(size_t index, size_t merged) override;
  bool HasColumnLeft() const override { return cell_ < TAVTABLE_MAX_COLUMNS; }
  void BeginNextRow() override;

  Row ReadRowAt(uint32_t position) const;
  void SendEnd(bool isContinued);

  const Document& document_;
  const uint32_t end_;
  bool isContinuation_ = false;
};

}  // namespace word::early
