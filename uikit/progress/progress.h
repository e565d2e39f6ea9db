// Shows the progress of a long operation, in a dialog above its owner or in place of the status bar.
// Meanwhile, all windows repaint, but only the Cancel button accepts input. If there is no Cancel button,
// other input waits until the operation has finished. StartProgressDialog_AfterCancel discards it instead.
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

// The dialogs are in `g_hinstResource`.
enum ProgressForm : uint32_t {
  kProgressDialog = 10019,
  kProgressInStatusBar = 10020,
  kProgressDialogNoCancel = 10021,
  kProgressInStatusBarNoCancel = 10022,
};

// The dialog is closed by `EndProgressDialog` or by the destructor.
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

// `statusBar` may be null. Returns null if the dialog can't be created.
Progress StartProgressDialog(ZWND owner, ZWND statusBar, std::string_view text, std::string_view title = {});
Progress StartProgressDialog_NoCancel(ZWND owner, ZWND statusBar, std::string_view text,
                                      std::string_view title = {});
// For undoing an operation that the user has canceled. Key presses are discarded, because if the user pressed
// Enter twice, the second one would replace the text that may be selected.
Progress StartProgressDialog_AfterCancel(ZWND owner, ZWND statusBar, std::string_view text,
                                         std::string_view title = {});
// Closes the dialog, and returns whether the user canceled.
bool EndProgressDialog(Progress progress);

// Initial value: the bar shows an animation until the first percentage is reported.
constexpr uint32_t kUnknownPercent = 101;

// Update the dialog. They return true until the user cancels. An empty text leaves the previous text
// unchanged, and a percentage above 100 the previous percentage.
bool ProgressStatus(tagPROGRESSBAR* progress, uint32_t percent, std::string_view text);
bool ProgressStatusPercent(tagPROGRESSBAR* progress, uint32_t percent);
// Callbacks for the manager and the filter framework. Register them with `progress.get()` as the user value.
int Tav_ProgressStatus(void* progress, uint32_t percent, const char* step);
int TavFlt_ProgressStatus(void* progress, uint32_t percent, uint32_t value, const char* first,
                          const char* second);

// Returns whether any progress object exists. That is still the case after the user has canceled, because the
// operation hasn't returned yet.
bool IsProgressRunning();

}  // namespace uikit
