// Commands for the contents pane, the hit list and the object pane.
#include <algorithm>

#include "controls/contents.h"
#include "controls/hit_list.h"
#include "controls/picture_and_object_pane.h"
#include "reader/shell/main_window_api.h"
#include "reader/shell/resources/commands.enu.h"
#include "reader/view/commands/commands.enu.h"
#include "reader/view/commands/hit_list_dialog.h"
#include "reader/view/commands/query_and_pane_command_handlers.h"
#include "reader/view/file_commands.h"
#include "reader/view/window/view_window.h"

namespace reader {
namespace {

using namespace msg;

// Goes with the rows below that have an empty picture entry.
constexpr uint32_t kNoBar = CMDFLAG_NO_TOOLBAR;

// Returns the contents pane of the active view. Returns null if there is no view, or if it doesn't meet the
// conditions in `needs`.
ZWND ActiveContents(uint32_t needs = kNeedsContentsFocus) {
  const tagTAVVIEW* view = TavView_GetActive(needs);
  return view ? view->contents : nullptr;
}

// Passes the contents pane of the active view to `call`.
template <auto call, auto... arguments>
EXECUTE_PROC(Toc_Do) {
  // Without a suitable pane there is nothing to do, and that counts as success. The arguments are
  // part of the template, so one handler serves several commands: `Contents_AddChildren` with
  // false expands one level, and with true the whole branch.
  const ZWND contents = ActiveContents();
  return !contents || ControlSucceeded(call(contents, arguments...));
}

// Compares the plus or minus state of the pane with the one that the command needs. Expanding asks
// for CONTENTS_COLLAPSED and collapsing for CONTENTS_EXPANDED, so at most one of the two is
// possible at a time.
template <int32_t state>
UPDATE_PROC(Toc_BranchUI) {
  const ZWND contents = ActiveContents();
  return contents && Contents_GetPlusMinusState(contents) == state;
}

// Turns an option of the contents pane on or off in this view only, without changing the user's preferences.
template <auto get, auto set, int32_t on = 1, uint32_t needs = kNeedsContentsFocus>
EXECUTE_PROC(Toc_Toggle) {
  // Any value other than 0 counts as on. For the words around hits, `on` is `kDefaultKwic`, so a
  // different count is turned off by the first call, and the second call sets the default rather
  // than the earlier count.
  const ZWND contents = ActiveContents(needs);
  return !contents || ControlSucceeded(set(contents, get(contents) ? 0 : on));
}

// `needs` can differ from that of the matching `Toc_Toggle`. Show Checked Branches, for example,
// runs in any view, but its update procedure asks for `kNeedsCurrentFormat`.
template <auto get, uint32_t needs = kNeedsContentsFocus>
UPDATE_PROC(Toc_ToggleUI) {
  const ZWND contents = ActiveContents(needs);
  // Without a pane this still runs and removes the check mark, so that no state is left over from
  // another view.
  ui->SetCheck(ui, contents && get(contents));
  return contents != nullptr;
}

UPDATE_PROC(Toc_DoClearAllChecksUI) {
  const tagTAVVIEW* view = TavView_GetActive(kNeedsContentsFocus | kNeedsCurrentFormat);
  // The number comes from the view's contents page and not from the pane. With nothing selected
  // there, there are no checks to clear.
  return view && GetCount(view->contentsPage).selected != 0;
}

// Returns 1 whether or not the dialog was shown or changed anything.
EXECUTE_PROC(Toc_DoExpandToLevel) {
  if (const tagTAVVIEW* view = TavView_GetActive(kNeedsContentsFocus))
    ExpandToLevelDialog(Frame_GetWindow(), view->infobase.get(), view->contents);
  return 1;
}

// clang-format off
const uikit::CommandRow kContentsCommands[] = {
    {"Show Expandable Branches", kCmdShowExpandableBranches, kCategoryContents,
     Toc_Toggle<Contents_GetShowPlusMinus, Contents_SetShowPlusMinus>,
     Toc_ToggleUI<Contents_GetShowPlusMinus>, {}, kNoBar},
    {"Show Checked Branches", kCmdShowCheckedBranches, kCategoryContents,
     Toc_Toggle<Contents_GetShowCheckedBranches, Contents_SetShowCheckedBranches, 1, kAnyView>,
     Toc_ToggleUI<Contents_GetShowCheckedBranches, kNeedsCurrentFormat>, {}, kNoBar},
    {"Clear All Checks", kCmdClearAllChecks, kCategoryContents,
     Toc_Do<Contents_SetAllCheckedBranches, false>, Toc_DoClearAllChecksUI, {}, kNoBar},
    {"Show Query Results", kCmdShowQueryResults, kCategoryContents,
     Toc_Toggle<Contents_GetShowQueryResults, Contents_SetShowQueryResults>,
     Toc_ToggleUI<Contents_GetShowQueryResults>, {kMainStrip, 94, "view-list-tree", "edit-find"}},
    {"Contents Words Around Hits", kCmdContentsWordsAroundHits, kCategoryContents,
     Toc_Toggle<Contents_GetKwic, Contents_SetKwic, kDefaultKwic>, Toc_ToggleUI<Contents_GetKwic>,
     {kMainStrip, 93, "format-text-blockquote"}},
    {"Headings with Hits", kCmdHeadingsWithHits, kCategoryContents,
     Toc_Toggle<Contents_GetShowHeadingsWithHits, Contents_SetShowHeadingsWithHits>,
     Toc_ToggleUI<Contents_GetShowHeadingsWithHits>, {kSecondStrip, 6, "view-list-tree", "view-filter"}},
    {"Expand To Level", kCmdExpandToLevel, kCategoryContents, Toc_DoExpandToLevel,
     ViewUI<kNeedsContentsFocus>, {kMainStrip, 75, "view-list-tree", "=n"}},
    {"Expand One Level", kCmdExpandOneLevel, kCategoryContents, Toc_Do<Contents_AddChildren, false>,
     Toc_BranchUI<CONTENTS_COLLAPSED>, {kMainStrip, 95, "view-list-tree", "list-add"}},
    {"Expand All", kCmdExpandAll, kCategoryContents, Toc_Do<Contents_SetHeadingDepth, CONTENTS_ALL_LEVELS>,
     ViewUI<kNeedsContentsFocus>, {kMainStrip, 74, "expand-all"}},
    {"Collapse Branch", kCmdCollapseBranch, kCategoryContents, Toc_Do<Contents_RemoveChildren>,
     Toc_BranchUI<CONTENTS_EXPANDED>, {kMainStrip, 72, "collapse-all"}},
    {"Expand Branch", kCmdExpandBranch, kCategoryContents, Toc_Do<Contents_AddChildren, true>,
     Toc_BranchUI<CONTENTS_COLLAPSED>, {kMainStrip, 73, "view-list-tree", "arrow-down-double"}},
};
// clang-format on

// --- The hit list ---

EXECUTE_PROC(Hit_DoViewHeader) {
  // The change goes through the view's window and not straight to the control, unlike the options
  // of the contents pane above. The new state is the opposite of what the hit list reports now.
  if (const tagTAVVIEW* view = TavView_GetActive())
    TavView_ShowHitListHeader(view->window, !HitList_GetShowHeader(view->hitList));
  return 1;
}

// Switches between 0 and `kDefaultKwic`. A count that was chosen in the properties dialog, such as
// 3 words, is turned off first and isn't restored by the next call.
EXECUTE_PROC(Hit_DoWordsAroundHits) {
  if (const tagTAVVIEW* view = TavView_GetActive())
    TavView_SetHitListKwic(view->window, HitList_GetKwic(view->hitList) ? 0 : kDefaultKwic);
  return 1;
}

// Serves both a yes-or-no option and a word count, because the value is compared with 0. Without a
// view the check mark is left as it is, and only the result reports that there is none.
template <auto get>
UPDATE_PROC(Hit_ToggleUI) {
  const tagTAVVIEW* view = TavView_GetActive();
  if (view) ui->SetCheck(ui, get(view->hitList) != 0);
  return view != nullptr;
}

EXECUTE_PROC(Hit_DoProperties) {
  if (const tagTAVVIEW* view = TavView_GetActive()) {
    HitListPropertySheet(Frame_GetWindow(), view->infobase.get(), view->hitList);
    // The dialog sets the count on the hit list control alone. Reading it back and passing it on
    // tells the view about it too. If the user cancels without applying, this passes the old
    // count.
    TavView_SetHitListKwic(view->window, static_cast<int32_t>(HitList_GetKwic(view->hitList)));
  }
  return 1;
}

// Column changes from the dialog reach only the control. This command is the separate step that
// stores them, so it needs a writeable view.
EXECUTE_PROC(Hit_DoSaveColumns) {
  if (tagTAVVIEW* view = TavView_GetActive(kNeedsWriteable)) TavView_StoreHitListColumns(view);
  return 1;
}

// clang-format off
const uikit::CommandRow kHitListCommands[] = {
    {"Column Header", kCmdColumnHeader, kCategoryHitList, Hit_DoViewHeader,
     Hit_ToggleUI<HitList_GetShowHeader>, {kMainStrip, 106, "view-list-details"}},
    {"Words Around Hits", kCmdWordsAroundHits, kCategoryHitList, Hit_DoWordsAroundHits,
     Hit_ToggleUI<HitList_GetKwic>, {kMainStrip, 93, "format-text-blockquote"}},
    {"Hit List Properties", kCmdHitListProperties, kCategoryHitList, Hit_DoProperties, ViewUI<kAnyView>,
     {kSecondStrip, 7, "view-list-details", "configure"}},
    {"Save Column Layout", kCmdSaveColumnLayout, kCategoryHitList, Hit_DoSaveColumns,
     ViewUI<kNeedsWriteable>, {}, kNoBar | CMDFLAG_CHANGES},
};
// clang-format on

// --- The object pane ---

constexpr int32_t kZoomStep = 10;

// Returns null unless there is an active view that meets `kNeedsObjectFocus`, so callers must test
// the result before using it.
ZWND ActiveObject() {
  const tagTAVVIEW* view = TavView_GetActive(kNeedsObjectFocus);
  return view ? view->object : nullptr;
}

// A chosen percentage replaces fitting to the window, so fitting is turned off before the
// percentage is set.
void ZoomObject(ZWND object, int32_t percent) {
  TavView_SetObjectFitToWindow(TavView_GetHwnd(), false);
  Object_SetZoom(object, percent);
}

// The result stays within the limits, so the last step can be shorter than the others. From 100, a
// step of 10 gives 110, but from 5 below the maximum it gives the maximum.
int32_t SteppedZoom(ZWND object, int32_t step) {
  return std::clamp(Object_GetZoom(object) + step, kMinZoom, kMaxObjectZoom);
}

// At a limit, clamping gives back the present zoom, so the comparison fails and the command isn't
// possible. At the maximum, for example, zooming in is refused while zooming out still works.
template <int32_t step>
UPDATE_PROC(Obj_DoStepZoomUI) {
  const ZWND object = ActiveObject();
  return object && SteppedZoom(object, step) != Object_GetZoom(object);
}

template <int32_t step>
EXECUTE_PROC(Obj_DoStepZoom) {
  // The update procedure doubles as the test for an object and for room to zoom. It is called with
  // a null `ui`, so `Obj_DoStepZoomUI` must not use that parameter.
  if (Obj_DoStepZoomUI<step>(command, control, nullptr))
    ZoomObject(ActiveObject(), SteppedZoom(ActiveObject(), step));
  return 1;
}

EXECUTE_PROC(TavView_DoZoomObj) {
  const ZWND object = ActiveObject();
  if (!object) return 1;
  // An empty result leaves both the zoom and the fitting as they were.
  if (const auto zoom = ZoomDialog(TavView_GetHwnd(), Object_GetZoom(object), kMaxObjectZoom))
    ZoomObject(object, *zoom);
  return 1;
}

// Only switches the fitting and sets no percentage. The zoom commands switch it off again through
// `ZoomObject`.
EXECUTE_PROC(TavView_FitToWindow) {
  if (const ZWND object = ActiveObject())
    TavView_SetObjectFitToWindow(TavView_GetHwnd(), !Object_GetFitWindow(object));
  return 1;
}

UPDATE_PROC(TavView_FitToWindowUI) {
  const ZWND object = ActiveObject();
  // Without an object this removes the check mark.
  ui->SetCheck(ui, object && Object_GetFitWindow(object));
  return object != nullptr;
}

// clang-format off
const uikit::CommandRow kObjectCommands[] = {
    {"Zoom In", kCmdZoomIn, kCategoryObject, Obj_DoStepZoom<kZoomStep>, Obj_DoStepZoomUI<kZoomStep>,
     {kMainStrip, 20, "zoom-in"}},
    {"Zoom Out", kCmdZoomOut, kCategoryObject, Obj_DoStepZoom<-kZoomStep>, Obj_DoStepZoomUI<-kZoomStep>,
     {kMainStrip, 105, "zoom-out"}},
    {"Zoom Object", kCmdZoomObject, kCategoryObject, TavView_DoZoomObj, ViewUI<kNeedsObjectFocus>,
     {kSecondStrip, 41, "viewimage", "edit-find"}},
    {"Fit to Window", kCmdFitToWindow, kCategoryObject, TavView_FitToWindow, TavView_FitToWindowUI,
     {kSecondStrip, 39, "zoom-fit-best"}},
};
// clang-format on

}  // namespace

// This table and the two below are constants with static storage, so the spans stay valid while
// the program runs.
std::span<const uikit::CommandRow> Toc_GetCommands() {
  return kContentsCommands;
}

std::span<const uikit::CommandRow> Hit_GetCommands() {
  return kHitListCommands;
}

std::span<const uikit::CommandRow> Obj_GetCommands() {
  return kObjectCommands;
}

}  // namespace reader
