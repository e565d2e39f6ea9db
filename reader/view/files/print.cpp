/*
 * Runs a print dialog supplied by the caller, and shields the view's panes from it. If `reserved`
 * is 0 in the print options, TavView_Print first creates a LentPages object, which saves the state
 * of both panes, clears the check marks and stops repainting. Its destructor puts the state back
 * after the dialog has returned, and the table of contents is refreshed last.
 */
#include <cstdlib>

#include "controls/contents.h"
#include "platform/desk/common_dialogs.h"
#include "platform/desk/desktop.h"
#include "platform/desk/window.h"
#include "reader/view/files.h"
#include "uikit/base/locale_resources.h"
#include "uikit/error/current_error.h"

namespace reader {
namespace {

using namespace desk;

std::string DescriptionOf(tagTAVPAGE* page) {
  // The first call has no buffer and only asks for the length. The extra byte for the terminating
  // zero remains part of the string's size.
  std::string description(Tav_GetPageDescriptionA(page, nullptr, 0) + 1, '\0');
  Tav_GetPageDescriptionA(page, description.data(), static_cast<uint32_t>(description.size()));
  return description;
}

void Complain(uint32_t text) {
  Dlg_MessageBox(nullptr, uikit::FastString(text), uikit::FastString(10653));
}

// The print dialog has branches checked in a tree of its own, but on the view's pages. While this lives those
// start afresh, and both panes keep their last picture.
class LentPages {
 public:
  explicit LentPages(const tagTAVVIEW& view) : description_(DescriptionOf(view.contentsPage)) {
    const WaitCursor waiting;
    info_.contents = view.contents;
    info_.page = view.contentsPage;
    info_.description = description_.c_str();
    info_.document = view.document;
    info_.documentMode = Document_GetViewRecords(view.document);
    info_.showedSelection = Contents_GetShowSelection(view.contents);
    hasPlace_ = Document_GetViewPos(view.document, &place_) == 0;

    // Paints what is still pending, because the panes keep this picture until painting resumes.
    Wnd_Update(view.window);
    Freeze(true);
    Contents_SetShowSelection(view.contents, 0);
    Document_SetViewRecords(view.document, DOCUMENT_VIEW_ALL);
    isSaved_ = Contents_SaveToc(&info_);
    if (!isSaved_) {
      // The check marks are left alone in this case, because the destructor couldn't bring them
      // back. The dialog still opens.
      Complain(10654);
    } else if (Contents_SetAllCheckedBranches(view.contents, 0) == 0) {
      Contents_SetHeadingDepth(view.contents, 1);
    }
  }

  ~LentPages() {
    const WaitCursor waiting;
    if (isSaved_ && !Contents_RestoreToc(&info_)) Complain(10655);
    free(info_.expanded);
    free(info_.checked);
    // The mode is restored before the position, because the position was read in that mode.
    Document_SetViewRecords(info_.document, info_.documentMode);
    if (hasPlace_) Document_SetViewPos(info_.document, &place_);
    if (isSaved_) Contents_SetCurrentRecord(info_.contents, info_.currentRecord);
    Contents_SetShowSelection(info_.contents, info_.showedSelection);
    Freeze(false);
  }

  LentPages(const LentPages&) = delete;
  LentPages& operator=(const LentPages&) = delete;

 private:
  void Freeze(bool frozen) const {
    for (const ZWND pane : {info_.contents, info_.document}) Wnd_SuspendPainting(pane, frozen);
  }

  std::string description_;
  tagTocInfo info_{};
  tagDOCUMENTVIEWPOS place_;
  bool hasPlace_, isSaved_;
};

}  // namespace

bool TavView_Print(ZWND window, const std::function<int32_t(const tagDOCUMENTPRINTOPTIONS&)>& dialog) {
  const tagTAVVIEW* view = TavView_GetRecord(window);
  // Here true only means that there was no error, not that anything was printed.
  if (!view || !(view->security & TAV_RIGHT_PRINT)) return true;
  const ZWND contents = view->contents;
  const tagDOCUMENTPRINTOPTIONS options = TavView_GetPrintOptions(window);
  const bool printsWhatIsChecked = options.reserved != 0;

  std::optional<LentPages> lent;
  if (!printsWhatIsChecked) lent.emplace(*view);
  const int32_t result = dialog(options);
  if (result != 0) uikit::Brevio_XvtBrixaCtlError(result);
  // Restores the panes before the refresh instead of at the end of the function. Does nothing if
  // no LentPages was created.
  lent.reset();
  Contents_Refresh(contents);
  return result == 0;
}

}  // namespace reader
