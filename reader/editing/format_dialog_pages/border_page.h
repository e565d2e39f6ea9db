// The dialog page for the borders and the shading of paragraphs, pictures, tables and cells.
#pragma once

#include "reader/editing/borders/border_changes.h"
#include "reader/editing/format_dialog_pages/format_page_base.h"

namespace reader {

using tagBORDERDLG = PageBlock<tagFULLBORDER>;

class CBorderDlg : public FormatPageBase<tagFULLBORDER> {
 public:
  CBorderDlg(const tagBORDERDLG& block, BorderKind kind);

  // Call this if another page has changed the border lines that this page displays. The changes that the user
  // has made on this page are kept.
  void UpdateOriginalBorder(const tagFULLBORDER& storedBorder);

 private:
  void ShowCustomControls() override;
  void RefreshAfterApply() override;
  bool ReadCustomControl(int id, int code) override;
  void ShowSample() override;

  uint32_t GetSelectedSideMask() const;
  SelectedSides GetSelectedSides() { return {&edit_, GetSelectedSideMask()}; }
  // Updates all controls that describe the selected sides, except for the one that the user is working with.
  void ShowSideSettings(int skippedControlId = 0);
  void ShowLineColor();
  void ShowShading();
  void HandleButton(int buttonId);
  void HandleListSelection(int listId);

  const BorderKind kind_;
};

}  // namespace reader
