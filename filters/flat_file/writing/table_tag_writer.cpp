/*
 * Turns the codes for tables, rows and cells into text, using the table state of the innermost
 * content. The code for a table or cell contains its format, which may arrive after the text, so
 * the beginning is held back until the format is known or the table or cell ends. WriteTableCode
 * checks each code against the state and passes it on. Rows and cells that were left out are begun
 * on the way.
 */
#include <utility>

#include "filters/flat_file/writing/export_filter.h"

namespace flat {

int32_t ToTMF::WriteTableCode(const flt::Code& code) {
  std::optional<Table>& table = contents_.back().table;
  // Refuses a table within a table of the same content, and other codes outside a table. From here
  // on, `table` has a value unless the code is TF_BEGIN_TABLE.
  if (table.has_value() == (code.code == TF_BEGIN_TABLE)) return TFERR_REFUSED;
  if ((code.code == TF_ROWBRK || code.code == TF_COLBRK) && table->flags & FLTTABLE_NO_BREAKS)
    return TFERR_NOT_HANDLED;
  // An automatic cell can be taken over only while it is pending and empty. This must be read
  // before the next line resets it.
  const auto automatic =
      table && table->IsCellPending() && table->cellContent.empty() ? table->automatic : Table::kNothing;
  if (table) table->automatic = Table::kNothing;
  // The automatic row serves as the row requested here, and its cell remains available for a
  // following TF_BEGIN_CELL. A header row can't reuse it, because "<RO>" has been written without
  // HE.
  if (code.code == TF_BEGIN_ROW && automatic == Table::kRowAndCell && !(code.number & FLTCELL_HEADER_ROW)) {
    table->automatic = Table::kCell;
    return 0;
  }
  // Forgets the automatic cell, so that EndCell doesn't write an empty one before the requested
  // cell.
  if (code.code == TF_BEGIN_CELL && automatic != Table::kNothing) table->state = Table::kNoCell;
  switch (code.code) {
    case TF_BEGIN_TABLE:
      BeginTable(code);
      break;
    case TF_END_TABLE:
      EndTable(code.DataAs<tagTAVTABLE>());
      break;
    case TF_BEGIN_ROW:
    case TF_ROWBRK:
      BeginRow(code.number & FLTCELL_HEADER_ROW);
      break;
    case TF_CELLFORMAT:
      EnsureCell();
      if (table->IsCellPending()) WriteCell(code.DataAs<tagTAVCELL>(), code.number);
      break;
    default:
      if (code.code == TF_COLBRK) EnsureCell();
      // Text before the first cell code belongs to that cell, so TF_BEGIN_CELL doesn't end it. A
      // column break does.
      if (code.code == TF_COLBRK || table->state != Table::kFirstCellBegunByText) EndCell();
      BeginCell(code.DataAs<tagTAVCELL>(), code.number);
  }
  return 0;
}

void ToTMF::BeginTable(const flt::Code& code) {
  const auto* format = code.DataAs<tagTAVTABLE>();
  const auto flags = static_cast<uint32_t>(code.number);
  const bool isPending = !format && !(flags & FLTTABLE_EARLY_FORMATS);
  Write(kLineEnd);
  // The flags store the number of columns minus one: 2 means three columns.
  if (!isPending)
    Write(isVersion31_ || (format && format->mask) ? formatter_.Table(format, (flags & FLTTABLE_COLUMNS) + 1)
                                                   : "<TA>");
  Table& table = contents_.back().table.emplace(Table{flags, isPending});
  if (!table.IsAutomatic()) return;
  BeginRow(false);
  // Must follow BeginRow, which sets kCell itself.
  table.automatic = Table::kRowAndCell;
}

void ToTMF::BeginRow(bool isHeader) {
  Table& table = *contents_.back().table;
  EndCell();
  table.isHeaderRow = isHeader && !isVersion31_;
  Write(table.isHeaderRow ? "\r\n<RO,HE>" : "\r\n<RO>", contents_.size(), false);
  table.state = Table::kNoCell;
  if (!table.IsAutomatic()) return;
  BeginCell(nullptr, 0);
  table.automatic = Table::kCell;
}

void ToTMF::BeginCell(const tagTAVCELL* format, uintptr_t attributes) {
  Table& table = *contents_.back().table;
  if (table.state == Table::kNoRow) BeginRow(false);
  table.state = Table::kCellPending;
  if (format || attributes || table.flags & FLTTABLE_EARLY_FORMATS) WriteCell(format, attributes);
}

// Begins a cell if text follows directly after the beginning of a table or row, because all text in a table
// must be in a cell.
void ToTMF::EnsureCell() {
  std::optional<Table>& table = contents_.back().table;
  // Relies on kNoRow and kNoCell being the lowest states.
  if (!table || table->state > Table::kNoCell) return;
  if (table->state == Table::kNoRow) BeginRow(false);
  table->state = Table::kFirstCellBegunByText;
}

void ToTMF::WriteCell(const tagTAVCELL* format, uintptr_t attributes) {
  Table& table = *contents_.back().table;
  flt::CellAttributes cell = flt::CellAttributes::Unpack(attributes);
  if (table.isHeaderRow) cell.flags &= ~FLTCELL_HEADER_ROW;  // the code for the row already specifies this
  table.state = Table::kCellWritten;
  Write(formatter_.Cell(format, cell) + std::exchange(table.cellContent, {}));
}

void ToTMF::EndCell() {
  Table& table = *contents_.back().table;
  if (table.IsCellPending()) WriteCell(nullptr, 0);
  if (table.state != Table::kCellWritten) return;
  Write("</CE>");
  table.state = Table::kNoCell;
}

void ToTMF::EndTable(const tagTAVTABLE* format) {
  std::optional<Table>& open = contents_.back().table;
  if (!open) return;
  if (open->IsCellPending()) WriteCell(nullptr, 0);
  // Takes the table out of the content first, so that its code and collected text are written as
  // part of what surrounds it.
  const Table table = *std::exchange(open, std::nullopt);
  if (table.isPending) Write(formatter_.Table(format, (table.flags & FLTTABLE_COLUMNS) + 1) + table.content);
  Write("</TA>\r\n");
}

}  // namespace flat
