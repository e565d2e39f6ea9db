// The dialog page for the alignment, indents and spacing of paragraphs.
#pragma once

#include "reader/editing/format_dialog_pages/format_page_base.h"

namespace reader {

using tagPARAGRAPH = PageBlock<tagTAVPARA>;

// Provides the control tables through the three getters and handles line spacing itself. The base
// class calls all overrides.
class ParagraphPage : public FormatPageBase<tagTAVPARA> {
 public:
  ParagraphPage(const tagPARAGRAPH& block, uint32_t infobaseVersion)
      : FormatPageBase(10008, block), infobaseVersion_(infobaseVersion) {}

 private:
  std::span<const LengthControl<tagTAVPARA>> GetLengthControls() const override;
  std::span<const FlagControl<tagTAVPARA>> GetFlagControls() const override;
  std::span<const RadioControls<tagTAVPARA>> GetRadioControls() const override;
  void ShowCustomControls() override;
  // Repeating the setup is harmless and replaces invalid line spacing with the stored value.
  void RefreshAfterApply() override { ShowCustomControls(); }
  bool ReadCustomControl(int id, int code) override;
  void ShowSample() override;

  // Decides just whether the two check boxes are enabled.
  uint32_t infobaseVersion_;
};

}  // namespace reader
