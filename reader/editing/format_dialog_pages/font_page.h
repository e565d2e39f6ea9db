// The dialog page for the font and appearance of characters. For example, this code edits the format of a
// highlighter:
//
//   FontPage page({stored, unit, [&](const auto& change, ZWND) {
//     change.ApplyTo(&stored);
//     return Tav_WriteHighlighterA(infobase, &id, &stored) == TAV_OK;
//   }, true});
//   desk::PropertySheet sheet{caption, {page.Page()}};
#pragma once

#include "reader/editing/format_dialog_pages/format_page_base.h"

namespace reader {

using tagCHARACTER = PageBlock<tagTAVCHARA>;

class FontPage : public FormatPageBase<tagTAVCHARA> {
 public:
  explicit FontPage(const tagCHARACTER& block) : FormatPageBase(10007, block) {}

 private:
  std::span<const FlagControl<tagTAVCHARA>> GetFlagControls() const override;
  void ShowCustomControls() override;
  void RefreshAfterApply() override;
  bool ReadCustomControl(int id, int code) override;
  void ShowSample() override;

  void ShowFont();
  void SelectTypedEntry(int fieldId);
  void ReadField(int fieldId);
  void ShowOffset();
  void ShowPosition();
  void TogglePosition(int buttonId);
  void ReadOffset();
  int32_t StepOffset(int32_t distance, int direction);
};

}  // namespace reader
