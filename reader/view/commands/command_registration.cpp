// The table of commands that belong to the whole view, and the registration of all five command tables.
#include "reader/shell/main_window_api.h"
#include "reader/shell/resources/commands.enu.h"
#include "reader/view/commands/commands.enu.h"
#include "reader/view/commands/new_edition_reconciliation_dialog.h"
#include "reader/view/commands/query_and_pane_command_handlers.h"
#include "reader/view/editing_command_table.h"
#include "reader/view/file_commands.h"
#include "reader/view/link_navigation.h"
#include "reader/view/resources/view.enu.h"
#include "reader/view/toolbar/toolbar_controls.h"
#include "reader/view/window/view_window.h"
#include "uikit/error/current_error.h"

namespace reader {
namespace {

using namespace msg;

// The fifteenth window is the last one: with 14 open the command still works, with 15 it doesn't.
// The execute and update procedures must use the same limit.
constexpr int32_t kMaxWindowsOfInfobase = 15;

// Asks for the versions to reconcile with, stores and saves pending changes, and only then
// reconciles. Without a view or without chosen options there is nothing to do, which counts as
// success; a failed step ends the command with 0.
EXECUTE_PROC(TavView_DoReconcile) {
  tagTAVVIEW* view = TavView_GetActive();
  if (!view) return 1;
  constexpr uint32_t kAllVersions =
      TAVRECONCILE_WITH_ORIGINAL_MASTER | TAVRECONCILE_WITH_NEW_MASTER | TAVRECONCILE_WITH_SHADOW;
  const std::optional<uint32_t> options = GetReconcileOptions(view->window, kAllVersions);
  if (!options) return 1;
  // Must come before the modified test below, because text that is still being typed isn't in the
  // infobase yet.
  if (!TavView_StoreTypedTextOfAllViews(view)) return 0;
  // An unmodified infobase counts as saved, so it isn't written again.
  const bool isSaved = !Tav_IsModified(view->infobase.get()) || TavView_Save(view);
  return isSaved && TavView_Reconcile(view, TAVRECONCILE_ALL, *options);
}

// Available only if the view is writeable and the infobase has something to reconcile.
UPDATE_PROC(TavView_DoReconcileUI) {
  const tagTAVVIEW* view = TavView_GetActive(kNeedsWriteable);
  return view && Tav_IsReconcileNeeded(view->infobase.get());
}

// Saves the changes, and then refreshes the view. If saving fails, its error message is restored after
// refreshing, because refreshing can cause a different error.
EXECUTE_PROC(TavView_DoSave) {
  tagTAVVIEW* view = TavView_GetActive(kNeedsNoPopup);
  if (!view) return 1;
  const bool saved = TavView_Save(view);
  // Copied now, because the refresh in the next step may replace the current error. The copy is
  // used only if saving failed.
  const std::string error = uikit::Brevio_GetError();
  const bool refreshed = TavView_Refresh(view);
  if (!saved) uikit::Brevio_SetError(error);
  // The last query is checked only if both earlier steps succeeded.
  return saved && refreshed && TavView_CheckLastQuery(view);
}

UPDATE_PROC(TavView_DoSaveUI) {
  const tagTAVVIEW* view = TavView_GetActive(kNeedsNoPopup);
  // A record with typed text that hasn't been stored doesn't mark the infobase as modified, so the
  // document is asked as well.
  return view && (Tav_IsModified(view->infobase.get()) || Document_IsRecordDirty(view->document));
}

// Selects the heading for the record that is visible in the document. Without a view or a visible
// record it does nothing and still succeeds.
EXECUTE_PROC(TavView_DoSyncContents) {
  const tagTAVVIEW* view = TavView_GetActive();
  if (const std::optional<tagTAVID> record = view ? GetVisibleRecordID(view) : std::nullopt)
    TavView_SelectHeadingInContents(view->window, *record);
  return 1;
}

// Moves the focus to the next pane of the active tab for a step of 1, or to the previous one for
// -1. Panes that don't accept the focus are skipped.
template <int32_t step>
EXECUTE_PROC(TavView_DoStepPane) {
  const tagTAVVIEW* view = TavView_GetActive(kNeedsNoPopup);
  if (!view) return 1;
  const tagTAVVIEW::Tab& tab = view->tabs[view->activeTab];
  // If the active control isn't one of the panes, the negative index becomes 0, and counting
  // starts from the first pane.
  const int32_t count = PaneMgr_GetCount(tab.panes.get()),
                active = std::max(FindPane(tab, tab.activeControl), 0);
  // With 3 panes, pane 0 active and a step of -1, this tries (0 + 3 - 1) % 3 = 2, then 1, then
  // pane 0 itself. Adding the count keeps the sum from becoming negative, since the distance is
  // never greater than the count. Without panes the loop doesn't run, so there is no division by
  // zero.
  for (int32_t distance = 1; distance <= count; ++distance) {
    if (TavView_SetActiveCtl(view->window, view->activeTab,
                             GetPaneControl(tab, (active + count + step * distance) % count)))
      break;
  }
  return 1;
}

// The views here are the tabs of one window, and stepping wraps around at both ends. With 4 tabs,
// the first one active and a step of -1, the result is (0 + 4 - 1) % 4 = 3. The window must have
// at least one tab, or the remainder would divide by zero.
template <int32_t step>
EXECUTE_PROC(TavView_DoStepView) {
  if (const tagTAVVIEW* view = TavView_GetActive(kNeedsNoPopup)) {
    const auto count = static_cast<int32_t>(view->tabs.size());
    TavView_SetActiveView(view->window, (view->activeTab + count + step) % count);
  }
  return 1;
}

// One procedure serves several panes. The template argument names the member of the view that
// holds the pane's window, and its value is read when the command runs.
template <ZWND tagTAVVIEW::*pane>
EXECUTE_PROC(TavView_DoViewPane) {
  if (const tagTAVVIEW* view = TavView_GetActive(kNeedsNoPopup))
    TavView_ActivateCtl(view->window, view->*pane);
  return 1;
}

EXECUTE_PROC(TavView_DoZoom) {
  const ZWND view = TavView_GetActive() ? TavView_GetHwnd() : nullptr;
  // Without an active view the dialog isn't opened, and if it returns no value, the zoom stays as
  // it is.
  if (const auto zoom = view ? ZoomDialog(view, TavView_GetZoom(view), kMaxZoom) : std::nullopt)
    TavView_SetZoom(view, *zoom);
  return 1;
}

// Nothing to refresh counts as success. The last query is checked only after a successful refresh,
// so an error from refreshing isn't followed by another one.
EXECUTE_PROC(TavView_DoRefresh) {
  tagTAVVIEW* view = TavView_GetActive();
  return !view || (TavView_Refresh(view, true) && TavView_CheckLastQuery(view));
}

EXECUTE_PROC(TavView_DoNewWindow) {
  const tagTAVVIEW* view = TavView_GetActive(kNeedsNoPopup);
  // Checks the limit again, because a command can also be executed without a preceding update.
  // Reaching the limit is no error here.
  if (!view || TavView_GetTavRefCount(view) >= kMaxWindowsOfInfobase) return 1;
  // Typed text is stored first; if that fails, no window is opened and the error from storing
  // remains. Only a failed clone sets the message about the window.
  return TavView_StoreTypedTextOfAllViews(view) &&
         (TavView_Clone(view->window) || uikit::Brevio_Fail(msg::kCannotOpenWindow));
}

UPDATE_PROC(TavView_DoNewWindowUI) {
  const tagTAVVIEW* view = TavView_GetActive(kNeedsNoPopup);
  return view && TavView_GetTavRefCount(view) < kMaxWindowsOfInfobase;
}

// Builds a row for one of the numbered query templates. Command IDs and images both count up from
// the first one: number 3 gets the first ID plus 2 and image 23 + 2 = 25. The twelve rows
// therefore need twelve consecutive IDs and the images 23 to 34. They share their procedures, and
// differ only in name, ID, image and badge.
constexpr uikit::CommandRow NumberedTemplate(const char* name, int32_t number, const char* badge) {
  constexpr int32_t kFirstImage = 23;
  return {name,
          kCmdFirstNumberedTemplate + number - 1,
          kCategoryQuery,
          TavView_DoNumberedTemplate,
          TavView_DoQueryTemplateUI,
          {kSecondStrip, kFirstImage + number - 1, "view-form", badge}};
}

using V = tagTAVVIEW;
// For commands that have no toolbar button. In the table below, the rows with empty image braces
// are the ones with this flag. The fields of a row go by position: name, ID, category, execute and
// update procedures, image, flags, kind, toolbar procedure. A row that sets its kind must
// therefore state the flags too.
constexpr uint32_t kNoBar = CMDFLAG_NO_TOOLBAR;

// clang-format off
const uikit::CommandRow kCommands[] = {
    {"Reconcile Shadow", kCmdReconcileShadow, kCategoryFile, TavView_DoReconcile, TavView_DoReconcileUI,
     {kMainStrip, 108, "vcs-merge"}, CMDFLAG_CHANGES},
    {"Save", kCmdSave, kCategoryFile, TavView_DoSave, TavView_DoSaveUI, {kMainStrip, 30, "document-save"}},
    {"Page Setup", kCmdPageSetup, kCategoryFile, TavView_DoPageSetup, ViewUI<kNeedsNoPopup>,
     {kMainStrip, 69, "document-print-preview"}},
    {"Print", kCmdPrint, kCategoryFile, TavView_DoPrint, TavView_DoPrintUI,
     {kMainStrip, 26, "document-print"}},
    {"Properties", kCmdProperties, kCategoryFile, TavView_DoProperties, ViewUI<kAnyView>,
     {kSecondStrip, 5, "document-properties"}},
    {"CreateShortcut", kCmdCreateShortcut, kCategoryFile, TavView_DoCreateShortcut, nullptr, {}, kNoBar},
    {"Synchronize Contents", kCmdSynchronizeContents, kCategoryDocument, TavView_DoSyncContents,
     ViewUI<kAnyView>, {kSecondStrip, 12, "view-list-tree"}},
    {"Next Pane", kCmdNextPane, kCategoryWindow, TavView_DoStepPane<1>, nullptr, {}, kNoBar, CMDKIND_NONE},
    {"Previous Pane", kCmdPreviousPane, kCategoryWindow, TavView_DoStepPane<-1>, nullptr, {}, kNoBar,
     CMDKIND_NONE},
    {"Next View", kCmdNextView, kCategoryWindow, TavView_DoStepView<1>, nullptr, {}, kNoBar, CMDKIND_NONE},
    {"Previous View", kCmdPreviousView, kCategoryWindow, TavView_DoStepView<-1>, nullptr, {}, kNoBar,
     CMDKIND_NONE},
    {"View Document", kCmdViewDocument, kCategoryView, TavView_DoViewPane<&V::document>, nullptr, {}, kNoBar,
     CMDKIND_NONE},
    {"View Contents", kCmdViewContents, kCategoryView, TavView_DoViewPane<&V::contents>, nullptr, {}, kNoBar,
     CMDKIND_NONE},
    {"View HitList", kCmdViewHitList, kCategoryView, TavView_DoViewPane<&V::hitList>, nullptr, {}, kNoBar,
     CMDKIND_NONE},
    {"View Object", kCmdViewObject, kCategoryView, TavView_DoViewPane<&V::object>, nullptr, {}, kNoBar,
     CMDKIND_NONE},
    {"Zoom", kCmdZoom, kCategoryView, TavView_DoZoom, nullptr, {kSecondStrip, 40, "zoom-original"}},
    {"Query", kCmdQuery, kCategoryQuery, TavView_DoNaturalQuery, ViewUI<kNeedsCurrentFormat | kNeedsNoPopup>,
     {kMainStrip, 18, "edit-find"}},
    {"Clear Query", kCmdClearQuery, kCategoryQuery, TavView_DoClearQuery, TavView_DoClearQueryUI,
     {kMainStrip, 5, "edit-clear-all"}},
    {"Next Hit", kCmdNextHit, kCategoryNavigate, TavView_DoNextHit, TavView_DoNextHitUI,
     {kMainStrip, 12, "go-down-search"}},
    {"Previous Hit", kCmdPreviousHit, kCategoryNavigate, TavView_DoPrevHit, TavView_DoPrevHitUI,
     {kMainStrip, 15, "go-up-search"}},
    {"Next Partition Hit", kCmdNextPartitionHit, kCategoryNavigate, TavView_DoNextPartitionHit,
     TavView_DoNextPartitionHitUI, {kSecondStrip, 10, "go-down-skip"}},
    {"Previous Partition Hit", kCmdPreviousPartitionHit, kCategoryNavigate, TavView_DoPrevPartitionHit,
     TavView_DoPrevPartitionHitUI, {kSecondStrip, 11, "go-up-skip"}},
    {"Go To", kCmdGoTo, kCategoryNavigate, TavView_DoGoTo, TavView_DoGoToUI,
     {kMainStrip, 51, "add-placemark"}},
    {"Go Back", kCmdGoBack, kCategoryNavigate, TavView_DoGoBack, TavView_DoGoBackUI,
     {kSecondStrip, 8, "go-previous"}},
    {"Go Forward", kCmdGoForward, kCategoryNavigate, TavView_DoGoForward, TavView_DoGoForwardUI,
     {kSecondStrip, 9, "go-next"}},
    {"Show History", kCmdShowHistory, kCategoryNavigate, TavView_DoShowTrail, TavView_DoShowTrailUI,
     {kMainStrip, 21, "view-history"}},
    {"Picture", kCmdPicture, kCategoryInsert, TavView_DoObjectManager,
     ViewUI<kNeedsDocumentFocus | kNeedsWriteable>, {kMainStrip, 48, "insert-image"}, CMDFLAG_CHANGES},
    {"Query Template", kCmdQueryTemplate, kCategoryQuery, TavView_DoQueryTemplateDlg,
     ViewUI<kNeedsNoPopup | kNeedsWriteable>, {kMainStrip, 17, "view-form"}, CMDFLAG_CHANGES},
    {"Query Tool", kCmdQueryTool, kCategoryQuery, TavView_DoQueryTool, TavView_DoQueryToolUI,
     {kSecondStrip, 21, "edit-find", "arrow-down"}, CMDFLAG_TOOLBAR_ONLY, CMDKIND_CONTROL,
     TavView_ToolBarProc},
    {"Query Selection", kCmdQuerySelection, kCategoryQuery, TavView_DoQuerySelection,
     TavView_DoQuerySelectionUI, {kMainStrip, 114, "edit-select-text"}},
    {"Advanced Query", kCmdAdvancedQuery, kCategoryQuery, TavView_DoAdvancedQuery, ViewUI<kNeedsNoPopup>,
     {kMainStrip, 16, "view-form", "edit-find"}},
    {"Query Template List", kCmdFirstQueryTemplate, kCategoryQuery, nullptr, nullptr, {}, kNoBar},
    NumberedTemplate("Query Template 1", 1, "=1"),
    NumberedTemplate("Query Template 2", 2, "=2"),
    NumberedTemplate("Query Template 3", 3, "=3"),
    NumberedTemplate("Query Template 4", 4, "=4"),
    NumberedTemplate("Query Template 5", 5, "=5"),
    NumberedTemplate("Query Template 6", 6, "=6"),
    NumberedTemplate("Query Template 7", 7, "=7"),
    NumberedTemplate("Query Template 8", 8, "=8"),
    NumberedTemplate("Query Template 9", 9, "=9"),
    NumberedTemplate("Query Template 10", 10, "=10"),
    NumberedTemplate("Query Template 11", 11, "=11"),
    NumberedTemplate("Query Template 12", 12, "=12"),
    {"Refresh", kCmdRefresh, kCategoryWindow, TavView_DoRefresh, nullptr, {kMainStrip, 76, "view-refresh"}},
    {"New Window", kCmdNewWindow, kCategoryWindow, TavView_DoNewWindow, TavView_DoNewWindowUI, {}, kNoBar},
    {"Import", kCmdImport, kCategoryFile, TavView_DoImport, TavView_DoImportUI,
     {kMainStrip, 45, "document-import"}, CMDFLAG_CHANGES},
    {"Export", kCmdExport, kCategoryFile, TavView_DoExport, TavView_DoExportUI,
     {kMainStrip, 44, "document-export"}},
    {"Follow Link", kCmdFollowLink, kCategoryNavigate, TavView_DoFollowLink, TavView_DoFollowLinkUI, {},
     kNoBar},
    {"Infobase", kCmdInfobaseHelp, kCategoryHelp, TavView_DoTavHelp, TavView_DoTavHelpUI, {}, kNoBar},
};
// clang-format on

std::array<std::span<const uikit::CommandRow>, 5> AllTables() {
  // Registering and unregistering both use this list, so a new table needs to be added only here.
  // The spans don't own their rows, so the tables must outlive the calls that return them.
  return {Doc_GetCommands(), Toc_GetCommands(), Hit_GetCommands(), Obj_GetCommands(), kCommands};
}

}  // namespace

// Stops at the first table that can't be registered. The tables before it stay registered until
// TavView_UnregisterCommands is called.
bool TavView_RegisterCommands() {
  for (const auto table : AllTables()) {
    if (!uikit::CmdMgr_RegisterCommands(table)) return false;
  }
  return true;
}

void TavView_UnregisterCommands() {
  // Goes through all the tables, whether or not an earlier registration stopped halfway.
  for (const auto table : AllTables()) uikit::CmdMgr_UnRegisterCommands(table);
}

}  // namespace reader
