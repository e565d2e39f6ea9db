/*
 * Connects a dialog window to a C++ object. The window gets a procedure that captures the object,
 * and `ZRDialogProc` turns each message into a call of a virtual function that subclasses
 * override. `window_` is set only between WM_INITDIALOG and WM_DESTROY, while `size_` outlives the
 * window so that it can be restored. Pages of property sheets use the same path, but get their
 * enter, leave and apply messages through `OnMessage`.
 */
#include "uikit/dialog/base_dialog.h"

#include <algorithm>

#include "platform/desk/resources.h"
#include "platform/desk/window.h"
#include "uikit/base/help_topic_display.h"
#include "uikit/dialog/length_field.h"
#include "uikit/dialog/strings.enu.h"
#include "uikit/dialog/wait_cursor_and_drag_outline.h"

namespace uikit {
namespace {

using namespace desk;

// Shares WM_TIMER with the timers of subclasses, which must not use this ID, because it goes to
// `OnIdle` instead of `OnTimer`.
constexpr uintptr_t kIdleTimer = 0xFFFF'1D1E;
constexpr int32_t kIdleMilliseconds = 20;

}  // namespace

CZRDialog::CZRDialog(const ResourceModule* module, uint32_t dialogId, ZWND parent)
    : module_(module ? module : g_hinstResource), dialogId_(dialogId), parent_(parent) {
  Length_Register();
  BrixaHelpSetPause(PaintWhileWaiting);
}

// The window's procedure refers to this object, so the window must not outlive it. The subclass
// part is already destroyed here, so messages that arrive now reach only the base versions of the
// virtual functions.
CZRDialog::~CZRDialog() {
  Wnd_Destroy(window_);
}

int CZRDialog::DoModal() {
  return Dlg_Run(FindDialogModule(), dialogId_, parent_, MakeDialogProc());
}

int CZRDialog::DoModal(const StoredDialog& stored) {
  return Dlg_RunModal(Dlg_CreateStored(stored, parent_, MakeDialogProc()));
}

bool CZRDialog::Create() {
  const ZWND window = Dlg_Create(FindDialogModule(), dialogId_, parent_, MakeDialogProc());
  Wnd_Show(window);
  return window != nullptr;
}

// Uses the English module only if the dialog is missing from `module_` and an English module
// exists. Otherwise the result is `module_` itself, even if it doesn't contain the dialog.
void* CZRDialog::FindDialogModule() const {
  if (!module_) return nullptr;
  const bool hasIt = std::ranges::count(Res_ListIds(module_->GetHandle(), "dialog"), dialogId_) > 0;
  return hasIt || !module_->GetEnglishModule() ? module_->GetHandle()
                                               : module_->GetEnglishModule()->GetHandle();
}

DialogProc CZRDialog::MakeDialogProc() {
  // Captures a plain `this`, so the object must stay alive as long as the window can receive
  // messages.
  return [this](ZWND window, uint32_t message, uintptr_t wparam, intptr_t lparam) {
    return ZRDialogProc(window, message, wparam, lparam);
  };
}

intptr_t CZRDialog::ZRDialogProc(ZWND window, uint32_t message, uintptr_t wparam, intptr_t lparam) {
  switch (message) {
    case WM_INITDIALOG:
      // `OnInitDialog` and the functions it calls access the controls through `window_`, so it has
      // to be set first. For the same reason, WM_DESTROY clears it only after `OnDestroy`.
      window_ = window;
      OnInitDialog();
      return 0;
    case WM_DESTROY:
      OnDestroy();
      window_ = nullptr;
      rules_ = {};
      return 0;
    case WM_SIZE:
      OnSize(GetSizeParam(lparam));
      return 0;
    case WM_HELP:
      OnHelp(static_cast<int>(wparam));
      return 0;
    case WM_TIMER:
      wparam == kIdleTimer ? OnIdle() : OnTimer(wparam);
      return 0;
    case WM_COMMAND:
      // Only clicks are handled here. Other notifications from the OK and Cancel buttons go to
      // `OnCommand`.
      if (wparam == MakeCommandParam(kIdOk, kClicked)) {
        OnOK();
      } else if (wparam == MakeCommandParam(kIdCancel, kClicked)) {
        OnCancel();
      } else {
        OnCommand(CommandId(wparam), CommandCode(wparam));
      }
      return 0;
    default:
      return OnMessage(message, wparam, lparam);
  }
}

// The size is stored in any case, so a size set before the dialog opens is applied later by
// `OnInitDialog`.
void CZRDialog::SetSize(ZSIZE size) {
  size_ = size;
  if (size.width > 0 && size.height > 0 && Dlg_IsResizable(window_)) Dlg_Resize(window_, size);
}

void CZRDialog::CenterWindow(ZWND anchor) {
  Dlg_Center(window_, anchor);
}

void CZRDialog::SetIcon(const Picture& icon) {
  Wnd_SetIcon(window_, icon);
}

bool CZRDialog::IsNonSpaceString(std::string_view text) {
  return text.find_first_not_of(" \t\n\v\f\r") != std::string_view::npos;
}

bool CZRDialog::UpdateData(bool) {
  return true;
}

void CZRDialog::OnInitDialog() {
  // Any WM_SIZE that arrives during the setup below overwrites `size_`, so the requested size is
  // saved first.
  const ZSIZE kept = size_;
  if (!UpdateData(false)) return;
  const std::span<const RULE> rules = GetLayoutRules();
  if (!rules.empty()) Dlg_DisableAutoLayout(window_);
  // `OnSize` positions controls only once `rules_` is set, which happens after the automatic
  // layout has been turned off.
  rules_ = rules;
  if (!Dlg_IsResizable(window_)) return;
  if (cxGetMin() || cyGetMin()) Dlg_SetMinimumSize(window_, {cxGetMin(), cyGetMin()});
  SetSize(kept);
  // Applies the rules once even if no size was requested, and stores the actual size for
  // `GetSize`.
  OnSize(Wnd_GetClientRect(window_).Size());
}

void CZRDialog::OnCommand(int, int) {}

void CZRDialog::OnSize(ZSIZE size) {
  size_ = size;
  if (!rules_.empty()) Layout_ComputeLayout(window_, rules_);
}

void CZRDialog::OnHelp(int id) {
  if (!ShowContextHelp(id)) Help(kHelpForDialog, dialogId_);
}

// Shows the topic for one control in a popup. Returns false if the dialog has no table of topics or no
// viewer. Also returns false for the Help button, because this button shows the topic for the whole dialog.
bool CZRDialog::ShowContextHelp(int controlId) {
  const std::span<const tagCTXTHELP> table = GetContextHelp();
  TopicViewer* viewer = table.empty() || controlId == kIdHelp ? nullptr : GetHelpObject();
  if (!viewer) return false;
  const auto entry = std::ranges::find(table, controlId, &tagCTXTHELP::control);
  // A control that isn't in the table is treated like one with topic -1: both show the topic from
  // `GetNoHelpID`.
  const int topic = entry != table.end() && entry->topic != -1 ? entry->topic : GetNoHelpID();
  // ID 0 stands for no particular control, so the popup is placed next to the dialog itself.
  return viewer->ShowTopic(controlId ? GetControl(controlId) : window_, topic);
}

void CZRDialog::OnOK() {
  if (UpdateData(true)) EndDialog(kIdOk);
}

void CZRDialog::OnCancel() {
  EndDialog(kIdCancel);
}

void CZRDialog::OnTimer(uintptr_t) {}

intptr_t CZRDialog::OnMessage(uint32_t, uintptr_t, intptr_t) {
  return 0;
}

void CZRDialog::EndDialog(int result) {
  Dlg_End(window_, result);
}

void CZRDialog::SetIdle(bool enable) {
  if (enable)
    Wnd_SetTimer(window_, kIdleTimer, kIdleMilliseconds);
  else
    Wnd_KillTimer(window_, kIdleTimer);
}

void CZRDialog::ShowOrSaveValue(bool save, int controlId, std::string* text) {
  if (!save) return Dlg_SetText(window_, controlId, *text);
  *text = Dlg_Text(window_, controlId);
}

void CZRDialog::ShowOrSaveValue(bool save, int controlId, bool* checked) {
  if (!save) return Dlg_SetChecked(window_, controlId, *checked);
  *checked = Dlg_IsChecked(window_, controlId);
}

void CZRDialog::ShowOrSaveValue(bool save, int controlId, int* value) {
  if (!save) return Dlg_SetInt(window_, controlId, *value);
  *value = Dlg_GetInt(window_, controlId).value_or(*value);
}

void CZRDialog::SetError(uint32_t format, Inserts inserts) {
  SetError(GetString(format), inserts);
}

void CZRDialog::SetError(std::string_view format, Inserts inserts) {
  error_ = common::FormatPrintf(format, inserts);
}

int CZRDialog::ErrorMessageBox(uint32_t style) {
  // Before the dialog is open, `window_` is null, and the message box belongs to the parent
  // instead.
  return Dlg_MessageBox(window_ ? window_ : parent_, error_, Wnd_GetText(window_), style);
}

int CZRDialog::ErrorMessageBox(uint32_t format, uint32_t style, Inserts inserts) {
  return ErrorMessageBox(GetString(format), style, inserts);
}

int CZRDialog::ErrorMessageBox(std::string_view format, uint32_t style, Inserts inserts) {
  SetError(format, inserts);
  return ErrorMessageBox(style);
}

// The limits in the tool tip are converted with the same unit as the value, so they match what the
// field shows.
void CZRDialog::InitSpinner(int id, int32_t value, int32_t min, int32_t max, int32_t step, int32_t unit) {
  Length_SetupField(window_, id, {.unit = unit, .min = min, .max = max, .step = step});
  Dlg_SetNumberRange(window_, id, min, max, step);
  if (unit == kUnitPlain) Dlg_SetInt(window_, id, value);
  SetDlgItemTwips(window_, id, value, unit);
  AddTool(id, common::FormatPrintf(GetString(msg::kRangeTip),
                                   {TwipsToLocalString(min, unit), TwipsToLocalString(max, unit)}));
}

// `kRefuse` tells the sheet that the page rejects the step. A subclass that overrides this
// function must pass these messages on, or `OnEnter`, `OnLeave` and `OnApply` are no longer
// called.
intptr_t CZRPage::OnMessage(uint32_t message, uintptr_t, intptr_t) {
  if (message == kPageEntered) OnEnter();
  if (message == kPageLeaving) return OnLeave() ? 0 : kRefuse;
  if (message == kPageApply) return OnApply() ? 0 : kRefuse;
  return 0;
}

// Only `format` is expanded. A "%" in `caption` is shown as it is.
int SMessageBox(ZWND owner, std::string_view format, std::string_view caption, uint32_t style,
                std::initializer_list<common::Insert> inserts) {
  return desk::Dlg_MessageBox(owner, common::FormatPrintf(format, inserts), caption, style);
}

}  // namespace uikit
