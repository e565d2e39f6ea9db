/*
 * Runs the dialog for an existing table and the one for inserting a table. The first reads the
 * formats of the table and cells from the document, gives each page a function that writes its
 * changes back, and joins all changes into one undo step. The second only fills the caller's
 * tagTABLEINSERT and doesn't touch a document.
 */
#include "reader/editing/format_dialog_pages/border_page.h"
#include "reader/editing/format_dialog_pages/table_and_cell_pages.h"
#include "reader/editing/format_dialogs/selected_text_formatter.h"
#include "reader/editing/format_dialogs/sheets.enu.h"
#include "reader/editing/format_dialogs/text_and_table_format_dialogs.h"
#include "uikit/dialog/base_dialog.h"
#include "uikit/error/current_error.h"

namespace reader {
namespace {

using namespace desk;
using namespace uikit;

TableShape GetTableShape(ZWND document) {
  // At least one column is assumed, because the table page relies on shownWidths not being empty.
  const uint32_t columns = std::clamp<uint32_t>(Document_GetTableCols(document), 1, TAVTABLE_MAX_COLUMNS);
  TableShape shape{Document_GetTableRows(document), std::vector<int32_t>(columns),
                   Document_GetCaretCol(document)};
  Document_GetTableWidths(document, shape.shownWidths.data(), columns);
  return shape;
}

CellSettings GetCellSettings(ZWND document) {
  const tagTAVCELL cell = GetFormat(document, Document_GetCellFormat);
  const int32_t column = Document_GetHeaderCol(document), row = Document_GetHeaderRow(document);
  CellSettings settings{cell.mask & (TAVCELL_HEIGHT | TAVCELL_ALIGNMENT), cell.height, cell.alignment,
                        column == 1, row == 1};
  // A mixed header state leaves its mask bit unset. The value is false then, but without the bit
  // it doesn't count as a setting of the cells.
  if (column != DOCUMENT_MIXED) settings.mask |= CellSettings::kHeaderColumn;
  if (row != DOCUMENT_MIXED) settings.mask |= CellSettings::kHeaderRow;
  return settings;
}

// Both border pages have the same class, so each needs its own title to tell them apart. The title
// is set in a copy of the page description.
SheetPage CreatePageWithTitle(CZRPage& page, uint32_t title) {
  SheetPage result = page.Page();
  result.title = FormatResourceString(title);
  return result;
}

class InsertTableDialog : public CZRDialog {
 public:
  InsertTableDialog(ZWND owner, tagTABLEINSERT* table) : CZRDialog(113, owner), table_(table) {}

 private:
  static constexpr int kColumns = 100, kRows = 101, kWidth = 102;
  static constexpr int32_t kMaxRows = 2000, kMaxTableWidth = INT16_MAX;

  void OnInitDialog() override {
    InitSpinner(kColumns, static_cast<int32_t>(table_->columns), 1, TAVTABLE_MAX_COLUMNS, 1, kUnitPlain);
    InitSpinner(kRows, static_cast<int32_t>(table_->rows), 1, kMaxRows, 1, kUnitPlain);
    Length_SetupField(Window(), kWidth, MakeColumnWidthSetup(table_->unit));
    // The dialog has one width for all columns, so the first one stands for the rest.
    Length_SetValue(Window(), kWidth, table_->format.columnWidths[0]);
    for (const int field : {kColumns, kRows}) CorrectField(field);
    CZRDialog::OnInitDialog();
  }

  // Limits the value of a field to its range, displays the result in the field and returns it.
  int32_t CorrectField(int field) {
    // If no value can be read, the width becomes 0, which means "Auto", while the numbers of
    // columns and rows become 1.
    const int32_t value = Length_GetValueInRange(Window(), field).value_or(field == kWidth ? 0 : 1);
    Length_SetValue(Window(), field, value);
    return value;
  }

  void OnCommand(int id, int code) override {
    // The range test relies on the three fields having consecutive IDs.
    if (code == kLostFocus && id >= kColumns && id <= kWidth) CorrectField(id);
  }

