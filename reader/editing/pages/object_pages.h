// The pages that tell what an object in the text is, and set the size at which it shows.
#pragma once

#include "manager/tav.h"
#include "reader/editing/formats/measures.h"
#include "reader/editing/pages/format_page.h"

namespace reader {

class CObjPropertiesDlg : public uikit::CZRPage {
 public:
  CObjPropertiesDlg(tagTAV* infobase, const tagTAVID& object)
      : CZRPage(148), infobase_(infobase), object_(object) {}

 private:
  void OnInitDialog() override;
  std::string Property(const char* name) const;
  std::string SizeText() const;

  tagTAV* infobase_;
  tagTAVID object_;
};

using tagOBJSIZEDLG = PageBlock<PictureSize>;

class CObjSizeDlg : public FormatPage<PictureSize> {
 public:
  CObjSizeDlg(const tagOBJSIZEDLG& block, ZSIZE own) : FormatPage(144, block), scale_(own) {}

 private:
  void ShowOthers() override;
  void ShowApplied() override { ShowSize(); }
  bool TakeOther(int id, int code) override;

  ZSIZE Size() const { return {Now().width, Now().height}; }
  void ShowSize(int except = 0);
  void TakeSize(ZSIZE size);
  void TakeSide(int field);
  int32_t SteppedScale(int32_t value, int direction) const;

  PictureScale scale_;
};

}  // namespace reader
