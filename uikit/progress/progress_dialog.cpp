#include "uikit/progress/progress_dialog.h"

#include <QWidget>
#include <QWindow>
#include <utility>

#include "platform/desk/desktop.h"
#include "platform/desk/dialog.h"
#include "platform/desk/loop.h"
#include "platform/desk/qt_interop.h"
#include "platform/desk/window.h"
#include "uikit/base/locale_resources.h"

namespace uikit {
namespace {

using namespace desk;

constexpr int kStatusText = 133, kProgressBar = 134;
constexpr std::chrono::milliseconds kBetweenEvents(30), kMaxWaitUntilVisible(300);

int progressCount = 0;

Progress Start(ZWND owner, ZWND statusBar, std::string_view text, std::string_view title, ProgressForm form,
               bool takesInput) {
  auto progress = std::make_unique<tagPROGRESSBAR>();
  return progress->Start(owner, statusBar, text, title, form, takesInput) ? std::move(progress) : nullptr;
}

// Waits up to 300 ms for a new dialog to appear. Windows can't paint until the window system asks them to,
// and the operation that follows may not process such events for seconds. If the user cancels while this
// function waits, `dialog` becomes null.
void WaitUntilVisible(const ZWND& dialog, bool takesInput) {
  const auto end = std::chrono::steady_clock::now() + kMaxWaitUntilVisible;
  while (dialog && !Wnd_GetWidgetAs<QWidget>(dialog)->windowHandle()->isExposed() &&
         std::chrono::steady_clock::now() < end)
    Loop_ProcessWindowEvents(takesInput ? dialog : nullptr, 5);
  if (dialog) Loop_ProcessWindowEvents(takesInput ? dialog : nullptr);
}

}  // namespace

tagPROGRESSBAR::tagPROGRESSBAR() {
  ++progressCount;
}

tagPROGRESSBAR::~tagPROGRESSBAR() {
  Close();
  if (--progressCount == 0) Loop_RequestIdleCall();  // continue postponed idle processing
}

bool tagPROGRESSBAR::Start(ZWND owner, ZWND statusBar, std::string_view text, std::string_view title,
                           ProgressForm form, bool takesInput) {
  if (!g_hinstResource) return false;
  cancellable_ = form == kProgressDialog || form == kProgressInStatusBar;
  takesInput_ = takesInput;
  const DialogProc procedure = [this](ZWND, uint32_t message, uintptr_t wparam, intptr_t) {
    if (message == WM_COMMAND && wparam == MakeCommandParam(kIdCancel, kClicked) && cancellable_) {
      cancelled_ = true;
      Close();
    }
    return intptr_t{0};
  };
  void* module = g_hinstResource->GetHandle();
  statusBar_ = statusBar;
  dialog_ = statusBar ? Dlg_CreateChild(module, form, statusBar, procedure)
                      : Dlg_Create(module, form, owner, procedure);
  if (!dialog_) return false;

  text_ = text;
  percent_ = kUnknownPercent;
  Dlg_SetText(dialog_, kStatusText, text);
  if (statusBar) {
    // Without its own background, the dialog would let the texts in the status bar show through.
    Wnd_GetWidgetAs<QWidget>(dialog_)->setAutoFillBackground(true);
    Wnd_Move(dialog_, Wnd_GetClientRect(statusBar));
  } else {
    if (!title.empty()) Dlg_SetText(dialog_, kSelf, title);
    Dlg_Center(dialog_, owner);
    // Let the top-level window ignore input while the dialog is open. This isn't done if the progress is
    // shown in the status bar, because the dialog is then part of that window. In that case,
    // Loop_ProcessWindowEvents discards all other input.
    if (const ZWND top = Wnd_GetTopLevel(owner); top && !Wnd_IgnoresInput(top)) disabledWindow_ = top;
    Wnd_IgnoreInput(disabledWindow_, true);
    // Don't give the dialog the focus, so that it doesn't receive key presses. They wait in the queue of the
    // focused window until the operation has finished.
    if (!takesInput_) Wnd_GetWidgetAs<QWidget>(dialog_)->setWindowFlag(Qt::WindowDoesNotAcceptFocus);
  }
  if (form == kProgressInStatusBarNoCancel) waitCursor_ = std::make_unique<WaitCursor>();
  Wnd_Show(dialog_);
  Wnd_Raise(dialog_);
  if (!statusBar) WaitUntilVisible(dialog_, takesInput_);
  if (dialog_) Wnd_PaintNow(dialog_);
  nextEventsTime_ = std::chrono::steady_clock::now() + kBetweenEvents;
  return true;
}

bool tagPROGRESSBAR::ShowProgress(uint32_t percent, std::string_view text) {
  if (cancelled_) return false;
  if (percent <= 100) percent_ = percent;
  if (!text.empty()) text_ = text;
  if (std::chrono::steady_clock::now() < nextEventsTime_) return true;

  Dlg_SetText(dialog_, kStatusText, text_);
  // With a range of 0 to 0, the bar shows an animation without a percentage.
  Dlg_SetNumberRange(dialog_, kProgressBar, 0, percent_ == kUnknownPercent ? 0 : 100);
  if (percent_ != kUnknownPercent) Dlg_SetInt(dialog_, kProgressBar, static_cast<int>(percent_));
  if (statusBar_) Wnd_Move(dialog_, Wnd_GetClientRect(statusBar_));
  Loop_ProcessWindowEvents(takesInput_ ? dialog_ : nullptr);
  nextEventsTime_ = std::chrono::steady_clock::now() + kBetweenEvents;
  return !cancelled_;
}

bool tagPROGRESSBAR::ShowFilterTexts(uint32_t percent, const char* first, const char* second) {
  if (first) filterTexts_[0] = first;
  if (second) filterTexts_[1] = second;
  const bool any = !filterTexts_[0].empty() || !filterTexts_[1].empty();
  return ShowProgress(percent, any ? filterTexts_[0] + ' ' + filterTexts_[1] : "");
}

void tagPROGRESSBAR::Close() {
  Wnd_IgnoreInput(std::exchange(disabledWindow_, nullptr), false);
  Wnd_Destroy(std::exchange(dialog_, nullptr));
}

Progress StartProgressDialog(ZWND owner, ZWND statusBar, std::string_view text, std::string_view title) {
  return Start(owner, statusBar, text, title, statusBar ? kProgressInStatusBar : kProgressDialog, true);
}

Progress StartProgressDialog_NoCancel(ZWND owner, ZWND statusBar, std::string_view text,
                                      std::string_view title) {
  return Start(owner, statusBar, text, title,
               statusBar ? kProgressInStatusBarNoCancel : kProgressDialogNoCancel, false);
}

Progress StartProgressDialog_AfterCancel(ZWND owner, ZWND statusBar, std::string_view text,
                                         std::string_view title) {
  return Start(owner, statusBar, text, title,
               statusBar ? kProgressInStatusBarNoCancel : kProgressDialogNoCancel, true);
}

bool EndProgressDialog(Progress progress) {
  return progress && progress->WasCancelled();
}

bool ProgressStatus(tagPROGRESSBAR* progress, uint32_t percent, std::string_view text) {
  return !progress || progress->ShowProgress(percent, text);
}

bool ProgressStatusPercent(tagPROGRESSBAR* progress, uint32_t percent) {
  return ProgressStatus(progress, percent, {});
}

int Tav_ProgressStatus(void* progress, uint32_t percent, const char*) {
  return ProgressStatusPercent(static_cast<tagPROGRESSBAR*>(progress), percent);
}

int TavFlt_ProgressStatus(void* progress, uint32_t percent, uint32_t, const char* first, const char* second) {
  return !progress || static_cast<tagPROGRESSBAR*>(progress)->ShowFilterTexts(percent, first, second);
}

bool IsProgressRunning() {
  return progressCount > 0;
}

}  // namespace uikit
