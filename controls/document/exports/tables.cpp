// Exported functions that describe the table that contains the selection.
#include <cmath>

#include "controls/document/exports/export_frame.h"
#include "controls/document/view/strings.enu.h"

using namespace document;

namespace {

// Calls `question` with the location of the caret or the anchor, depending on `end`. Returns 0 outside
// tables.
template <class Question>
auto AskInTable(ZWND window, Position Selection::*end, Question question) {
  return GetFromDocument(window, [&](View& view) {
    const TextLocation place = view.Records().Locate(view.GetSelection().*end);
    return place.table ? question(place) : 0;
  });
}

// Calls `question` with the location of the selection's start, and with the view. Returns 0 unless the whole
// selection is in one table.
template <class Question>
auto AskSelectedTable(ZWND window, Question question) {
  return GetFromDocument(window, [&](View& view) {
    const Selection& selection = view.GetSelection();
    // The flag is tested first because the questions dereference `place.table` or `place.cell`.
    // They see the cell at the selection's start, so differences between the selected cells have
    // to come from the view.
    return selection.isInTable ? question(view.Records().Locate(selection.start), view) : 0;
  });
}

// For each column of a row (or each row of a column), sets the flag if its cell also covers the next one.
// `owner` returns the index of the cell at a position. Returns the number of flags written.
uint32_t GiveMerges(int32_t* flags, uint32_t capacity, uint32_t places,
                    const std::function<size_t(uint32_t)>& owner) {
  const uint32_t count = std::min(capacity, places);
  // Looking ahead stops at the table's last place, whose flag is therefore 0. The bound is
  // `places` and not `count`, so the last flag in a short buffer is still right. If the first of
  // three columns is merged with the second, the owners are for example 0, 0, 1 and the flags 1,
  // 0, 0.
  for (uint32_t at = 0; at < count; ++at) flags[at] = at + 1 < places && owner(at) == owner(at + 1);
  return count;
}

// Returns how many columns or rows the caret's cell covers beyond its first one: a span of 3 gives
// 2. An unmerged cell gives 0, and so does a caret outside tables. If the check for editing fails,
// its nonzero code is returned instead.
int32_t FurtherPlaces(ZWND window, uint32_t Cell::*span) {
  if (const int32_t refusal =
          CallDocument(window, [](DocumentWindow& document) { document.CheckEditable(); }))
    return refusal;
  return AskInTable(window, &Selection::caret,
                    [&](const TextLocation& place) { return static_cast<int32_t>(place.cell->*span - 1); });
}

}  // namespace

uint32_t Document_GetTableCols(ZWND window) {
  return AskSelectedTable(window, [](const TextLocation& place, View&) { return place.table->Columns(); });
}

uint32_t Document_GetTableRows(ZWND window) {
  return AskSelectedTable(window, [](const TextLocation& place, View&) { return place.table->Rows(); });
}

uint32_t Document_GetTableHeaderCols(ZWND window) {
  return AskSelectedTable(window,
                          [](const TextLocation& place, View&) { return place.table->HeaderColumns(); });
}

uint32_t Document_GetTableHeaderRows(ZWND window) {
  return AskSelectedTable(window, [](const TextLocation& place, View&) { return place.table->HeaderRows(); });
}

// Columns count from 0, as in `CellIndexAt`, so 0 can mean the first column or a caret outside
// tables.
uint32_t Document_GetCaretCol(ZWND window) {
  return AskInTable(window, &Selection::caret, [](const TextLocation& place) { return place.cell->column; });
}

uint32_t Document_GetCaretRow(ZWND window) {
  return AskInTable(window, &Selection::caret, [](const TextLocation& place) { return place.cell->row; });
}

uint32_t Document_GetAnchorCol(ZWND window) {
  return AskInTable(window, &Selection::anchor, [](const TextLocation& place) { return place.cell->column; });
}

uint32_t Document_GetAnchorRow(ZWND window) {
  return AskInTable(window, &Selection::anchor, [](const TextLocation& place) { return place.cell->row; });
}

uint32_t Document_GetTableMergedCols(ZWND window, int32_t* flags, uint32_t capacity) {
  return AskInTable(window, &Selection::caret, [&](const TextLocation& place) {
    return GiveMerges(flags, capacity, place.table->Columns(),
                      [&](uint32_t column) { return place.table->CellIndexAt(place.cell->row, column); });
  });
}

uint32_t Document_GetTableMergedRows(ZWND window, int32_t* flags, uint32_t capacity) {
  return AskInTable(window, &Selection::caret, [&](const TextLocation& place) {
    return GiveMerges(flags, capacity, place.table->Rows(),
                      [&](uint32_t row) { return place.table->CellIndexAt(row, place.cell->column); });
  });
}

int32_t Document_GetCellMergeRight(ZWND window) {
  return FurtherPlaces(window, &Cell::columns);
}

int32_t Document_GetCellMergeDown(ZWND window) {
  return FurtherPlaces(window, &Cell::rows);
}

// Reports a caret outside tables as a failure, unlike the functions that return 0 there. With a
// capacity of 0 nothing is written, but this check still runs.
int32_t Document_GetTableWidths(ZWND window, int32_t* widths, uint32_t capacity) {
  return CallDocument(window, [&](View& view) {
    const Position caret = view.GetSelection().caret;
    const TableLayout* const table = view.Records().GetLayout(caret.record).FindLine(caret.offset).table;
    if (!table) controls::Fail(ZRCTRL_FAILED, msg::kNotInTable);
    for (uint32_t column = 0; column < std::min(capacity, table->table->Columns()); ++column) {
      const double twips =
          view.GetTypesetter().ToTwips(table->columnEdges[column + 1] - table->columnEdges[column]);
      // Rounding up keeps fractions of a twip: at 600 units per inch, 101 units are 242.4 twips
      // and give 243. The limit comes before the cast, because casting a double that is too large
      // for the integer is undefined.
      widths[column] = static_cast<int32_t>(std::min<double>(std::ceil(twips), INT32_MAX));
    }
  });
}

int32_t Document_GetTableFormat(ZWND window, tagTAVTABLE* format) {
  return AskSelectedTable(window, [&](const TextLocation& place, View&) {
    *format = place.table->Format();
    // This has to follow the copy, which overwrites the whole structure including its mask.
    format->mask = kAllMembers;
    return 1;
  });
}

int32_t Document_GetCellFormat(ZWND window, tagTAVCELL* format) {
  return AskSelectedTable(window, [&](const TextLocation& place, View& view) {
    *format = place.table->GetEffectiveFormat(*place.cell);
    // Members marked as mixed lose their bits: if `cells` is 5, bits 0 and 2 are cleared. The
    // values themselves come from the cell at the selection's start.
    format->mask = ~view.GetMixedAttributes().cells;
    return 1;
  });
}

int32_t Document_GetHeaderCol(ZWND window) {
  return AskSelectedTable(window, [](const TextLocation& place, View& view) {
    // If the cells aren't mixed, the one at the selection's start answers for all of them.
    return view.GetMixedAttributes().headerColumn ? DOCUMENT_MIXED : place.cell->isHeaderColumn;
  });
}

int32_t Document_GetHeaderRow(ZWND window) {
  return AskSelectedTable(window, [](const TextLocation& place, View& view) {
    return view.GetMixedAttributes().headerRow ? DOCUMENT_MIXED : place.cell->isHeaderRow;
  });
}
