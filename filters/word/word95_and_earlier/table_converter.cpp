/*
 * Turns rows into table codes, where each table's format is known only when it ends. The
 * constructor opens a table, and row_ holds the row whose format SendTableEnd will send. BeginRow
 * compares the next row with it, then either adds a row break or closes the table and opens a
 * continuation.
 */
#include "filters/word/word95_and_earlier/table_converter.h"

namespace word::early {

TableConverter27::TableConverter27(const Document& document, Row first, uint32_t end)
    : TableConverterBase(document, std::move(first), end) {
  out_.Send(TF_BEGIN_TABLE, nullptr, FLTTABLE_AUTOMATIC);
}

void TableConverter27::FormatCell(size_t index, size_t merged) {
  const Tap& tap = row_.tap;
  tagTAVCELL cell = ConvertCell(tap, index);
  for (const Side side : {kTop, kLeft, kBottom, kRight})
    SetCellBorder(side, tap.GetCell(index).borders[side], &cell);
  // A merged cell ends where the last cell it covers ends. With index 1 and merged 2, the right
  // border comes from cell 3 and replaces the one set in the loop.
  SetCellBorder(kRight, tap.GetCell(index + merged).borders[kRight], &cell);
  const flt::CellAttributes word{.flags = static_cast<uint8_t>(tap.isHeader ? FLTCELL_HEADER_ROW : 0u),
                                 .extraColumns = static_cast<uint8_t>(merged)};
  out_.Send(TF_CELLFORMAT, &cell, word.Pack());
}

void TableConverter27::BeginRow(Row next) {
  if (next.tap.jc == row_.tap.jc && next.tap.edges == row_.tap.edges &&
      next.tap.borders == row_.tap.borders) {
    out_.Send(TF_ROWBRK);
  } else {
    // This must come before row_ and isContinuation_ change, because it describes the part that
    // ends here.
    SendTableEnd(true);
    out_.Send(TF_BEGIN_TABLE, nullptr, FLTTABLE_AUTOMATIC);
    isContinuation_ = true;
  }
  row_ = std::move(next);
}

void TableConverter27::SendTableEnd(bool isContinued) {
  const Tap& tap = row_.tap;
  tagTAVTABLE table = ConvertRow(tap);
  if (!tap.cells.empty()) {
    table.mask |= TAVTABLE_COLUMNS | TAVTABLE_LEFTINDENT;
    // There is one more edge than there are cells. Edges that run backwards, such as 1440 and
    // 1000, give a width of 0.
    table.leftIndent = tap.edges[0] + tap.dxaGapHalf;
    table.columnCount = static_cast<uint32_t>(tap.cells.size());
    for (size_t i = 0; i < tap.cells.size(); ++i)
      table.columnWidths[i] = std::max(tap.edges[i + 1] - tap.edges[i], 0);
  }
  if (tap.mask & Tap::kBorders) {
    for (const Side side : {kTop, kLeft, kBottom, kRight, kBetweenRows, kBetweenColumns})
      SetTableBorder(side, tap.borders[side], &table);
  }
  FitPaddingToBorders(&table);
  // Leave no space between the parts of a split table, and separate them with the border between rows.
  if (isContinued) {
    table.mask |= TAVTABLE_SPACEAFTER;
    table.bottomBorder = table.rowBorder;
  }
  if (isContinuation_) {
    table.mask |= TAVTABLE_SPACEBEFORE;
    table.topBorder = table.rowBorder;
  }
  out_.Send(TF_END_TABLE, &table);
}

}  // namespace word::early
