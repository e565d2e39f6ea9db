// Exported functions that describe the table that contains the selection.
#include <cmath>

#include "controls/document/api/exception_safe_api_wrappers.h"
#include "controls/document/view/strings.enu.h"

using namespace document;

namespace {

// Calls `getValue` with the location of the caret or the anchor, depending on `end`. Returns 0 outside
// tables.
template <class Question>
auto GetFromTable(ZWND window, Position Selection::*end, Question getValue) {
  // `end` is a pointer to a member of `Selection`, so one template serves both the caret and the
  // anchor.
  return GetFromDocument(window, [&](DocumentViewModel& view) {
    const TextLocation location = view.Records().Locate(view.GetSelection().*end);
    // `getValue` runs only if there is a table, so it may use `location.table` and `location.cell`
    // without a check of its own.
    return location.table ? getValue(location) : 0;
  });
}

// Calls `getValue` with the location of the selection's start, and with the view. Returns 0 unless the whole
// selection is in one table.
template <class Question>
auto GetFromSelectedTable(ZWND window, Question getValue) {
  return GetFromDocument(window, [&](DocumentViewModel& view) {
    const Selection& selection = view.GetSelection();
    // `isInTable` is tested before the start is located, so `getValue` can rely on a table and a
    // cell here too. The view is passed along for questions about mixed attributes.
    return selection.isInTable ? getValue(view.Records().Locate(selection.start), view) : 0;
  });
}

// Describes merged cells in a row (or a column). Sets a flag for each column (or row) whose cell also covers
// the next one. `getCellIndex` returns the index of the cell at a position. Returns the number of flags
// written.
uint32_t WriteMergeFlags(int32_t* flags, uint32_t capacity, uint32_t lineCount,
                         const std::function<size_t(uint32_t)>& getCellIndex) {
  // Never writes past the caller's buffer. With a capacity of 0, `flags` is not touched and may be
  // null.
  const uint32_t count = std::min(capacity, lineCount);
  // The neighbor is checked against `lineCount` and not `count`, so the last flag is right even if
  // the buffer is too short. Four columns with cell indexes 0, 1, 1, 2 give 0, 1, 0, 0, and a
  // capacity of 2 gives 0, 1. The last column has no neighbor and gets 0.
  for (uint32_t at = 0; at < count; ++at)
    flags[at] = at + 1 < lineCount && getCellIndex(at) == getCellIndex(at + 1);
  return count;
}

// `span` selects the cell's width in columns or its height in rows.
int32_t GetAdditionalSpan(ZWND window, uint32_t Cell::*span) {
  // If `CheckEditable` throws, its code is returned in place of a span, and the table is not
  // looked at.
  if (const int32_t error = CallDocument(window, [](DocumentWindow& document) { document.CheckEditable(); }))
    return error;
  return GetFromTable(window, &Selection::caret, [&](const TextLocation& location) {
    // The span includes the cell itself, so a cell across 3 columns gives 2, and an unmerged cell
    // gives 0.
    return static_cast<int32_t>(location.cell->*span - 1);
  });
}

}  // namespace

uint32_t Document_GetTableCols(ZWND window) {
  // Returns 0 if the selection is not within one table, which lets the host use this as a test as
  // well.
  return GetFromSelectedTable(
      window, [](const TextLocation& location, DocumentViewModel&) { return location.table->Columns(); });
}

uint32_t Document_GetTableRows(ZWND window) {
  return GetFromSelectedTable(
      window, [](const TextLocation& location, DocumentViewModel&) { return location.table->Rows(); });
}

uint32_t Document_GetTableHeaderCols(ZWND window) {
  return GetFromSelectedTable(window, [](const TextLocation& location, DocumentViewModel&) {
    return location.table->HeaderColumns();
  });
}

uint32_t Document_GetTableHeaderRows(ZWND window) {
  return GetFromSelectedTable(
      window, [](const TextLocation& location, DocumentViewModel&) { return location.table->HeaderRows(); });
}

uint32_t Document_GetCaretCol(ZWND window) {
  // Columns and rows count from 0, so 0 can mean the first column as well as a caret outside a
  // table.
  return GetFromTable(window, &Selection::caret,
                      [](const TextLocation& location) { return location.cell->column; });
}

uint32_t Document_GetCaretRow(ZWND window) {
  return GetFromTable(window, &Selection::caret,
                      [](const TextLocation& location) { return location.cell->row; });
}

