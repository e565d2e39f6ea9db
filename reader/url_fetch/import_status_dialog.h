// A dialog that shows the progress of an import. During the import, all windows repaint, but only this
// dialog's Cancel button accepts input.
#pragma once

#include <functional>
#include <string>

#include "filters/filter_framework_interface.h"
#include "platform/desk/types.h"

namespace url_fetch {

class ImportStatusDialog {
 public:
  ImportStatusDialog(tagTOOLSESSION* tools, std::string url) : tools_(tools), url_(std::move(url)) {}

  // Returns false if the dialog can't be shown. In this case, `work` isn't called.
  bool Run(ZWND owner, const std::function<void()>& work);
  bool WasCancelled() const { return isCancelled_; }

 private:
  static FLTSTATUSRET ProgressStatus(void* context, uint32_t, uint32_t percent, const char* first,
                                     const char* second);
  void ShowProgress(uint32_t percent, std::string_view first, std::string_view second);

  tagTOOLSESSION* const tools_;
  const std::string url_;
  ZWND dialog_ = nullptr;
  bool isCancelled_ = false;
};

}  // namespace url_fetch
