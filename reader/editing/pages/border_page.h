// The page for the lines and the shading of paragraphs, pictures, tables and cells.
#pragma once

#include "reader/editing/borders/border_edit.h"
#include "reader/editing/pages/format_page.h"

namespace reader {

using tagBORDERDLG = PageBlock<tagFULLBORDER>;

class CBorderDlg : public FormatPage<tagFULLBORDER> {
 public:
  CBorderDlg(const tagBORDERDLG& block, BorderKind kind);

  // Another page has changed what this one shows. The user's changes here stay.
  void Rebase(const tagFULLBORDER& border);

 private:
  void ShowCustomControls() override;
  void RefreshAfterApply() override;
  bool ReadCustomControl(int id, int code) override;
  void ShowSample() override;

  uint32_t Selection() const;
  SelectedSides Sides() { return {&edit_, Selection()}; }
  // All that tells of the selected sides, but for the control that the user is working with.
  void ShowSides(int exceptId = 0);
  void ShowLineColor();
  void ShowShading();
  void HandleButton(int id);
  void HandleListSelection(int id);

  const BorderKind kind_;
};

}  // namespace reader
