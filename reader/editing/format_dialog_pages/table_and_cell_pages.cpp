/*
 * Two dialog pages edit table and cell formats through descriptive arrays that tie each control to
 * a mask bit and a member; the overrides hand these arrays to the base class. Column widths need
 * their own path: ShowCustomControls loads them into widths_, ReadCustomControl changes one entry,
 * and StoreColumnWidths records the result in edit_ or reverts it. Each page also builds a small
 * table from Current() in a preview window. SetCellSettings serves both this sample and the real
 * document, so both treat the settings alike.
 */
#include "reader/editing/format_dialog_pages/table_and_cell_pages.h"

#include "controls/document_editing_api.h"
#include "reader/editing/format_dialog_pages/pages.enu.h"
#include "reader/editing/format_preview/format_sample_window.h"
#include "reader/editing/formats/spin_box_steps.h"

namespace reader {
namespace {

using namespace desk;
using namespace uikit;

constexpr int kAutomatic = 197, kColumn = 106, kColumnWidth = 107, kTableSample = 237, kCellSample = 230;
constexpr int32_t kGapStep = 90;
// The alignments in the order of the radio buttons: left, center and right for tables; top, middle and bottom
// for cells.
constexpr uint32_t kAlignments[] = {0, 2, 1};

constexpr LengthControl<tagTAVTABLE> kTableLengths[] = {
    {100, TAVTABLE_SPACEBEFORE, &tagTAVTABLE::spaceBefore, 0, kMaxSpace, kSpaceStep},
    {101, TAVTABLE_SPACEAFTER, &tagTAVTABLE::spaceAfter, 0, kMaxSpace, kSpaceStep},
    {102, TAVTABLE_LEFTINDENT, &tagTAVTABLE::leftIndent, 0, kMaxWidth, kWidthStep},
    {103, TAVTABLE_RIGHTINDENT, &tagTAVTABLE::rightIndent, 0, kMaxWidth, kWidthStep},
    {104, TAVTABLE_PADDING, &tagTAVTABLE::padding, 0, kMaxSpace, kGapStep},
    {105, TAVTABLE_GAP, &tagTAVTABLE::gap, 0, kMaxSpace, kGapStep}};
constexpr RadioControls<tagTAVTABLE> kTableRadios[] = {
    {218, TAVTABLE_ALIGNMENT, &tagTAVTABLE::alignment, kAlignments}};

constexpr LengthControl<CellSettings> kCellLengths[] = {
    {100, CellSettings::kHeight, &CellSettings::height, 0, kMaxSpace, kSpaceStep}};
constexpr FlagControl<CellSettings> kCellFlags[] = {
    {199, CellSettings::kHeaderColumn, &CellSettings::headerColumn},
    {200, CellSettings::kHeaderRow, &CellSettings::headerRow}};
constexpr RadioControls<CellSettings> kCellRadios[] = {
    {218, CellSettings::kAlignment, &CellSettings::alignment, kAlignments}};

}  // namespace

// One number carries three kinds of width: a positive value is a length, 0 is "Auto" and a
// negative value is a percentage. Code that handles widths must keep the sign and must not treat 0
// as a missing value.
LengthSetup MakeColumnWidthSetup(int32_t unit) {
  return {.unit = unit,
          .min = kMinColumnWidth,
          .max = kMaxWidth,
          .zeroIsAuto = true,
          .negativeIsPercent = true,
          .stepper = GetNextColumnWidth};
}

void SetGridLines(int32_t outerWidth, int32_t innerWidth, tagTAVTABLE* format) {
  const tagTAVBORDER outer{0, outerWidth, TAVCOLOR_SPECIAL}, inner{0, innerWidth, TAVCOLOR_SPECIAL};
  // The order of the lines matters: the four outer sides come first, then the two inner lines.
  SetBorder({GetLineMask(kAllSides), {outer, outer, outer, outer, inner, inner}}, format);
}

int32_t SetCellSettings(ZWND document, const CellSettings& settings) {
  // The header bits exist only in CellSettings, so they are filtered out of the mask for
  // tagTAVCELL.
  const tagTAVCELL cell{sizeof cell, settings.mask & (TAVCELL_HEIGHT | TAVCELL_ALIGNMENT), settings.height,
                        settings.alignment};
  // With an empty mask the call is skipped and counts as a success. So if only the header row has
  // changed, `code` is 0 and the setter for the header row is still reached.
  int32_t code = cell.mask ? Document_SetCellFormat(document, &cell) : 0;
  if (code == 0 && (settings.mask & CellSettings::kHeaderColumn))
    code = Document_SetHeaderCol(document, settings.headerColumn);
  if (code == 0 && (settings.mask & CellSettings::kHeaderRow))
    code = Document_SetHeaderRow(document, settings.headerRow);
  return code;
}

std::span<const LengthControl<tagTAVTABLE>> TableFormatPage::GetLengthControls() const {
  return kTableLengths;
}

std::span<const RadioControls<tagTAVTABLE>> TableFormatPage::GetRadioControls() const {
  return kTableRadios;
}

void TableFormatPage::ShowCustomControls() {
  // This has to come first, because the range of the column field and GetSelectedColumn depend on
  // the size of widths_.
  widths_ = GetOriginalColumnWidths();
  Dlg_SetChecked(Window(), kAutomatic, Current().columnCount == 0);
  Dlg_SetNumberRange(Window(), kColumn, 1, static_cast<int>(widths_.size()));
  Dlg_SetInt(Window(), kColumn, static_cast<int>(shape_.caretColumn) + 1);
  Length_SetupField(Window(), kColumnWidth, MakeColumnWidthSetup(unit_));
  ShowSelectedColumn();
}

// A column count of 0 stands for automatic widths; then the widths on the screen are the starting
// point. Otherwise, columns without a stored width get 0. For example, 2 stored widths in a table
// with 4 columns leave columns 3 and 4 at 0.
std::vector<int32_t> TableFormatPage::GetOriginalColumnWidths() const {
  const tagTAVTABLE& original = edit_.Original();
  if (original.columnCount == 0) return shape_.shownWidths;
  std::vector<int32_t> widths(shape_.shownWidths.size());
  std::copy_n(original.columnWidths, std::min<size_t>(original.columnCount, widths.size()), widths.begin());
  return widths;
}

size_t TableFormatPage::GetSelectedColumn() const {
  // An empty field counts as column 1, and a number that is too large as the last column: with 4
  // columns, 9 gives index 3. The clamp needs at least one width, which TableShape guarantees.
  return std::clamp(Dlg_GetInt(Window(), kColumn).value_or(1), 1, static_cast<int>(widths_.size())) - 1;
}

void TableFormatPage::ShowSelectedColumn() {
  for (const int field : {kColumn, kColumnWidth})
    Dlg_Enable(Window(), field, !Dlg_IsChecked(Window(), kAutomatic));
  Length_SetValue(Window(), kColumnWidth, widths_[GetSelectedColumn()]);
}

bool TableFormatPage::ReadCustomControl(int id, int code) {
  // Another column number only changes which width is displayed. The code then reaches `return
  // false`, and nothing is stored.
  if (id == kColumn && code == kChanged) ShowSelectedColumn();
  if (id == kAutomatic && code == kClicked) {
    ShowSelectedColumn();
  } else if (id == kColumnWidth && code == kChanged) {
    // If the field yields no value, the column gets its original width back, not 0, which would
    // mean "Auto".
    widths_[GetSelectedColumn()] =
        Length_GetValueInRange(Window(), id).value_or(GetOriginalColumnWidths()[GetSelectedColumn()]);
  } else {
    return false;
  }
  StoreColumnWidths();
  return true;
}

void TableFormatPage::StoreColumnWidths() {
  const bool isAutomatic = Dlg_IsChecked(Window(), kAutomatic),
             wasAutomatic = edit_.Original().columnCount == 0;
  // Nothing counts as changed if the widths were and are automatic, or if fixed widths equal the
  // original ones. Switching from automatic to fixed widths is a change even if the user keeps the
  // displayed values.
  if (isAutomatic == wasAutomatic && (isAutomatic || widths_ == GetOriginalColumnWidths()))
    return edit_.RevertMembers(TAVTABLE_COLUMNS);
  tagTAVTABLE& format = edit_.ModifyMembers(TAVTABLE_COLUMNS);
  // If all widths are 0, this is the same as automatic widths, so the count becomes 0. A single
  // other width is enough to store all columns: {0, 1440, 0} gives a count of 3.
  const bool hasWidths =
      !isAutomatic && std::ranges::any_of(widths_, [](int32_t width) { return width != 0; });
  format.columnCount = hasWidths ? static_cast<uint32_t>(widths_.size()) : 0;
  // Clearing the array first removes old widths behind the last column that is copied.
  std::ranges::fill(format.columnWidths, 0);
  std::copy_n(widths_.begin(), format.columnCount, format.columnWidths);
}

void TableFormatPage::ShowSample() {
  constexpr uint32_t kMaxRows = 3, kJustified = 3;
  const tagTAVPARA around{.size = sizeof around, .mask = TAVPARA_ALIGNMENT, .alignment = kJustified};
  const uint32_t columns = static_cast<uint32_t>(widths_.size()), rows = std::min(shape_.rows, kMaxRows);
  // The grid lines for the sample go into a copy, so they never get into the format that the user
  // edits.
  tagTAVTABLE format = Current();
  SetGridLines(45, 30, &format);

  const ZWND sample = GetControl(kTableSample);
  Preview_BeginUpdate(sample);
  Document_SetZoom(sample, 45);
  Preview_WriteGrayText(sample, GetString(msg::kTextBeforeTable), nullptr, &around);
  Preview_BeginParagraph(sample);
  Document_InsertTable(sample, columns, rows);
  Document_SetTableFormat(sample, &format);
  // At most 3 rows are filled, so a table with 4 columns and 20 rows gets 12 sample cells. The
  // first text goes into the cell where the caret is after the insertion; the caret moves only
  // before the later ones.
  for (uint32_t cell = 0; cell < columns * rows; ++cell) {
    if (cell > 0) Document_CellRight(sample, false);
    Preview_WriteText(sample, GetString(msg::kCell));
  }
  Document_EndOfView(sample, false);
  Preview_WriteGrayText(sample, GetString(msg::kTextAfterTable), nullptr, &around);
  Preview_EndUpdate(sample);
}

std::span<const LengthControl<CellSettings>> CellFormatPage::GetLengthControls() const {
  return kCellLengths;
}

std::span<const FlagControl<CellSettings>> CellFormatPage::GetFlagControls() const {
  return kCellFlags;
}

std::span<const RadioControls<CellSettings>> CellFormatPage::GetRadioControls() const {
  return kCellRadios;
}

void CellFormatPage::ShowSample() {
  tagTAVTABLE format{.size = sizeof format};
  SetGridLines(30, 30, &format);
  const ZWND sample = GetControl(kCellSample);
  Preview_BeginUpdate(sample);
  Document_SetZoom(sample, 75);
  Document_InsertBreak(sample, DOCUMENT_BREAK_PARAGRAPH);
  Document_InsertTable(sample, 1, 1);
  Document_SetTableFormat(sample, &format);
  Preview_WriteText(sample, GetString(msg::kTextOfCell));
  // The settings apply to the selected cell, so this must follow the insertion of the table, while
  // the caret is still in its only cell.
  SetCellSettings(sample, Current());
  Preview_EndUpdate(sample);
}

}  // namespace reader
