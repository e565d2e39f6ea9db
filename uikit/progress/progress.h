// The dialog that shows how far a long operation has come: over its owner, or in the place of the status bar.
// While it runs, all windows paint but only its Cancel button takes input. Without that button, input waits
// for the end, or is dropped after a Cancel.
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

// Dialogs of `g_hinstResource`.
enum ProgressForm : uint32_t {
  kProgressDialog = 10019,
  kProgressInStatusBar = 10020,
  kProgressDialogNoCancel = 10021,
  kProgressInStatusBarNoCancel = 10022,
};

// It ends with `EndProgressDialog`, or else when it goes.
class tagPROGRESSBAR {
 public:
  tagPROGRESSBAR();
  ~tagPROGRESSBAR();
  tagPROGRESSBAR(const tagPROGRESSBAR&) = delete;
  tagPROGRESSBAR& operator=(const tagPROGRESSBAR&) = delete;

  bool Start(ZWND owner, ZWND statusBar, std::string_view text, std::string_view title, ProgressForm form,
             bool takesInput);
  bool Show(uint32_t percent, std::string_view text);
  bool ShowFilterTexts(uint32_t percent, const char* first, const char* second);
  bool WasCancelled() const { return cancelled_; }

 private:
  void Close();

  ZWND dialog_ = nullptr;
  ZWND statusBar_ = nullptr;
  ZWND disabledWindow_ = nullptr;  // the top-level window that this one has made ignore input
  bool cancellable_ = false, cancelled_ = false, takesInput_ = false;
  uint32_t percent_ = 0;
  std::string text_, filterTexts_[2];
  std::chrono::steady_clock::time_point nextEventsTime_;
  std::unique_ptr<desk::WaitCursor> waitCursor_;
};
using Progress = std::unique_ptr<tagPROGRESSBAR>;

// `statusBar` may be null. Null when the dialog can't be made.
Progress StartProgressDialog(ZWND owner, ZWND statusBar, std::string_view text, std::string_view title = {});
Progress StartProgressDialog_NoCancel(ZWND owner, ZWND statusBar, std::string_view text,
                                      std::string_view title = {});
// For putting back what was cancelled: a second Return must not reach the text, where all may be selected.
Progress StartProgressDialog_AfterCancel(ZWND owner, ZWND statusBar, std::string_view text,
                                         std::string_view title = {});
// Whether the user has cancelled.
bool EndProgressDialog(Progress progress);

// Before anything else was told, the bar only shows that something happens.
constexpr uint32_t kUnknownPercent = 101;

// True until the user cancels. An empty text leaves the last one, and so does a percentage above 100.
bool ProgressStatus(tagPROGRESSBAR* progress, uint32_t percent, std::string_view text);
bool ProgressStatusPercent(tagPROGRESSBAR* progress, uint32_t percent);
// The same for the manager and the filter framework, with `progress.get()` as the user's value.
int Tav_ProgressStatus(void* progress, uint32_t percent, const char* step);
int TavFlt_ProgressStatus(void* progress, uint32_t percent, uint32_t value, const char* first,
                          const char* second);

// Whether one is alive, also after Cancel: its operation is then still on the call stack.
bool IsProgressRunning();

}  // namespace uikit