  void OnOK() override {
    const int32_t columns = CorrectField(kColumns), rows = CorrectField(kRows), width = CorrectField(kWidth);
    // Only lengths can exceed the limit: 10 columns of 4000 make 40000, which is more than 32767.
    // "Auto" and percentages are 0 or negative, so they pass. On failure, the dialog stays open
    // and the caller's table is unchanged.
    if (columns * width > kMaxTableWidth) {
      SMessageBox(Window(), GetString(msg::kColumnsTooWide), GetString(msg::kInsertTable), kIconInformation,
                  {TwipsToLocalString(kMaxTableWidth, table_->unit)});
      return Dlg_FocusControl(Window(), kWidth);
    }
    table_->columns = columns;
    table_->rows = rows;
    // The whole format is replaced. A width of 0 gives a column count of 0, which stands for
    // automatic widths.
    table_->format = {
        .size = sizeof(tagTAVTABLE), .mask = TAVTABLE_COLUMNS, .columnCount = width ? table_->columns : 0};
    std::fill_n(table_->format.columnWidths, columns, width);
    SetGridLines(30, 15, &table_->format);
    EndDialog(kIdOk);
  }

  tagTABLEINSERT* table_;
};

}  // namespace

bool DoTableDialog(ZWND owner, ZWND document, TablePage startPage, int32_t lengthUnit) {
  tagTAVTABLE format = GetFormat(document, Document_GetTableFormat);
  format.mask = kAllFormatMembers;  // a single table can't have mixed values
  const auto getCellBorders = [document] { return GetBorder(GetFormat(document, Document_GetCellFormat)); };
  const auto applyToCells = [document](const FormatChange<CellSettings>& change, ZWND page) {
    return CheckFormatResult(SetCellSettings(document, change.format), page, msg::kCellFormat);
  };
  TableFormatPage table(
      {format, lengthUnit, MakeApplyProc(document, Document_SetTableFormat, msg::kTableFormat)},
      GetTableShape(document));
  CellFormatPage cell({GetCellSettings(document), lengthUnit, applyToCells});
  CBorderDlg cellBorder({getCellBorders(), lengthUnit,
                         MakeBorderApplyProc(document, Document_ChangeCellFormat, msg::kCellFormat)},
                        BorderKind::kCell);
  // Cells without border lines of their own display those of the table. So if the table's border lines
  // change, the page for cell borders has to be updated, too.
  const auto applyTableBorder = [&](const FormatChange<tagFULLBORDER>& change, ZWND page) {
    // The format is read again because other pages may have changed it since the dialog opened.
    // The mask is cleared so that only the border members are written, not the whole format.
    tagTAVTABLE changed = GetFormat(document, Document_GetTableFormat);
    changed.mask = 0;
    SetBorder(change.format, &changed);
    if (!CheckFormatResult(Document_SetTableFormat(document, &changed), page, msg::kTableFormat))
      return false;
    // This follows the successful write, since the cells display the new lines only then.
    cellBorder.UpdateOriginalBorder(getCellBorders());
    return true;
  };
  CBorderDlg tableBorder({GetBorder(format), lengthUnit, applyTableBorder}, BorderKind::kTable);
  // The start page is used as an index, so the order of the pages must match the values of
  // TablePage.
  PropertySheet sheet{FormatResourceString(msg::kTableFormat),
                      {table.Page(), cell.Page(), CreatePageWithTitle(tableBorder, msg::kTableBorder),
                       CreatePageWithTitle(cellBorder, msg::kCellBorder)},
                      static_cast<int>(startPage)};
  // This object has to exist until Sheet_Run returns, because the pages write to the document
  // while the dialog is running.
  const SingleUndoStep command(document);
  return Sheet_Run(&sheet, owner) == kIdOk;
}

bool TableInsertDialog(ZWND owner, tagTABLEINSERT* table) {
  return InsertTableDialog(owner, table).DoModal() == kIdOk;
}

}  // namespace reader
