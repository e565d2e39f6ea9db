/*
 * Handles the messages of the frame and times the Welcome dialog. Closing, dropped files and the
 * end of the startup delay can lead to dialogs, so their handlers post a request and return to the
 * sender at once. Size, focus and command messages are passed straight on to the toolbars, the
 * active view or the command dispatcher.
 */
#include "reader/shell/app/frame_window_procedure.h"

#include "platform/desk/common_dialogs.h"
#include "platform/desk/loop.h"
#include "platform/desk/window.h"
#include "reader/shell/app/application_commands.h"
#include "reader/shell/extension_notifications.h"
#include "reader/shell/frame/command_dispatch.h"
#include "reader/shell/frame/main_window_state.h"
#include "reader/shell/infobase_view_api.h"
#include "reader/shell/resources/commands.enu.h"
#include "uikit/base/help_topic_display.h"
#include "uikit/error/current_error.h"
#include "uikit/progress/progress_dialog.h"

namespace reader::shell {
namespace {

using namespace desk;

constexpr uintptr_t kWelcomeTimer = 10;
constexpr int32_t kWelcomeDelay = 500;

void SendToViews(uint32_t message, uintptr_t wparam) {
  for (const ZWND view : ViewSite_GetViews()) Wnd_Send(view, message, wparam);
}

// Whether the frame may close is decided when the request runs, not when the message arrives.
// Requests that are still waiting are discarded before the loop quits, so that none of them runs
// during the exit.
void OnClose() {
  Frame_PostRequest([] {
    if (!Frame_CanClose()) return;
    GetFrameState().requests.clear();
    Loop_Quit();
  });
}

// The request captures its own copy of the paths, because the message merely lends the list
// through a pointer. The error is cleared before each file, so that an old error isn't reported
// for it. A file that fails with an empty error adds nothing to the report.
void OnDropFiles(const std::vector<std::string>& paths) {
  Frame_PostRequest([paths] {
    Dlg_HandleDroppedFiles(paths, [](const std::string& path) -> std::vector<std::string> {
      uikit::Brevio_SetError({});
      if (Frame_OpenInfobase(path) || !*uikit::Brevio_GetError()) return {};
      return {uikit::Brevio_GetError()};
    });
  });
  Wnd_Activate(Frame_GetWindow());
}

// Timers with another ID are stopped. The Welcome timer is also stopped at its first tick, which
// makes it fire once and lets the frame accept input again.
void OnTimer(uintptr_t timer) {
  if (timer != kWelcomeTimer) return Wnd_KillTimer(Frame_GetWindow(), timer);
  Frame_CancelScheduledWelcomeDialog();
  Frame_PostRequest([] {
    ExtMgr_FireFrameLoadCompleted(Frame_GetWindow(), Brevio_GetCmdLine());
    // A command from another program may have queued a request in the meantime. In that case the
    // dialog would be in its way.
    if (GetFrameState().requests.empty()) Frame_ShowWelcomeDialog(false);
  });
}

}  // namespace

intptr_t Frame_WindowProc(ZWND window, uint32_t message, uintptr_t wparam, intptr_t lparam) {
  // As long as there are no toolbars, the frame is still being created or is already being destroyed. So it
  // doesn't handle any messages itself.
  if (!GetFrameState().bars) return Wnd_CallDefault(window, message, wparam, lparam);
  switch (message) {
    case WM_SIZE:
      GetFrameState().bars->RecalcLayout();
      break;
    case WM_SETFOCUS:
      // The frame passes the focus on to the active view, unless a popup is open.
      if (GetActiveInfobaseView() && !Popup_GetHwnd()) Wnd_SetFocus(GetActiveInfobaseView());
      break;
    case WM_CLOSE:
      OnClose();
      break;
    case WM_QUERYENDSESSION:
      // Frame_CanClose comes last, so it isn't called while a progress display is running or the
      // frame ignores input.
      return !uikit::IsProgressRunning() && !Wnd_IgnoresInput(window) && Frame_CanClose();
    case WM_SYSCOLORCHANGE:
      SendToViews(FM_WININICHANGE, 0);
      break;
    case WM_ACTIVATEAPP:
      SendToViews(FM_ACTIVATEAPP, wparam);
      break;
    case WM_HELP:
      uikit::Help(uikit::kHelpForCommand, msg::kCmdHelpContents);
      return 1;
    case WM_COMMAND:
      Frame_OnCommand(LowWord(wparam), reinterpret_cast<ZWND>(lparam), HighWord(wparam));
      break;
    case WM_TIMER:
      OnTimer(wparam);
      break;
    case WM_DROPFILES:
      OnDropFiles(*reinterpret_cast<const std::vector<std::string>*>(wparam));
      break;
    case FM_UPDATEUI:
      Frame_UpdateMenu();
      break;
    case FM_GETMENU:
      return reinterpret_cast<intptr_t>(&GetFrameState().settings.menu);
    default:
      return Wnd_CallDefault(window, message, wparam, lparam);
  }
  return 0;
}

// Doesn't block input itself. The caller must have called Frame_IgnoreInput(true) before.
void Frame_ScheduleWelcomeDialog() {
  Wnd_SetTimer(Frame_GetWindow(), kWelcomeTimer, kWelcomeDelay);
}

// Also called when another program begins a conversation, so input must be restored here and not
// just in the timer handler.
void Frame_CancelScheduledWelcomeDialog() {
  Wnd_KillTimer(Frame_GetWindow(), kWelcomeTimer);
  Frame_IgnoreInput(false);
}

}  // namespace reader::shell
