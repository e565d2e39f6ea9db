/*
 * Runs a piece of work inside a modal dialog and shows the progress that the filter library
 * reports meanwhile. Run opens the dialog, which posts itself a message while it is being
 * initialized; handling that message does the work and then ends the dialog. During the work, the
 * library calls ProgressStatus, which updates the controls and lets windows process their events.
 * Cancel only sets a flag, and the return value of ProgressStatus passes it on to the library.
 */
#include "reader/url_fetch/import_status_dialog.h"

#include "filters/kit/filter.h"
#include "platform/desk/dialog.h"
#include "platform/desk/loop.h"
#include "platform/desk/window.h"
#include "uikit/base/locale_resources.h"

namespace url_fetch {
namespace {

using namespace desk;

constexpr uint32_t kDialog = 102, kBegin = WM_USER;
constexpr uint32_t kRetrievingText = 3132;  // string ID in the resources of the import filters
enum Control { kDocument = 1003, kActivity, kBar = 1007 };

}  // namespace

bool ImportStatusDialog::Run(ZWND owner, const std::function<void()>& work) {
  // Holds an exception from the work until the dialog has ended, so that it doesn't unwind through
  // the dialog's message loop.
  std::exception_ptr failure;
  const auto runWork = [&] {
    const ZWND frame = Wnd_GetTopLevel(owner);
    Wnd_IgnoreInput(frame, true);
    TavFlt_RegisterStatusCallBackA(tools_, ProgressStatus, this);
    try {
      work();
    } catch (...) {
      failure = std::current_exception();
    }
    TavFlt_RegisterStatusCallBackA(tools_, nullptr, nullptr);
    Wnd_IgnoreInput(frame, false);
  };
  const auto StatusDlgProc = [&](ZWND dialog, uint32_t message, uintptr_t wparam, intptr_t) {
    if (message == WM_INITDIALOG) {
      dialog_ = dialog;
      ShowProgress(0, url_, url_);
      // Posted, not called directly, so that initialization finishes before the work occupies this
      // thread.
      Wnd_Post(dialog, kBegin);
    } else if (message == kBegin) {
      runWork();
      Dlg_End(dialog, kIdOk);
    } else if (message == WM_COMMAND && wparam == MakeCommandParam(kIdCancel, kClicked)) {
      // The dialog must stay open here: this message arrives while runWork is still on the stack
      // and uses dialog_.
      isCancelled_ = true;
    }
    return 0;
  };
  const int result = Dlg_Run(uikit::g_hinstResource->GetHandle(), kDialog, owner, StatusDlgProc);
  if (failure) std::rethrow_exception(failure);
  return result != kDialogFailed;
}

FLTSTATUSRET ImportStatusDialog::ProgressStatus(void* context, uint32_t, uint32_t percent, const char* first,
                                                const char* second) {
  auto& self = *static_cast<ImportStatusDialog*>(context);
  flt::CatchExceptions(self.tools_, [&] {
    self.ShowProgress(percent, flt::ToStringView(first), flt::ToStringView(second));
    Loop_ProcessWindowEvents(self.dialog_);
    return 0;
  });
  return self.isCancelled_ ? FLTSTATUS_STOP : FLTSTATUS_CONTINUE;
}

void ImportStatusDialog::ShowProgress(uint32_t percent, std::string_view first, std::string_view second) {
  const std::string retrieving = flt::Messages(tools_).GetString(kRetrievingText);
  // If the resource string were "Reading", the text "Reading a.htm" would show "a.htm" as the
  // document and "Reading" as the activity.
  if (second.starts_with(retrieving + ' ')) {
    first = second.substr(retrieving.size() + 1);
    second = retrieving;
  }
  Dlg_SetInt(dialog_, kBar, static_cast<int>(percent));
  if (!first.empty()) Dlg_SetText(dialog_, kDocument, first);
  if (!second.empty()) Dlg_SetText(dialog_, kActivity, second);
}

}  // namespace url_fetch