uint32_t Document_GetAnchorCol(ZWND window) {
  return GetFromTable(window, &Selection::anchor,
                      [](const TextLocation& location) { return location.cell->column; });
}

uint32_t Document_GetAnchorRow(ZWND window) {
  return GetFromTable(window, &Selection::anchor,
                      [](const TextLocation& location) { return location.cell->row; });
}

uint32_t Document_GetTableMergedCols(ZWND window, int32_t* flags, uint32_t capacity) {
  return GetFromTable(window, &Selection::caret, [&](const TextLocation& location) {
    // Walks along the caret's row. Two neighboring columns that yield the same cell index belong
    // to one merged cell.
    return WriteMergeFlags(flags, capacity, location.table->Columns(), [&](uint32_t column) {
      return location.table->CellIndexAt(location.cell->row, column);
    });
  });
}

uint32_t Document_GetTableMergedRows(ZWND window, int32_t* flags, uint32_t capacity) {
  return GetFromTable(window, &Selection::caret, [&](const TextLocation& location) {
    // The counterpart for rows: the column stays fixed at the caret's cell while the row varies.
    return WriteMergeFlags(flags, capacity, location.table->Rows(), [&](uint32_t row) {
      return location.table->CellIndexAt(row, location.cell->column);
    });
  });
}

int32_t Document_GetCellMergeRight(ZWND window) {
  return GetAdditionalSpan(window, &Cell::columns);
}

int32_t Document_GetCellMergeDown(ZWND window) {
  return GetAdditionalSpan(window, &Cell::rows);
}

int32_t Document_GetTableWidths(ZWND window, int32_t* widths, uint32_t capacity) {
  return CallDocument(window, [&](DocumentViewModel& view) {
    const Position caret = view.GetSelection().caret;
    // Widths come from the typeset layout of the caret's line, not from the table's format.
    const TableLayout* const table = view.Records().GetLayout(caret.record).FindLine(caret.offset).table;
    // An error is needed here, because this function returns 0 for success, so 0 cannot mean "not
    // in a table" as it does in the functions above.
    if (!table) controls::Fail(ZRCTRL_FAILED, msg::kNotInTable);
    for (uint32_t column = 0; column < std::min(capacity, table->table->Columns()); ++column) {
      // There is one more edge than there are columns. Edges at 0, 100 and 250 give widths of 100
      // and 150 in layout units, which are then converted to twips.
      const double twips =
          view.GetTypesetter().ToTwips(table->columnEdges[column + 1] - table->columnEdges[column]);
      // Rounds up, so 1439.2 twips become 1440. The limit is applied before the cast, because
      // converting a double that does not fit into an int32_t is undefined.
      widths[column] = static_cast<int32_t>(std::min<double>(std::ceil(twips), INT32_MAX));
    }
  });
}

int32_t Document_GetTableFormat(ZWND window, tagTAVTABLE* format) {
  return GetFromSelectedTable(window, [&](const TextLocation& location, DocumentViewModel&) {
    *format = location.table->Format();
    // A table has a single format, so no member can be mixed and all are marked as valid. This
    // must follow the assignment, which overwrites the mask.
    format->mask = kAllMembers;
    return 1;
  });
}

int32_t Document_GetCellFormat(ZWND window, tagTAVCELL* format) {
  return GetFromSelectedTable(window, [&](const TextLocation& location, DocumentViewModel& view) {
    *format = location.table->GetEffectiveFormat(*location.cell);
    // The values come from the cell at the start of the selection. Members that differ among the
    // selected cells lose their mask bit, so the host can tell which values hold for the whole
    // selection.
    format->mask = ~view.GetMixedAttributes().cells;
    return 1;
  });
}

int32_t Document_GetHeaderCol(ZWND window) {
  return GetFromSelectedTable(window, [](const TextLocation& location, DocumentViewModel& view) {
    // A mixed selection takes precedence. Otherwise the cell at the start speaks for all selected
    // cells.
    return view.GetMixedAttributes().headerColumn ? DOCUMENT_MIXED : location.cell->isHeaderColumn;
  });
}

int32_t Document_GetHeaderRow(ZWND window) {
  return GetFromSelectedTable(window, [](const TextLocation& location, DocumentViewModel& view) {
    return view.GetMixedAttributes().headerRow ? DOCUMENT_MIXED : location.cell->isHeaderRow;
  });
}
