// Functions that the shell calls and that reader/view implements. `view` is the window of an open view, which
// displays an infobase. A function that fails sets the current error message, and the shell displays it. If
// the message is empty, for example because the user has clicked Cancel, nothing is displayed.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "controls/document.h"
#include "reader/shell/menus.h"
#include "reader/shell/query_type.h"
#include "uikit/base/key.h"
#include "uikit/extension/kx.h"

namespace reader {

inline constexpr char kViewClass[] = "Brixa Infobase View";

// --- Starting and exiting ---
//
// These functions are called in this order when the reader starts, and in reverse order when it exits. `key`
// contains the settings and can be null.

bool TavView_Register();  // registers the window classes of the views
// Initializes the controls library, and registers the window classes of the reader's own controls.
bool TavView_InitializeControls(uint32_t locale);
void TavView_TerminateControls();
// The functions below are called after the manager library and `g_pSession` have been initialized, so they
// can use both.
void QueryTool_Initialize(const uikit::Key* key);
void QueryTool_Terminate(const uikit::Key* key);
bool TavView_RegisterCommands();
void TavView_UnregisterCommands();
// `TavView_Initialize` is called before the frame is created. `TavView_Terminate` is called after the views,
// the toolbars and the frame have been destroyed, but before the commands are unregistered.
bool TavView_Initialize(const uikit::Key* key);
void TavView_Terminate(const uikit::Key* key);
void TavView_SetRegistryCommitState(bool write);

// --- Opening and closing ---

// Opens an infobase in a new view. Returns null if this fails. `options` and `result`, which receives the
// manager library's error code, can be null.
ZWND TavView_Open(const std::string& locator, tagTAVOPENOPTIONSA* options = nullptr,
                  int32_t* result = nullptr);
// Opens an infobase in an existing view, replacing the infobase that the view displays.
bool TavView_Open(ZWND view, const std::string& locator, tagTAVOPENOPTIONSA* options = nullptr,
                  int32_t* result = nullptr);
ZWND TavView_Create(const std::string& path, const tagTAVCREATEOPTIONSA& options, bool indexPopups,
                    bool indexNotes);
// Reports whether the view can be closed. Asks the user to save changes if necessary. If other views display
// the same infobase, the user is only asked if `askEvenIfShared` is true.
bool TavView_CanClose(ZWND view, bool askEvenIfShared);
bool TavView_Close(ZWND view, bool keepWindow);
// Specifies whether extensions have already been notified that this view is closing. If so, the view doesn't
// notify them again when it is destroyed.
void SetExtCloseNotificationFlag(ZWND view, bool wasNotified);

tagTAV* TavView_GetTav(ZWND view);
bool TavView_IsWriteable(ZWND view);

// --- Queries, links, popups ---

constexpr int32_t kViewAllRecords = 1,
                  kViewRecordsWithHits = 2;  // values of `recordMode` in `TavView_ViewRecords`

// Runs a query and displays the results. If `runQuery` is false, a dialog has already run the query, and only
// the results are displayed. `hitCount` receives the number of hits and can be null.
bool TavView_DoQuery(ZWND view, const std::string& text, QueryType type, bool runQuery, bool addHistory,
                     tagTAVCOUNT* hitCount);
inline bool TavView_RunQuery(ZWND view, const std::string& text, QueryType type, bool addHistory = true) {
  return TavView_DoQuery(view, text, type, true, addHistory, nullptr);
}
bool TavView_ClearQuery(ZWND view, bool addHistory);
bool TavView_ViewRecords(ZWND view, int32_t recordMode);

// Returns the names of the query templates as they appear in menus.
std::vector<std::string> TavView_GetQueryTemplates(ZWND view);
bool TavView_DoQueryTemplate(ZWND view, int32_t templateIndex);

bool TavView_ExecuteLink(ZWND view, const tagTAVLINKA* link, const ZRECT& rect, bool isNote);
bool TavView_AddToHistory(ZWND view, tagKXHISTORYNODEA* node);
bool TavView_AddToBackTrack(ZWND view, tagKXBACKTRACKNODE* node);

ZWND Popup_GetHwnd();                    // the popup that was opened last, or null
ZWND Popup_GetDocumentHwnd(ZWND popup);  // null if the window is not a popup
bool TavView_CloseAllPopups(ZWND view);

// --- For the menus ---

// Returns one of the eleven menus that all views share, or null for any other ID. The Customize dialog
// changes this menu directly.
tagPZRMENU* TavView_GetMenu(uint32_t menuId);
// Returns what the Undo command would undo in the active document, such as "Typing". Returns an empty string
// if the last change has no name, or if there is nothing to undo.
std::string TavView_GetUndoName(ZWND view);

// Call this function before each change to the infobase. If the file is in the folder of a cloud service, for
// example, changes could be lost if two people edited it at the same time. In this case, the function asks
// the user to confirm that nobody else is editing. Returns false if the user chooses to only read the
// infobase.
bool TavView_ConfirmEditing(ZWND view);

struct ObjectVerbs {
  std::string objectName;  // empty if the object has no name
  std::vector<std::string> verbs;
};
// Returns the actions (verbs) for the object that is selected in the active document, such as Open. If no
// object is selected, `verbs` is empty.
ObjectVerbs TavView_GetObjectVerbs(ZWND view);
bool TavView_DoObjectVerb(ZWND view, int32_t verbIndex);

// --- Tabs and panes. Tabs are identified by index, and controls by window. ---

ZWND TavView_GetHwnd(ZWND view, int32_t control);  // `control` is KX_CONTROL_DOCUMENT or a similar constant
int32_t TavView_GetActiveView(ZWND view);
void TavView_SetActiveView(ZWND view, int32_t tab);
int32_t TavView_FindView(ZWND view, int32_t viewId);
ZWND TavView_GetActiveCtl(ZWND view, int32_t tab);
bool TavView_SetActiveCtl(ZWND view, int32_t tab, ZWND control);
bool TavView_ActivateCtl(ZWND view, ZWND control);
bool TavView_IsCtlVisible(ZWND view, int32_t tab, ZWND control);
void TavView_SetExtStatusText(ZWND view, const char* text);  // null removes the text

// --- Preferences ---

constexpr int32_t kTabsAtTop = 1, kTabsAtBottom = 2;
bool TavView_IsTabCtlVisible(ZWND view, int32_t* style);  // `style` can be null
void TavView_ShowTabCtl(ZWND view, bool show, int32_t style);
bool TavView_IsScrollBarVisible(ZWND view, ZWND control, bool vertical);
void TavView_ShowScrollBar(ZWND view, ZWND control, bool vertical, bool show);

struct ViewFont {
  std::string face;
  int32_t points = 0;

