// The pages for a table as a whole, and for its selected cells.
#pragma once

#include <vector>

#include "reader/editing/pages/format_page.h"

namespace reader {

using tagTABLEFORMAT = PageBlock<tagTAVTABLE>;
using tagCELLFORMAT = PageBlock<CellSettings>;

struct TableShape {
  uint32_t rows;
  std::vector<int32_t> shownWidths;  // of each column; there is at least one
  uint32_t caretColumn;              // from 0
};

// For a field that takes a column's width: a length, a percentage or "Auto".
uikit::LengthSetup MakeColumnWidthSetup(int32_t unit);

class TableFormatPage : public FormatPage<tagTAVTABLE> {
 public:
  TableFormatPage(const tagTABLEFORMAT& block, TableShape shape)
      : FormatPage(114, block), shape_(std::move(shape)) {}

 private:
  std::span<const LengthControl<tagTAVTABLE>> LengthControls() const override;
  std::span<const RadioControls<tagTAVTABLE>> Radios() const override;
  void ShowCustomControls() override;
  void RefreshAfterApply() override { ShowColumn(); }
  bool ReadCustomControl(int id, int code) override;
  void ShowSample() override;

  std::vector<int32_t> GetOriginalWidths() const;
  size_t GetSelectedColumn() const;
  void ShowColumn();
  void StoreWidths();

  TableShape shape_;
  std::vector<int32_t> widths_;  // they outlast a while of automatic ones
};

class CellFormatPage : public FormatPage<CellSettings> {
 public:
  explicit CellFormatPage(const tagCELLFORMAT& block) : FormatPage(115, block) {}

 private:
  std::span<const LengthControl<CellSettings>> LengthControls() const override;
  std::span<const FlagControl<CellSettings>> FlagControls() const override;
  std::span<const RadioControls<CellSettings>> Radios() const override;
  void ShowSample() override;
};

// Gives the selected cells of a document window what the settings give. Stops at the first failure, and
// answers its code.
int32_t SetCellSettings(ZWND document, const CellSettings& settings);
// The automatic colour, and no room between lines and text.
void SetGridLines(int32_t outerWidth, int32_t innerWidth, tagTAVTABLE* format);

}  // namespace reader
