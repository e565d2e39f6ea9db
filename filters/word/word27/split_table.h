// A table that becomes several: a new one begins wherever the rows change their format.
#pragma once

#include "filters/word/walk/table.h"

namespace word::early {

class SplitTable final : public Table {
 public:
  // Sends the beginning. The format goes with the end.
  SplitTable(const Document& document, Row first, uint32_t end);

  void Close() override { SendEnd(false); }

 private:
  void FormatCell(size_t index, size_t merged) override;
  bool HasColumnLeft() const override { return cell_ < TAVTABLE_MAX_COLUMNS; }
  void BeginRow(Row next) override;

  void SendEnd(bool isContinued);

  bool isContinuation_ = false;
};

}  // namespace word::early
