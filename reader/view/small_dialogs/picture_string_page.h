// The page of a field's format on which one chooses how its values are shown.
#pragma once

#include <functional>

#include "manager/tav.h"
#include "uikit/dialog/zr_dialog.h"

namespace reader {

class PictureStringPage : public uikit::CZRPage {
 public:
  // It opens on picture `index`. `apply` gets another that the user has chosen; when it answers false the
  // sheet stays open.
  PictureStringPage(tagTAV* infobase, uint32_t fieldType, uint32_t index,
                    std::function<bool(uint32_t)> apply);

 private:
  void OnInitDialog() override;
  void OnCommand(int id, int code) override;
  bool OnApply() override;

  tagTAV* infobase_;
  uint32_t fieldType_;
  uint32_t index_;
  bool chosen_ = false;
  std::function<bool(uint32_t)> apply_;
};

}  // namespace reader
