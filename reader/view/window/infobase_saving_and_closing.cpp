// Saves and closes infobases.
#include <algorithm>

#include "common/infobase_locator.h"
#include "controls/document_editing_api.h"
#include "platform/desk/common_dialogs.h"
#include "reader/shell/extension_notifications.h"
#include "reader/shell/main_window_api.h"
#include "reader/view/link_navigation.h"
#include "reader/view/resources/view.enu.h"
#include "reader/view/window/infobase_error_messages.h"
#include "reader/view/window/view_window.h"
#include "uikit/base/locale_resources.h"
#include "uikit/error/current_error.h"
#include "uikit/progress/progress_dialog.enu.h"
#include "uikit/progress/progress_dialog.h"

namespace reader {
namespace {

using namespace desk;
using uikit::Brevio_Fail;
using uikit::FastString;

// Returns true if the view may close: the user chose No, or chose Yes and the save succeeded.
// Cancel and a failed save both return false. A save error is shown here, so callers needn't
// report it again.
bool AskToSave(tagTAVVIEW* view) {
  const ZWND window = view->window;
  const std::string question =
      uikit::FormatResourceString(msg::kSaveChanges, {GetUnambiguousTitle(view->infobase.get())});
  const int answer =
      Dlg_MessageBox(window, question, uikit::Brevio_GetTitle(), kBoxYesNoCancel | kIconWarning);
  if (answer != kIdYes) return answer == kIdNo;
  if (TavView_Save(view)) return true;
  if (*uikit::Brevio_GetError()) uikit::Brevio_ErrorMessageBox(window);
  return false;
}

// Compares whole folder names. With the folder "/mnt/usb/", the slash is dropped first, so
// "/mnt/usb/a" matches, but "/mnt/usb2/a" doesn't, because the rest begins with "2". The folder
// itself isn't below itself.
bool IsBelowFolder(std::string_view path, std::string_view folder) {
  if (folder.ends_with('/')) folder.remove_suffix(1);
  return path.starts_with(folder) && path.substr(folder.size()).starts_with('/');
}

}  // namespace

// Typed text must reach the infobase before the commit, which would otherwise save without it. On
// failure, the views keep their old captions and the recent file list is unchanged.
bool TavView_Save(tagTAVVIEW* view) {
  if (!TavView_StoreTypedTextOfAllViews(view)) return false;
  uikit::Progress progress = uikit::StartProgressDialog_NoCancel(
      view->window, Frame_GetStatusBar(), FastString(msg::kSavingInfobase), FastString(msg::kSave));
  if (!progress) return Brevio_Fail(msg::kCannotShowProgress);
  if (Tav_CommitA(view->infobase.get(), uikit::Tav_ProgressStatus, progress.get()) != TAV_OK) {
    return progress->WasCancelled() ? Brevio_Fail(msg::kSavingWasCanceled)
                                    : SetSaveError(view->infobase.get(), Tav_GetErrorA());
  }
  TavView_SetWindowCaption(view);  // the file may have been renamed
  Frame_AddToRecentFileList(GetLocator(view->infobase.get()));
  return true;
}

// The typed text is stored before the check for changes, because storing it may be what modifies
// the infobase. An unmodified infobase returns TAV_OK without a progress dialog.
int32_t TavView_UpdateIndex(tagTAVVIEW* view) {
  if (!TavView_StoreTypedTextOfAllViews(view)) return TAV_FAILED;
  if (!Tav_IsModified(view->infobase.get())) return TAV_OK;
  const uikit::Progress progress = uikit::StartProgressDialog_NoCancel(view->window, Frame_GetStatusBar(),
                                                                       FastString(msg::kUpdatingIndex));
  if (!progress) return Brevio_Fail(msg::kCannotShowProgress), TAV_FAILED;
  const int32_t result = Tav_UpdateIndexA(view->infobase.get(), uikit::Tav_ProgressStatus, progress.get());
  return result == TAV_OK ? result : uikit::Brevio_XvtTavError(result);
}

bool TavView_CloseAllPopups(ZWND) {
  return Popup_CloseAll();
}

// Returns false if the view must stay open. The user has then canceled or has already seen an error message,
// so no error is set.
bool TavView_CanClose(ZWND window, bool force) {
  if (!Popup_CloseAll()) return uikit::Brevio_SetError({}), false;
  tagTAVVIEW* view = TavView_GetViewData(window);
  if (!view || !view->infobase) return true;
  const bool flushed = TavView_StoreTypedTextOfAllViews(view);
  // The count includes this view, so 2 means that another window still holds the infobase and its
  // unsaved changes. Nothing is lost by closing this one, unless `force` demands the question
  // anyway.
  if (flushed && !force && TavView_GetTavRefCount(view) > 1) return true;
  // If typed text couldn't be stored, the infobase may look unmodified although text would be
  // lost, so the user is asked in this case too.
  if ((!flushed || Tav_IsModified(view->infobase.get())) && !AskToSave(view))
    return uikit::Brevio_SetError({}), false;
  Frame_AddToRecentFileList(GetLocator(view->infobase.get()));
  return true;
}

bool TavView_Close(ZWND window, bool keepWindow) {
  ExtMgr_FirePreClose(window, keepWindow);
  tagTAVVIEW* view = TavView_GetViewData(window);
  if (!view) return true;
  if (view->document)
    // Other views of the same infobase need the typed text. The caller has already asked the user about
    // saving.
    Document_Flush(view->document);
  // With `keepWindow`, the window stays but shows no infobase. The binder is destroyed before this
  // view gives up its share of the infobase, which is closed when the last owner releases it.
  if (keepWindow) {
    ExtMgr_FireClose(window);
    Frame_ResetToolBarControls(nullptr);
    Popup_CloseAllWithoutSaving(window);
    TavView_DestroyBinder(view);
    view->lastQuery.reset();
    view->infobase.reset();
  } else {
    view->wasCloseNotified = true;
    if (view->infobase) ExtMgr_FireClose(window);
    ViewSite_DestroyMDIChild(window);
  }
  ExtMgr_FirePostClose(window, keepWindow);
  return true;
}

// The window `kept` is handled last and only emptied; the others are destroyed. The first refusal
// stops the loop, but windows that are already closed stay closed. `wasAsked` skips the question
// for `kept` only.
bool CloseTavsOnDrive(ZWND kept, std::string_view drive, bool wasAsked) {
  const auto isOnDrive = [&](ZWND window) {
    tagTAV* infobase = TavView_GetTav(window);
    return infobase && IsBelowFolder(common::SplitUIL(GetLocator(infobase)).path, drive);
  };
  for (const ZWND window : ViewSite_GetViews()) {
    if (window != kept && isOnDrive(window) &&
        !(TavView_CanClose(window, false) && TavView_Close(window, false)))
      return false;
  }
  return !isOnDrive(kept) || ((wasAsked || TavView_CanClose(kept, false)) && TavView_Close(kept, true));
}

// Counts windows with the same handle, not the same file: a window and its clone give 2.
int32_t TavView_GetTavRefCount(const tagTAVVIEW* view) {
  return static_cast<int32_t>(std::ranges::count(ViewSite_GetViews(), view->infobase.get(), TavView_GetTav));
}

}  // namespace reader
