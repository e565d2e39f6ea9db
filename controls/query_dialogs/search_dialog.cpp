/*
 * Runs the common part of the query dialogs: it searches while the user edits, and writes the
 * accepted query to the caller's structure. Changes are reported to the live search, which
 * schedules itself with a timer and calls back for the query text and for the handling of window
 * events. Because those events arrive in the middle of a search, closing and accepting are passed
 * to the search as callbacks instead of being done at once. An accepted query is first committed,
 * then added to the history, and only then stored for the caller.
 */
#include "controls/query_dialogs/search_dialog.h"

#include <climits>
#include <cstring>

#include "controls/errors/exceptions_and_error_codes.h"
#include "controls/queries/strings.enu.h"
#include "controls/rows/table_of_contents_check_boxes.h"
#include "controls/templates/control_kinds.h"
#include "platform/desk/loop.h"
#include "platform/desk/window.h"
#include "query/query_special_characters.h"

namespace controls {
namespace {

using namespace desk;
using namespace templates;

constexpr uintptr_t kSearchTimer = 1;

// These settings are shared by all dialogs of the process. The first is read when a dialog opens,
// the handler at each request for help.
struct Settings {
  bool showsPreviousQuery = false;
  QUERYDLGEVENTPROC handler = nullptr;
  void* user = nullptr;
} settings;

constexpr std::pair<uint32_t, int> kOptionalControls[] = {{QUERYDLG_APPLY_TO_ALL, kApplyButton},
                                                          {QUERYDLG_CHECKED_BRANCHES, kCheckedBranchesBox},
                                                          {QUERYDLG_HITS_ONLY, kHitsOnlyBox}};

}  // namespace

std::string_view GetQueryText(const tagQUERYDLGA& parameters) {
  return parameters.query
             ? std::string_view(parameters.query, strnlen(parameters.query, parameters.querySize))
             : "";
}

// The dialog keeps a reference to `parameters` and writes its results there, so the structure must
// outlive the dialog.
SearchDialog::SearchDialog(uint32_t dialogId, ZWND parent, tagQUERYDLGA& parameters,
                           LoadedQueryPlugin component, uint32_t searchOptions)
    : CZRDialog(dialogId, parent),
      parameters_(parameters),
      component_(std::move(component)),
      search_(*this, searchOptions),
      history_(parameters.history) {}

int32_t SearchDialog::Run(const StoredDialog* stored) {
  const DialogProc procedure = [this, inner = MakeDialogProc()](ZWND dialog, uint32_t message,
                                                                uintptr_t wparam,
                                                                intptr_t lparam) -> intptr_t {
    // For a command from a control, `lparam` is the window of that control.
    if (message == WM_COMMAND) sender_ = reinterpret_cast<ZWND>(lparam);
    try {
      return inner(dialog, message, wparam, lparam);
    } catch (...) {
      // An exception ends the dialog with an error code instead of passing through the window
      // system that called this procedure.
      EndWithResult(Ctl_SetCaughtError());
      return 0;
    }
  };
  const int ending = stored ? Dlg_RunModal(Dlg_CreateStored(*stored, GetParent(), procedure))
                            : Dlg_Run(FindDialogModule(), GetDialogId(), GetParent(), procedure);
  // If an exception was caught while the dialog was being created, `result_` holds its code, which
  // is more precise than this general error.
  if (!result_ && ending == kDialogFailed) return Ctl_SetError(ZRCTRL_FAILED, msg::kDialogNotShown);
  const int32_t result = result_.value_or(ZRCTRL_CANCELLED);
  // Only a cancelled dialog needs its error text here. Other failures have set theirs where they
  // occurred.
  return result == ZRCTRL_CANCELLED ? Ctl_SetError(result, msg::kQueryCanceled) : result;
}

void SearchDialog::OnInitDialog() {
  for (const int id : Dlg_ControlIds(Window())) {
    if (!IsField(id)) continue;
    // The first field in the order of the dialog becomes the current one until another gets the
    // focus.
    if (!currentField_) currentField_ = id;
    // The fields accept more text than the caller's buffer holds. The length is checked on
    // acceptance, so the user gets a message instead of a text that was silently cut.
    Dlg_SetMaxLength(Window(), id, INT_MAX);
    if (parameters_.font) Wnd_SetFont(GetControl(id), *parameters_.font);
  }
  Dlg_Show(Window(), kAnimation, false);
  ShowOptionBoxes();
  EnableHistoryButtons();
  CZRDialog::OnInitDialog();
  // A query from the caller has priority over the history. If the history is empty, Restore gets
  // null and does nothing.
  if (settings.showsPreviousQuery && GetQueryText(parameters_).empty()) Restore(history_.MoveToPrevious());
  Dlg_FocusControl(Window(), currentField_);
  // The first search starts from the timer, after the initialization has ended.
  ScheduleSearch({});
}

void SearchDialog::ShowOptionBoxes() {
  for (const auto& [flag, id] : kOptionalControls) Dlg_Show(Window(), id, parameters_.flags & flag);
  // Boxes without their flag are hidden and also unchecked, because ServerText looks at the check
  // mark and not at the visibility.
  Dlg_SetChecked(Window(), kHitsOnlyBox, parameters_.flags & QUERYDLG_HITS_ONLY && parameters_.hitsOnly);
  Dlg_SetChecked(Window(), kCheckedBranchesBox,
                 parameters_.flags & QUERYDLG_CHECKED_BRANCHES && parameters_.checkedBranches);
  Dlg_Enable(Window(), kCheckedBranchesBox,
             parameters_.flags & QUERYDLG_CHECKED_BRANCHES && !component_.IsInfobaseInOlderFormat() &&
                 HasChecks(component_.Binder()));
}

void SearchDialog::OnDestroy() {
  // The callback is empty; what matters is that the search stops before the window is gone.
  search_.CallWhenStopped([] {});
}

void SearchDialog::OnCommand(int id, int code) {
  // The field is remembered so that the focus can return to it after a button or a message box had
  // it.
  if (IsField(id) && code == kGotFocus) currentField_ = id;
  if (IsField(id) && code == kChanged) search_.OnQueryChanged();
  if (code != kClicked) return;
  if (IsCheckBox(id) || IsRadioButton(id)) search_.OnQueryChanged();
  if (id == kPreviousButton) Restore(history_.MoveToPrevious());
  if (id == kNextButton) Restore(history_.Next());
  if (id >= kFirstHelpButton && id <= kLastHelpButton) OnHelp(id);
}

void SearchDialog::SendHelp(uint32_t kind, const char* text) {
  if (settings.handler) settings.handler(settings.user, QUERYDLG_EVENT_HELP, kind, text);
}

// --- Searching

std::string SearchDialog::ServerText() {
  const std::string typed = GetQuery();
  // A blank query isn't sent to the component; it becomes an empty text.
  if (query::IsAllBlank(typed)) return {};
  const bool isLimited = Dlg_IsChecked(Window(), kCheckedBranchesBox);
  return component_.Binding()
      .ClientToServer(typed, GetOptions() + (isLimited ? query::kSelectedOption : ""))
      .text;
}

void SearchDialog::ScheduleSearch(std::chrono::milliseconds delay) {
  // There is only one timer ID, so a new call replaces a pending timer, and the delay starts
  // again.
  Wnd_SetTimer(Window(), kSearchTimer, static_cast<int32_t>(delay.count()));
}

void SearchDialog::OnTimer(uintptr_t) {
  // Timers repeat, but each request is for one search only. Once a result exists, the dialog is
  // closing, and no other search is started.
  Wnd_KillTimer(Window(), kSearchTimer);
  if (!result_) search_.Run();
}

void SearchDialog::ProcessWindowEvents() {
  // The display is switched on at the first call during a search. A search that ends before any
  // call doesn't make the dialog flicker.
  if (!std::exchange(showsSearching_, true)) ShowSearching(true);
  Loop_ProcessWindowEvents(Window());
}

void SearchDialog::OnSearchStopped() {
  showsSearching_ = false;
  ShowSearching(false);
}

void SearchDialog::ShowSearching(bool isSearching) {
  Dlg_Show(Window(), kAnimation, isSearching);
}

// --- Accepting and closing

void SearchDialog::Accept(bool appliesToAll) {
  // The function may be called later, when the search has ended, so `appliesToAll` is captured by
  // value.
  search_.CallWhenFound(
      [this, appliesToAll](const LiveSearch::SearchResult& found) { AcceptOrReject(found, appliesToAll); });
}

std::string SearchDialog::GetRejectionReason(const LiveSearch::SearchResult& result) {
  // Hits outweigh a fault. Without hits, the fault is the better explanation, and the general
  // message is used only if there is none.
  if (result.hits > 0) return {};
  if (!result.fault.empty()) return result.fault;
  const bool isLimited = Dlg_IsChecked(Window(), kCheckedBranchesBox) && HasChecks(component_.Binder());
  return Ctl_Text(isLimited ? msg::kNoRecordsInBranches : msg::kNoRecordsFound);
}

void SearchDialog::AcceptOrReject(const LiveSearch::SearchResult& result, bool appliesToAll) {
  const std::string typed = GetQuery();
  // Hits aren't required for a blank query, nor if the query is applied to all.
  if (!appliesToAll && !query::IsAllBlank(typed)) {
    const std::string reason = GetRejectionReason(result);
    if (!reason.empty()) return ShowRejection(reason);
  }
  const std::optional<std::string> given = query::IsAllBlank(typed) ? "" : PrepareQueryForCaller(typed);
  // One character is reserved for the terminating zero: a buffer of 11 takes 10 characters. The
  // same message is used if the query can't be converted or there is no buffer.
  if (!given || !parameters_.query || given->size() >= parameters_.querySize)
    return ShowRejection(Ctl_Text(msg::kQueryTooLong));
  // If the query can't be committed, the dialog stays open, and neither the history nor the
  // caller's structure has been changed.
  if (!search_.CommitQuery()) return;
  history_.Append(TakeSnapshot());
  StoreDialogResults(*given, appliesToAll);
  OnAccepted();
  EndWithResult(ZRCTRL_OK);
}

void SearchDialog::ShowRejection(const std::string& reason) {
  Dlg_MessageBox(Window(), reason, Ctl_Text(msg::kQueryTitle), kIconInformation);
  Wnd_SetFocus(GetControl(currentField_));
}

void SearchDialog::StoreDialogResults(const std::string& query, bool appliesToAll) {
  // `copy` doesn't write a terminating zero, so it is added below. AcceptOrReject has already
  // checked that it fits.
  parameters_.queryLength = static_cast<uint32_t>(query.copy(parameters_.query, query.size()));
  parameters_.query[query.size()] = '\0';
  // If a query template has no check box for the checked branches, 0 is stored, because the template's query
  // always searches the whole infobase.
  if (parameters_.flags & QUERYDLG_CHECKED_BRANCHES)
    parameters_.checkedBranches = Dlg_IsChecked(Window(), kCheckedBranchesBox);
  // If the box isn't shown, the caller's value is kept.
  if (Dlg_IsShown(Window(), kHitsOnlyBox)) parameters_.hitsOnly = Dlg_IsChecked(Window(), kHitsOnlyBox);
  parameters_.applyToAll = appliesToAll;
  // The ID is that of the infobase that was searched, which may have been exchanged while the
  // dialog was open.
  Check(Tav_GetID(component_.Infobase(), &parameters_.infobaseId));
}

void SearchDialog::OnCancel() {
  EndWithResult(ZRCTRL_CANCELLED);
}

void SearchDialog::EndWithResult(int32_t result) {
  // The first result counts. If the user presses Escape while an accepted dialog waits for its
  // search to stop, it is still accepted.
  if (!result_) result_ = result;
  search_.CallWhenStopped([this] { EndDialog(result_ == ZRCTRL_OK ? kIdOk : kIdCancel); });
}

// --- History

Snapshot SearchDialog::TakeSnapshot() const {
  Snapshot snapshot;
  for (const int id : Dlg_ControlIds(Window()))
    if ((IsField(id) || IsCheckBox(id) || IsRadioButton(id)) && Dlg_IsShown(Window(), id))
      snapshot.push_back({id, IsField(id) ? Dlg_Text(Window(), id) : "", Dlg_IsChecked(Window(), id)});
  return snapshot;
}

void SearchDialog::Restore(const Snapshot* snapshot) {
  if (!snapshot) return;
  for (const ControlState& control : *snapshot) {
    // The history may contain controls that this dialog hides or disables, and they must keep
    // their state.
    if (!Dlg_IsShown(Window(), control.id) || !Dlg_IsEnabled(Window(), control.id)) continue;
    if (IsField(control.id))
      Dlg_SetText(Window(), control.id, control.text);
    else
      Dlg_SetChecked(Window(), control.id, control.isChecked);
  }
  Wnd_SetFocus(GetControl(currentField_));
  // Puts the caret at the end without selecting anything, so that further typing extends the
  // restored query.
  Dlg_SelectText(Window(), currentField_, -1, -1);
  EnableHistoryButtons();
  OnRestored();
  // The search is renewed after OnRestored, when a derived dialog has adapted itself to the new
  // contents.
  search_.OnQueryChanged();
}

void SearchDialog::EnableHistoryButtons() {
  Dlg_Enable(Window(), kPreviousButton, history_.HasPrevious());
  Dlg_Enable(Window(), kNextButton, history_.HasNext());
}

}  // namespace controls

using controls::settings;

int32_t QueryDlg_SetShowPreviousQuery(int32_t show) {
  // Any value other than 0 counts as true, and the function returns the new setting as 0 or 1.
  return settings.showsPreviousQuery = show != 0;
}

int32_t QueryDlg_GetShowPreviousQuery() {
  return settings.showsPreviousQuery;
}

int32_t QueryDlg_SetEventHandler(QUERYDLGEVENTPROC proc, void* user) {
  settings.handler = proc;
  settings.user = user;
  return ZRCTRL_OK;
}

// Either pointer may be null if the caller doesn't need that value.
void QueryDlg_GetEventHandler(QUERYDLGEVENTPROC* proc, void** user) {
  if (proc) *proc = settings.handler;
  if (user) *user = settings.user;
}
