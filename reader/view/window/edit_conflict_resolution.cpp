// Saves typed text. If somebody else has changed the same record in the meantime, asks the user which version
// to keep.
#include <utility>

#include "controls/document_editing_api.h"
#include "platform/desk/common_dialogs.h"
#include "platform/desk/window.h"
#include "reader/shell/main_window_api.h"
#include "reader/view/resources/view.enu.h"
#include "reader/view/window/infobase_error_messages.h"
#include "reader/view/window/view_window.h"
#include "uikit/error/current_error.h"

namespace reader {
namespace {

using namespace desk;

constexpr size_t kMaxQuotedCharacters = 80;

// True while a message box asks the user about a conflict. Other events are still processed during this time,
// so further conflicts may be reported.
bool isAsking = false;

bool FailWithControlsError() {
  uikit::Brevio_SetError(ZrCtrl_GetErrorA());
  return false;
}

bool HasConflict(ZWND document) {
  return Document_GetConflictA(document, nullptr, 0);
}

// If the user cancels, returns false without setting an error message.
bool ResolveConflicts(ZWND document) {
  for (char words[kMaxQuotedCharacters + 2]; Document_GetConflictA(document, words, sizeof words);) {
    if (std::exchange(isAsking, true)) return uikit::Brevio_SetError({}), false;
    std::string quoted = words;
    if (quoted.size() > kMaxQuotedCharacters) quoted.replace(kMaxQuotedCharacters, quoted.npos, "...");
    const int answer = Dlg_MessageBox(document, uikit::FormatResourceString(msg::kKeepOwnVersion, {quoted}),
                                      uikit::Brevio_GetTitle(), kBoxYesNoCancel | kIconWarning);
    isAsking = false;
    if (answer != kIdYes && answer != kIdNo) return uikit::Brevio_SetError({}), false;
    if (Document_SettleConflict(document, answer == kIdYes) != ZRCTRL_OK) return FailWithControlsError();
  }
  return true;
}

}  // namespace

bool TavView_StoreTypedText(ZWND document) {
  while (Document_Flush(document) != ZRCTRL_OK) {
    if (!HasConflict(document)) return FailWithControlsError();
    if (!ResolveConflicts(document)) return false;
  }
  return true;
}

bool TavView_StoreTypedTextOfAllViews(const tagTAVVIEW* view) {
  for (const ZWND window : ViewSite_GetViews()) {
    const tagTAVVIEW* const other = TavView_GetViewData(window);
    if (other && other->infobase == view->infobase && other->document &&
        !TavView_StoreTypedText(other->document))
      return false;
  }
  return true;
}

void TavView_ReportDocumentError(ZWND document, int32_t code, bool isReadOnly) {
  if (code == ZRCTRL_NO_DATA) return;
  if (!HasConflict(document)) {
    const tagTAVVIEW* const view = TavView_GetActive();
    if (isReadOnly && view && view->editing == EditingState::kMustConfirm)
      return void(TavView_ConfirmEditing(view->window));
    uikit::Brevio_XvtBrixaCtlError(code);
    const std::string damaged =
        view ? FindDamagedFile(view->infobase.get(), uikit::Brevio_GetError()) : std::string();
    if (!damaged.empty()) uikit::Brevio_Error(msg::kCannotEditDamagedInfobase, {damaged});
    if (isReadOnly) {
      const std::string reason = FindLaterVersionMessage(view);
      uikit::Brevio_SetError((reason.empty() ? uikit::Brevio_GetError() : reason) + GetShadowAdvice(view));
    }
  } else if (ResolveConflicts(document)) {
    return;
  }
  if (*uikit::Brevio_GetError()) uikit::Brevio_ErrorMessageBox(document, kIconWarning);
}

}  // namespace reader