  bool operator==(const ViewFont&) const = default;
};
ViewFont TavView_GetFont(ZWND view);
void TavView_SetFont(ZWND view, const ViewFont& font);
std::optional<ViewFont> TavView_GetInfobaseFont(ZWND view);

tagDOCUMENTPRINTOPTIONS TavView_GetPrintOptions(ZWND view);
void TavView_SetPrintOptions(ZWND view, const tagDOCUMENTPRINTOPTIONS& options);
tagPAGEMARGINS TavView_GetPageMargins(ZWND view);
void TavView_SetPageMargins(ZWND view, const tagPAGEMARGINS& margins);

// Each of these preferences has a function `Type Getter(ZWND view)` and a function `void Setter(ZWND view,
// Type value)`.
#define TAVVIEW_PREFERENCES(X)                                                  \
  X(int32_t, TavView_GetZoom, TavView_SetZoom)                                  \
  X(int32_t, TavView_GetUnits, TavView_SetUnits)                                \
  X(bool, TavView_GetShowCurrentQuery, TavView_SetShowCurrentQuery)             \
  X(int32_t, TavView_GetViewAfterQuery, TavView_SetViewAfterQuery)              \
  X(bool, TavView_GetShadowCaption, TavView_SetShadowCaption)                   \
  X(bool, TavView_GetAutoOpenPopups, TavView_SetAutoOpenPopups)                 \
  X(bool, TavView_IsRulerVisible, TavView_ShowRuler)                            \
  X(bool, TavView_GetSyncDocumentToContents, TavView_SetSyncDocumentToContents) \
  X(bool, TavView_GetSingleClickLinks, TavView_SetSingleClickLinks)             \
  X(bool, TavView_IsHiddenTextVisible, TavView_ShowHiddenText)                  \
  X(bool, TavView_AreCodesVisible, TavView_ShowCodes)                           \
  X(int32_t, TavView_GetUndoLevels, TavView_SetUndoLevels)                      \
  X(bool, TavView_GetSyncContentsToDocument, TavView_SetSyncContentsToDocument) \
  X(bool, TavView_AreExpandableBranchesVisible, TavView_ShowExpandableBranches) \
  X(bool, TavView_AreCheckedBranchesVisible, TavView_ShowCheckedBranches)       \
  X(bool, TavView_AreHeadingsWithHitsVisible, TavView_ShowHeadingsWithHits)     \
  X(bool, TavView_AreQueryResultsVisible, TavView_ShowQueryResults)             \
  X(bool, TavView_GetSingleClickExpand, TavView_SetSingleClickExpand)           \
  X(int32_t, TavView_GetContentsKwic, TavView_SetContentsKwic)                  \
  X(int32_t, TavView_GetContentsImageID, TavView_SetContentsImageID)            \
  X(bool, TavView_IsHitListHeaderVisible, TavView_ShowHitListHeader)            \
  X(int32_t, TavView_GetHitListKwic, TavView_SetHitListKwic)                    \
  X(int32_t, TavView_GetHitListRankDisplay, TavView_SetHitListRankDisplay)      \
  X(bool, TavView_GetHitlistApplyPictureString, TavView_SetApplyPictureString)  \
  X(bool, TavView_GetObjectFitToWindow, TavView_SetObjectFitToWindow)           \
  X(int32_t, TavView_GetObjectZoom, TavView_SetObjectZoom)

#define TAVVIEW_DECLARE(Type, Getter, Setter) \
  Type Getter(ZWND view);                     \
  void Setter(ZWND view, Type value);
TAVVIEW_PREFERENCES(TAVVIEW_DECLARE)
#undef TAVVIEW_DECLARE

}  // namespace reader
