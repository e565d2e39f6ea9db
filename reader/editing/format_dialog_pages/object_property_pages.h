// The dialog pages for an object in the text, such as a picture. One page displays the properties of the
// object. On the other page, the user sets the size at which the object is displayed.
#pragma once

#include "manager/tav.h"
#include "reader/editing/format_dialog_pages/format_page_base.h"
#include "reader/editing/formats/picture_scale.h"

namespace reader {

class CObjPropertiesDlg : public uikit::CZRPage {
 public:
  CObjPropertiesDlg(tagTAV* infobase, const tagTAVID& object)
      : CZRPage(148), infobase_(infobase), object_(object) {}

 private:
  void OnInitDialog() override;
  std::string GetProperty(const char* name) const;
  std::string GetSizeText() const;

  tagTAV* infobase_;
  tagTAVID object_;
};

using tagOBJSIZEDLG = PageBlock<PictureSize>;

class CObjSizeDlg : public FormatPageBase<PictureSize> {
 public:
  CObjSizeDlg(const tagOBJSIZEDLG& block, ZSIZE naturalSize)
      : FormatPageBase(144, block), scale_(naturalSize) {}

 private:
  void ShowCustomControls() override;
  void RefreshAfterApply() override { ShowPictureSize(); }
  bool ReadCustomControl(int id, int code) override;

  ZSIZE Size() const { return {Current().width, Current().height}; }
  void ShowPictureSize(int skippedFieldId = 0);
  void ChangePictureSize(ZSIZE newSize);
  void ReadSizeField(int fieldId);
  int32_t StepScale(int32_t value, int direction) const;

  PictureScale scale_;
};

}  // namespace reader
