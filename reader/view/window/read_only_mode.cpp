// Some folders, such as those of cloud services, contain complete local copies of files and synchronize them
// later. If two people edit the same infobase there, one person's changes are lost without a warning. So the
// user must confirm before the first change that nobody else is editing the infobase.
#include <set>
#include <utility>

#include "common/infobase_locator.h"
#include "controls/document.h"
#include "controls/ruler.h"
#include "platform/clock.h"
#include "platform/desk/loop.h"
#include "platform/file.h"
#include "platform/file_lock_visibility.h"
#include "reader/shell/main_window_api.h"
#include "reader/view/link_navigation.h"
#include "reader/view/window/infobase_error_messages.h"
#include "reader/view/window/view_window.h"
#include "uikit/dialog/base_dialog.h"

namespace reader {
namespace {

std::string GetPath(tagTAV* infobase) {
  return std::string(common::SplitUIL(GetLocator(infobase)).path);
}

std::set<std::string>& FilesWithSingleEditor() {
  static auto* const paths = new std::set<std::string>;
  return *paths;
}

// Returns whether another user has exclusive access. For example, a user who has added a level has exclusive
// access until saving. Doesn't open files in synchronized folders for writing, because that would upload
// them.
bool IsOpenedExclusively(const std::string& path) {
  return !platform::IsInSyncFolder(path) &&
         platform::CFile().TryOpen(platform::kOpenWrite | platform::kOpenShared, path) ==
             platform::kSharingViolation;
}

// Determines whether the infobase may be edited. While another user has exclusive access, the text can still
// be edited: each change is tried, and fails with a message until that user has saved. If the infobase is
// damaged, however, it is read-only. No confirmation is needed for shadows, because each shadow belongs to
// only one reader.
EditingState FindEditing(const tagTAVVIEW* view) {
  tagTAV* const infobase = view->infobase.get();
  uint32_t isWriteable = 0;
  Tav_IsWriteable(infobase, &isWriteable);
  const std::string path = GetPath(infobase);
  if (!isWriteable) {
    const bool mayTry = IsOpenedExclusively(path) && FindReadError(view).empty();
    return mayTry ? EditingState::kAllowed : EditingState::kNever;
  }
  const bool mayLoseChanges = !FilesWithSingleEditor().contains(path) && platform::IsInSyncFolder(path) &&
                              GetMasterLocator(infobase).empty();
  return mayLoseChanges ? EditingState::kMustConfirm : EditingState::kAllowed;
}

// This dialog appears while the user is typing. It ignores the keyboard until no key has been pressed for
// half a second, so that the user doesn't confirm it by accident.
class EditAloneDialog : public uikit::CZRDialog {
 public:
  explicit EditAloneDialog(ZWND parent) : CZRDialog(10095, parent) {}

 private:
  bool IsStillTyping() {
    constexpr uint64_t kPause = 500;
    const uint64_t now = platform::GetMonotonicMilliseconds();
    isTyping_ = isTyping_ && now - std::exchange(lastKey_, now) < kPause;
    return isTyping_;
  }

  bool isTyping_ = true;
  uint64_t lastKey_ = platform::GetMonotonicMilliseconds();
  const desk::Subscription keys_ =
      desk::Loop_FilterKeys([this](ZWND, desk::Keystroke) { return IsStillTyping(); });
};

}  // namespace

void TavView_AssumeSingleEditor(tagTAV* infobase) {
  FilesWithSingleEditor().insert(GetPath(infobase));
}

void TavView_UpdateEditingState(tagTAVVIEW* view) {
  view->editing = FindEditing(view);
  const bool isReadOnly = view->editing != EditingState::kAllowed;
  Document_SetReadOnly(view->document, isReadOnly);
  Ruler_SetReadOnly(view->ruler, isReadOnly);
  Popup_UpdateReadOnlyState(view->window);
}

void TavView_SetReadOnly(const std::shared_ptr<tagTAV>& infobase, bool readOnly) {
  Tav_SetReadOnly(infobase.get(), readOnly);
  for (const ZWND window : ViewSite_GetViews()) {
    tagTAVVIEW* const view = TavView_GetViewData(window);
    if (!view || view->infobase != infobase) continue;
    TavView_UpdateEditingState(view);
    TavView_SetWindowCaption(view);
  }
}

bool TavView_ConfirmEditing(ZWND window) {
  const tagTAVVIEW* const view = TavView_GetViewData(window);
  if (!view || view->editing != EditingState::kMustConfirm) return true;
  const std::shared_ptr<tagTAV> infobase = view->infobase;
  const ZWND popup = Popup_GetHwnd();
  const bool edits = EditAloneDialog(popup ? popup : window).DoModal() == desk::kIdOk;
  if (edits) TavView_AssumeSingleEditor(infobase.get());
  TavView_SetReadOnly(infobase, !edits);
  return edits;
}

}  // namespace reader
