#include "reader/shell/frame/command_dispatch.h"

#include <chrono>
#include <set>

#include "platform/desk/desktop.h"
#include "platform/desk/dialog.h"
#include "platform/desk/loop.h"
#include "platform/desk/main_window.h"
#include "platform/desk/window.h"
#include "platform/dynamic_library_loading.h"
#include "platform/path.h"
#include "platform/program_launcher.h"
#include "reader/editing/commands/commands.enu.h"
#include "reader/shell/extension_notifications.h"
#include "reader/shell/frame/main_window_state.h"
#include "reader/shell/infobase_view_api.h"
#include "reader/shell/resources/commands.enu.h"
#include "reader/shell/resources/frame.enu.h"
#include "reader/view/commands/commands.enu.h"
#include "uikit/base/help_topic_display.h"
#include "uikit/error/current_error.h"
#include "uikit/progress/progress_dialog.h"

namespace reader::shell {

using namespace desk;

namespace {

// Returns the message that the Undo, Cut, Copy or Paste command sends to a text field, or 0 for any other
// command.
uint32_t GetEditMessage(uint32_t commandId) {
  return commandId == msg::kCmdCut     ? WM_CUT
         : commandId == msg::kCmdCopy  ? WM_COPY
         : commandId == msg::kCmdPaste ? WM_PASTE
         : commandId == msg::kCmdUndo  ? WM_UNDO
                                       : 0;
}

bool Frame_PassClipboardToEdit(uint32_t id) {
  const uint32_t message = GetEditMessage(id);
  const ZWND focus = Wnd_GetFocus();
  if (message == 0 || !(Wnd_IsClass(focus, "Edit") || Wnd_IsClass(focus, "ComboBox"))) return false;
  Wnd_Send(focus, message);
  return true;
}

bool Frame_DoRecentFileList(size_t index) {
  CRecentFileList& recent = GetFrameState().settings.recentFiles;
  if (index >= recent.GetFiles().size()) return true;
  const std::string locator = recent.GetFiles()[index];
  if (Frame_OpenInfobase(locator)) return true;
  // If there is no error message, the user has only canceled the password dialog, so the file stays in the
  // list.
  if (*uikit::Brevio_GetError()) recent.Remove(locator);
  return false;
}

bool Execute(uint32_t id, ZWND control, uint32_t code) {
  const ZWND view = GetActiveInfobaseView();
  switch (Frame_GetFirstCommandOfRange(id)) {
    case msg::kCmdFirstRecentFile:
      return Frame_DoRecentFileList(id - msg::kCmdFirstRecentFile);
    case msg::kCmdFirstQueryTemplate:
      return !view || TavView_DoQueryTemplate(view, id - msg::kCmdFirstQueryTemplate);
    case msg::kCmdObjectVerbs:
      return !view || TavView_DoObjectVerb(view, static_cast<int32_t>(id - kCmdFirstVerb));
  }
  const tagZRCMDINFOA* command = uikit::CmdMgr_GetCommandInfo(id);
  if (!command) return uikit::Brevio_Fail(msg::kUnknownCommandId, {id});
  if (!control && code == kFromAccelerator && !uikit::CmdMgr_GetState(id).enabled) {
    Desk_Beep();
    return true;
  }
  if (!control && view && command->dwFlags & CMDFLAG_CHANGES && uikit::CmdMgr_GetState(id).enabled &&
      !TavView_ConfirmEditing(view))
    return true;
  return !command->pfnExecute || command->pfnExecute(command, control, code);
}

// If the command is disabled at the moment, moves the focus to the view or its open popup, because the
// command may only work there.
void FocusViewIfNecessary(uint32_t id) {
  const ZWND view = GetActiveInfobaseView(), target = Popup_GetHwnd() ? Popup_GetHwnd() : view;
  if (!view || Wnd_IsWithin(Wnd_GetFocus(), target) || uikit::CmdMgr_GetState(id).enabled) return;
  Wnd_SetFocus(target);
}

// Updates the toolbars at most 20 times per second. If the last update was too recent, sets a timer for the
// next one.
void UpdateToolBarsSoon() {
  using namespace std::chrono;
  constexpr milliseconds kMinInterval(50);
  static steady_clock::time_point next;
  if (steady_clock::now() < next)
    return Wnd_SetTimer(GetFrameState().window, kToolBarTimer, kMinInterval.count() + 5);
  Wnd_KillTimer(GetFrameState().window, kToolBarTimer);
  Frame_UpdateToolBars();
  next = steady_clock::now() + kMinInterval;
}

// Returns the command whose toolbar control contains this window, or 0 if there is none.
uint32_t FindToolBarCommand(ZWND window) {
  for (; window; window = Wnd_GetParent(window)) {
    if (std::ranges::count(GetFrameState().bars->GetToolBars(), Wnd_GetParent(window), &CToolBar::Window))
      return Wnd_GetId(window);
  }
  return 0;
}

// Call this after the user has closed a menu without choosing a command. If a popup is open, returns the
// focus to it, because the views don't accept input while it is open.
void ReturnFocusToPopup() {
  const ZWND popup = Popup_GetHwnd(), frame = GetFrameState().window, focus = Wnd_GetFocus();
  if (!popup || Mdi_State(popup) == WindowState::kMinimized || Wnd_GetActive() != frame) return;
  // Leave the focus alone if it is in a toolbar, for example. If it is already in the popup, continue anyway,
  // because the menu bar may still be receiving the keys.
  if (focus && focus != frame && !Wnd_IsWithin(focus, popup) && !Wnd_IsWithin(focus, Mdi_ClientWindow(frame)))
    return;
  Wnd_Activate(popup);
  Wnd_SetFocus(popup);
}

}  // namespace

ZWND Frame_GetFieldForCommand(uint32_t commandId) {
  const ZWND focus = Wnd_GetFocus();
  return GetEditMessage(commandId) != 0 && Wnd_IsClass(focus, "Edit") ? focus : nullptr;
}

uikit::CommandState Frame_GetCommandState(uint32_t commandId, ZWND control) {
  if (const ZWND field = Frame_GetFieldForCommand(commandId))
    return {.enabled = commandId != msg::kCmdUndo || Wnd_Send(field, EM_CANUNDO) != 0};
  GetFrameState().isOfferingCommands = true;
  uikit::CommandState state = uikit::CmdMgr_GetState(commandId, control);
  GetFrameState().isOfferingCommands = false;
  return state;
}

void Frame_OnCommand(uint32_t commandId, ZWND control, uint32_t notificationCode) {
  if (commandId >= uikit::kFirstWindowCommand || Frame_PassClipboardToEdit(commandId)) return;
  // Don't clear the error message for a toolbar control, because it also sends a command when it receives or
  // loses the focus. This can happen while another command is running, whose error message would be lost.
  if (!control) uikit::Brevio_SetError({});
  if (!control && notificationCode != kFromAccelerator) FocusViewIfNecessary(commandId);
  if (!Execute(commandId, control, notificationCode)) Frame_ShowError();
  const ZWND popup = Popup_GetHwnd();
  const bool isHelp =
      commandId == msg::kCmdHelpContents || commandId == msg::kCmdOverview || commandId == msg::kCmdHowDoI;
  const bool controlIsInUse = control && Wnd_IsWithin(Wnd_GetFocus(), control);
  if (popup && !isHelp && !controlIsInUse && !Loop_IsBusy() && !Wnd_IsWithin(Wnd_GetFocus(), popup)) {
    Wnd_Activate(popup);
    Wnd_SetFocus(popup);
  }
}

bool PreTranslate(ZWND target, Keystroke stroke) {
  const tagFRAME& frame = GetFrameState();
  const bool inDialog = Wnd_IsClass(Wnd_GetTopLevel(target), kDialogClass);
  if (inDialog || Loop_IsBusy() || uikit::IsProgressRunning() || Wnd_IgnoresInput(frame.window)) return false;
  const uint32_t id = stroke == Keystroke{VK_F12, kCtrlModifier | kShiftModifier | kAltModifier}
                          ? msg::kCmdCustomize
                          : AccelMgr_Translate(frame.settings.keys, stroke);
  if (id != 0) {
    Wnd_Send(frame.window, WM_COMMAND, CombineWords(id, kFromAccelerator));
  } else if (stroke == Keystroke{VK_F1}) {
    const uint32_t command = FindToolBarCommand(target);
    if (command == 0 || !uikit::Help(uikit::kHelpForCommand, command))
      Wnd_Send(Popup_GetHwnd() ? Popup_GetHwnd() : ViewSite_GetActiveView(), WM_HELP);
  } else {
    return false;
  }
  return true;
}

void Frame_UpdateToolBars() {
  for (CToolBar* bar : GetFrameState().bars->GetToolBars()) {
    if (bar->visible) bar->UpdateCommandUI(Frame_GetCommandState);
  }
}

bool Frame_IdleProc() {
  tagFRAME& frame = GetFrameState();
  if (!frame.window || uikit::IsProgressRunning()) return false;
  if (!frame.requests.empty()) {
    const std::function<void()> request = std::move(frame.requests.front());
    frame.requests.pop_front();
    request();
    return true;
  }
  ReturnFocusToPopup();
  UpdateToolBarsSoon();
  const std::vector<ZWND> views = ViewSite_GetViews();
  if (views.empty()) ExtMgr_FireIdle(nullptr);
  return std::ranges::any_of(views, [](ZWND view) { return Wnd_Send(view, FM_IDLE) != 0; }) ||
         !frame.requests.empty();
}

bool Frame_CanClose() {
  std::set<tagTAV*> asked;
  return std::ranges::all_of(ViewSite_GetViews(), [&](ZWND view) {
    if (!IsOpenView(view)) return true;
    tagTAV* infobase = TavView_GetTav(view);
    return (infobase && !asked.insert(infobase).second) || Wnd_Send(view, FM_QUERYENDSESSION) != 0;
  });
}

bool Frame_OpenInfobase(const std::string& locator, tagTAVOPENOPTIONSA* options) {
  // The list of recent files in the help viewer also contains the help.
  const bool isHelp = platform::GetDir(locator) == platform::GetDir(platform::GetModulePathAt());
  if (!g_bBrixaHelp || isHelp) return TavView_Open(locator, options);
  const platform::ProgramCall reader{{platform::GetProgramPath(), "-SingleInstance", "-I", locator}};
  return platform::StartProgram(reader).kind == platform::ProgramResult::kRunning ||
         uikit::Brevio_Fail(msg::kCannotStartProgram, {"Brevio"});
}

void Frame_OpenOrShowError(const std::string& locator) {
  uikit::Brevio_SetError({});
  if (!TavView_Open(locator)) Frame_ShowError();
}

void Frame_ShowError() {
  if (*uikit::Brevio_GetError())
    uikit::Brevio_ErrorMessageBox(Wnd_GetActive() ? nullptr : GetFrameState().window);
}

}  // namespace reader::shell
