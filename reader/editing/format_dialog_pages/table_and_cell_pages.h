// The dialog pages for a table as a whole, and for its selected cells.
#pragma once

#include <vector>

#include "reader/editing/format_dialog_pages/format_page_base.h"

namespace reader {

using tagTABLEFORMAT = PageBlock<tagTAVTABLE>;
using tagCELLFORMAT = PageBlock<CellSettings>;

struct TableShape {
  uint32_t rows;
  std::vector<int32_t> shownWidths;  // the width of each column on the screen; never empty
  uint32_t caretColumn;              // the column that contains the caret, starting with 0
};

// Returns the settings of a text field for the width of a column. The user can enter a length, a percentage
// or "Auto".
uikit::LengthSetup MakeColumnWidthSetup(int32_t unit);

class TableFormatPage : public FormatPageBase<tagTAVTABLE> {
 public:
  TableFormatPage(const tagTABLEFORMAT& block, TableShape shape)
      : FormatPageBase(114, block), shape_(std::move(shape)) {}

 private:
  std::span<const LengthControl<tagTAVTABLE>> GetLengthControls() const override;
  std::span<const RadioControls<tagTAVTABLE>> GetRadioControls() const override;
  void ShowCustomControls() override;
  void RefreshAfterApply() override { ShowSelectedColumn(); }
  bool ReadCustomControl(int id, int code) override;
  void ShowSample() override;

  std::vector<int32_t> GetOriginalColumnWidths() const;
  size_t GetSelectedColumn() const;
  void ShowSelectedColumn();
  void StoreColumnWidths();

  TableShape shape_;
  std::vector<int32_t> widths_;  // the current width of each column, including the user's changes; kept even
                                 // while automatic widths are selected
};

class CellFormatPage : public FormatPageBase<CellSettings> {
 public:
  explicit CellFormatPage(const tagCELLFORMAT& block) : FormatPageBase(115, block) {}

 private:
  std::span<const LengthControl<CellSettings>> GetLengthControls() const override;
  std::span<const FlagControl<CellSettings>> GetFlagControls() const override;
  std::span<const RadioControls<CellSettings>> GetRadioControls() const override;
  void ShowSample() override;
};

// Applies the settings to the selected cells in a document window. If one of the settings can't be applied,
// returns its error code and ignores the rest.
int32_t SetCellSettings(ZWND document, const CellSettings& settings);
// Sets the widths of a table's outer and inner border lines. The lines get the automatic color, and no space
// between them and the text.
void SetGridLines(int32_t outerWidth, int32_t innerWidth, tagTAVTABLE* format);

}  // namespace reader
