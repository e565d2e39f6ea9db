// Some folders keep whole copies of their files, and send them later. When two people edit an infobase there,
// the changes of one are lost, and nobody hears of it. So its user is asked before the first change.
#include <set>

#include "common/locator.h"
#include "controls/document.h"
#include "controls/ruler.h"
#include "platform/lock_reach.h"
#include "reader/shell/frame.h"
#include "reader/view/window/view_window.h"
#include "uikit/commands/command_manager.h"
#include "uikit/dialog/zr_dialog.h"

namespace reader {
namespace {

std::string PathOf(tagTAV* infobase) {
  return std::string(common::SplitUIL(GetLocator(infobase)).path);
}

std::set<std::string>& EditedByUsAlone() {
  static auto* const paths = new std::set<std::string>;
  return *paths;
}

}  // namespace

// A shadow belongs to one reader anyway.
bool TavView_MayLoseChanges(const tagTAVVIEW* view) {
  tagTAV* const infobase = view->infobase.get();
  return infobase && view->writeable && !EditedByUsAlone().contains(PathOf(infobase)) &&
         platform::SendsFilesLater(PathOf(infobase)) && GetMasterLocator(infobase).empty();
}

void TavView_EditAlone(tagTAV* infobase) {
  EditedByUsAlone().insert(PathOf(infobase));
}

void TavView_ShowWhetherWriteable(const tagTAVVIEW* view) {
  const bool isReadOnly = !view->writeable || TavView_MayLoseChanges(view);
  Document_SetReadOnly(view->document, isReadOnly);
  Ruler_SetReadOnly(view->ruler, isReadOnly);
}

// Who only reads is asked again once he has refreshed or reopened it.
bool TavView_AskToEdit(const tagTAVVIEW* view) {
  constexpr int kEditAloneDialog = 10095;
  if (!TavView_MayLoseChanges(view)) return true;
  const bool edits = uikit::CZRDialog(kEditAloneDialog, view->window).DoModal() == desk::kIdOk;
  if (edits) TavView_EditAlone(view->infobase.get());
  for (const ZWND window : ViewSite_GetViews()) {
    tagTAVVIEW* const other = TavView_GetRecord(window);
    if (!other || other->infobase != view->infobase) continue;
    other->writeable = edits;
    TavView_ShowWhetherWriteable(other);
    TavView_SetWindowCaption(other);
  }
  return edits;
}

// What can't be done in a read-only infobase changes it.
bool TavView_MayRun(ZWND window, uint32_t command) {
  tagTAVVIEW* const view = TavView_GetRecord(window);
  if (!view || !TavView_MayLoseChanges(view) || !uikit::CmdMgr_GetState(command).enabled) return true;
  view->writeable = false;
  const bool isHarmless = uikit::CmdMgr_GetState(command).enabled;
  view->writeable = true;
  return isHarmless || TavView_AskToEdit(view);
}

}  // namespace reader
