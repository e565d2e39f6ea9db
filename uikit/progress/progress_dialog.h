// Shows the progress of a long operation, in a dialog above its owner or in place of the status bar.
// Meanwhile, all windows repaint, but only the Cancel button accepts input. If there is no Cancel button, all
// input waits until the operation has finished, except that StartProgressDialog_AfterCancel discards it.
#pragma once

#include <chrono>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "platform/desk/types.h"

namespace desk {
class WaitCursor;
}

namespace uikit {

// The IDs of the progress dialogs in the resource module `g_hinstResource`.
enum ProgressForm : uint32_t {
  kProgressDialog = 10019,
  kProgressInStatusBar = 10020,
  kProgressDialogNoCancel = 10021,
  kProgressInStatusBarNoCancel = 10022,
};

// A progress dialog. It is closed by `EndProgressDialog` or by the destructor.
class tagPROGRESSBAR {
 public:
  tagPROGRESSBAR();
  ~tagPROGRESSBAR();
  tagPROGRESSBAR(const tagPROGRESSBAR&) = delete;
  tagPROGRESSBAR& operator=(const tagPROGRESSBAR&) = delete;

  bool Start(ZWND owner, ZWND statusBar, std::string_view text, std::string_view title, ProgressForm form,
             bool takesInput);
  bool ShowProgress(uint32_t percent, std::string_view text);
  bool ShowFilterTexts(uint32_t percent, const char* first, const char* second);
  bool WasCancelled() const { return cancelled_; }

 private:
  void Close();

  ZWND dialog_ = nullptr;
  ZWND statusBar_ = nullptr;
  // The top-level window that ignores input until this dialog is closed.
  ZWND disabledWindow_ = nullptr;
  bool cancellable_ = false, cancelled_ = false, takesInput_ = false;
  uint32_t percent_ = 0;
  std::string text_, filterTexts_[2];
  std::chrono::steady_clock::time_point nextEventsTime_;
  std::unique_ptr<desk::WaitCursor> waitCursor_;
};
using Progress = std::unique_ptr<tagPROGRESSBAR>;

// If `statusBar` is null, the progress is shown in a dialog above `owner`, otherwise in place of the status
// bar. Returns null if the dialog can't be created.
Progress StartProgressDialog(ZWND owner, ZWND statusBar, std::string_view text, std::string_view title = {});
Progress StartProgressDialog_NoCancel(ZWND owner, ZWND statusBar, std::string_view text,
                                      std::string_view title = {});
// Shows the progress while an operation is undone because the user has canceled it. Key presses are
// discarded. Otherwise, if the user pressed Enter twice to cancel, the second Enter could replace selected
// text.
Progress StartProgressDialog_AfterCancel(ZWND owner, ZWND statusBar, std::string_view text,
                                         std::string_view title = {});
// Closes the dialog, and returns whether the user canceled.
bool EndProgressDialog(Progress progress);

// The initial percentage. The bar shows an animation until another percentage is reported.
constexpr uint32_t kUnknownPercent = 101;

// Update the dialog, and return false if the user has canceled. An empty text leaves the previous text
// unchanged. A percentage above 100 leaves the previous percentage unchanged.
bool ProgressStatus(tagPROGRESSBAR* progress, uint32_t percent, std::string_view text);
bool ProgressStatusPercent(tagPROGRESSBAR* progress, uint32_t percent);
// Callbacks for the manager and the filter framework. Register them with `progress.get()` as the user value.
int Tav_ProgressStatus(void* progress, uint32_t percent, const char* step);
int TavFlt_ProgressStatus(void* progress, uint32_t percent, uint32_t value, const char* first,
                          const char* second);

// Returns whether any progress object exists. After the user has canceled an operation, its progress object
// still exists until the operation returns.
bool IsProgressRunning();

}  // namespace uikit
