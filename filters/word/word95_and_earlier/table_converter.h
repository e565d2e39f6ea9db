// A table that can become several tables in the infobase: a new one begins wherever the alignment, the edges
// or the borders of the rows change.
#pragma once

#include "filters/word/conversion/table_converter_base.h"

namespace word::early {

class TableConverter27 final : public TableConverterBase {
 public:
  // Sends the code that begins the table. The table's format is sent with the code that ends it.
  TableConverter27(const Document& document, Row first, uint32_t end);

  void Close() override { SendTableEnd(false); }

 private:
  void FormatCell(size_t index, size_t merged) override;
  bool HasMoreColumns() const override { return cell_ < TAVTABLE_MAX_COLUMNS; }
  void BeginRow(Row next) override;

  void SendTableEnd(bool isContinued);

  bool isContinuation_ = false;
};

}  // namespace word::early
