#include <cstdlib>

#include "controls/contents.h"
#include "platform/desk/common_dialogs.h"
#include "platform/desk/desktop.h"
#include "platform/desk/window.h"
#include "reader/editing/printing/print_and_page_setup_dialogs.h"
#include "reader/view/file_commands.h"
#include "reader/view/files/strings.enu.h"
#include "uikit/base/locale_resources.h"

namespace reader {
namespace {

using namespace desk;

std::string GetDescription(tagTAVPAGE* page) {
  std::string description(Tav_GetPageDescriptionA(page, nullptr, 0) + 1, '\0');
  Tav_GetPageDescriptionA(page, description.data(), static_cast<uint32_t>(description.size()));
  return description;
}

void ShowPrintError(uint32_t text) {
  Dlg_MessageBox(nullptr, uikit::FastString(text), uikit::FastString(msg::kError));
}

// The print dialog has its own tree in which the user can check branches. But this tree shares its check
// marks with the view. So while this object exists, the view's own check marks are removed, and the table of
// contents and the text aren't repainted. The destructor restores the check marks.
class CheckMarkRemover {
 public:
  explicit CheckMarkRemover(const tagTAVVIEW& view) : description_(GetDescription(view.contentsPage)) {
    const WaitCursor waiting;
    info_.contents = view.contents;
    info_.page = view.contentsPage;
    info_.description = description_.c_str();
    info_.document = view.document;
    info_.showedSelection = Contents_GetShowSelection(view.contents);
    hasPlace_ = Document_GetViewPos(view.document, &place_) == 0;

    Wnd_PaintNow(view.window);
    Freeze(true);
    Contents_SetShowSelection(view.contents, 0);
    isSaved_ = Contents_SaveToc(&info_);
    if (isSaved_)
      Contents_SetAllCheckedBranches(view.contents, 0);
    else
      ShowPrintError(msg::kCannotSaveContents);
  }

  ~CheckMarkRemover() {
    const WaitCursor waiting;
    if (isSaved_ && !Contents_RestoreToc(&info_)) ShowPrintError(msg::kCannotRestoreContents);
    free(info_.expanded);
    free(info_.checked);
    if (hasPlace_) Document_SetViewPos(info_.document, &place_);
    if (isSaved_) Contents_SetCurrentRecord(info_.contents, info_.currentRecord);
    Contents_SetShowSelection(info_.contents, info_.showedSelection);
    Freeze(false);
  }

  CheckMarkRemover(const CheckMarkRemover&) = delete;
  CheckMarkRemover& operator=(const CheckMarkRemover&) = delete;

 private:
  void Freeze(bool frozen) const {
    for (const ZWND pane : {info_.contents, info_.document}) Wnd_SuspendPainting(pane, frozen);
  }

  std::string description_;
  tagTocInfo info_{};
  tagDOCUMENTVIEWPOS place_;
  bool hasPlace_, isSaved_;
};

// Lets the print dialog start with the view's check marks. The destructor undoes the user's changes to them.
// It also restores the scroll position of the text, which changes if the text pane shows only the checked
// branches.
class CheckMarkRestorer {
 public:
  explicit CheckMarkRestorer(const tagTAVVIEW& view)
      : info_{.contents = view.contents, .page = view.contentsPage, .document = view.document} {
    hasPlace_ = Document_GetViewPos(info_.document, &place_) == 0;
    if (!Contents_SaveCheckBoxes(&info_)) ShowPrintError(msg::kCannotSaveContents);
  }
  ~CheckMarkRestorer() {
    if (info_.changes && !Contents_RestoreCheckBoxes(&info_)) ShowPrintError(msg::kCannotRestoreContents);
    free(info_.checked);
    if (hasPlace_) Document_SetViewPos(info_.document, &place_);
  }

  CheckMarkRestorer(const CheckMarkRestorer&) = delete;
  CheckMarkRestorer& operator=(const CheckMarkRestorer&) = delete;

 private:
  tagTocInfo info_;
  tagDOCUMENTVIEWPOS place_;
  bool hasPlace_;
};

}  // namespace

EXECUTE_PROC(TavView_DoPrint) {
  if (!TavView_DoPrintUI(command, control, nullptr)) return 1;
  tagTAVVIEW* view = TavView_GetActive();
  // Saves typed text to the infobase first. The user may want to print the table of contents or the hit list,
  // which show only saved text.
  if (!TavView_StoreTypedTextOfAllViews(view)) return 0;
  const ZWND contents = view->contents;
  const tagDOCUMENTPRINTOPTIONS options = TavView_GetPrintOptions(view->window);
  // All views share the same margins. Apply them to this view's controls, because another view may have
  // changed them. The print dialog applies the other options.
  TavView_SetPageMargins(view->window, TavView_GetPageMargins(view->window));
  // If the text pane shows only checked branches, it would be empty without the check marks. So they are kept
  // while the dialog is open.
  const bool keepsChecks =
      options.reserved != 0 || Document_GetViewRecords(view->document) == DOCUMENT_VIEW_CHECKED;
  if (!view->contentsPage) {
    PrintDocumentDialog(*view, options);
  } else if (keepsChecks) {
    const CheckMarkRestorer restorer(*view);
    PrintDocumentDialog(*view, options);
  } else {
    const CheckMarkRemover remover(*view);
    PrintDocumentDialog(*view, options);
  }
  Contents_Refresh(contents);
  return 1;
}

UPDATE_PROC(TavView_DoPrintUI) {
  const tagTAVVIEW* view = TavView_GetActive(kNeedsNoPopup);
  return view && (view->security & TAV_RIGHT_PRINT);
}

EXECUTE_PROC(TavView_DoPageSetup) {
  TavView_ConfirmEditing(TavView_GetHwnd());
  const tagTAVVIEW* view = TavView_GetActive(kNeedsNoPopup);
  if (!view) return 1;
  const ZWND window = view->window;
  tagPAGESETUP page{view->document, TavView_GetPageMargins(window), TavView_GetUnits(window),
                    view->editing != EditingState::kNever,
                    view->infobaseFont ? &*view->infobaseFont : nullptr};
  PageSetupDialog(&page);
  TavView_SetPageMargins(window, page.margins);
  return 1;
}

}  // namespace reader
