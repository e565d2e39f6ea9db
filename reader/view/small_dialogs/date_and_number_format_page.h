// A page in the dialog for a field's format. On this page, the user chooses how values such as dates are
// displayed.
#pragma once

#include <functional>

#include "manager/tav.h"
#include "uikit/dialog/base_dialog.h"

namespace reader {

class DateAndNumberFormatPage : public uikit::CZRPage {
 public:
  // `index` is the display format that is selected initially. If the user selects another format, `apply` is
  // called with its index. If `apply` returns false, the dialog stays open.
  DateAndNumberFormatPage(tagTAV* infobase, uint32_t fieldType, uint32_t index,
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
