// What the shell asks of the infobase view, which implements all of it. A `view` is an open view's window.
// What fails sets the current error text, which the shell shows; an empty one, as after Cancel, shows
// nothing.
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

// --- Start and end, in this order and its reverse. `key` is the configuration key, or null. ---

bool TavView_Register();  // the window classes
// The controls library, and the window classes of the reader's own controls.
bool TavView_InitializeControls(uint32_t locale);
void TavView_TerminateControls();
// The manager and `g_pSession` are there from here on.
void QueryTool_Initialize(const uikit::Key* key);
void QueryTool_Terminate(const uikit::Key* key);
bool TavView_RegisterCommands();
void TavView_UnregisterCommands();
// The frame comes after this. At the end the views, the toolbars and the frame are gone, and the commands
// still known.
bool TavView_Initialize(const uikit::Key* key);
void TavView_Terminate(const uikit::Key* key);
void TavView_SetRegistryCommitState(bool write);

// --- Opening and closing ---

// In a new view; null when that fails. `options` and `result`, the manager's code, may be null.
ZWND TavView_Open(const std::string& locator, tagTAVOPENOPTIONSA* options = nullptr,
                  int32_t* result = nullptr);
// In place of what the view shows.
bool TavView_Open(ZWND view, const std::string& locator, tagTAVOPENOPTIONSA* options = nullptr,
                  int32_t* result = nullptr);
ZWND TavView_Create(const std::string& path, const tagTAVCREATEOPTIONSA& options, bool indexPopups,
                    bool indexNotes);
// May ask about saving. Without `force`, a view with a clone agrees at once.
bool TavView_CanClose(ZWND view, bool force);
bool TavView_Close(ZWND view, bool keepWindow);
// The extensions have been told of the closing: the dying view does not tell them again.
void SetExtCloseNotificationFlag(ZWND view, bool wasNotified);

tagTAV* TavView_GetTav(ZWND view);
bool TavView_IsWriteable(ZWND view);

// --- Queries, links, popups ---

constexpr int32_t kViewAllRecords = 1, kViewRecordsWithHits = 2;  // modes of the document

// `count` may be null.
bool TavView_DoQuery(ZWND view, const std::string& text, QueryType type, bool run, bool addHistory,
                     tagTAVCOUNT* count);
inline bool TavView_DoQuery(ZWND view, const std::string& text, bool addHistory, QueryType type) {
  return TavView_DoQuery(view, text, type, true, addHistory, nullptr);
}
bool TavView_ClearQuery(ZWND view, bool addHistory);
bool TavView_ViewRecords(ZWND view, int32_t mode);

// Their names, as menus show them.
std::vector<std::string> TavView_GetQueryTemplates(ZWND view);
bool TavView_DoQueryTemplate(ZWND view, int32_t index);

bool TavView_ExecuteLink(ZWND view, const tagTAVLINKA* link, const ZRECT& rect, bool inPopup);
bool TavView_AddToHistory(ZWND view, tagKXHISTORYNODEA* node);
bool TavView_AddToBackTrack(ZWND view, tagKXBACKTRACKNODE* node);

ZWND Popup_GetHwnd();                    // the newest, or null
ZWND Popup_GetDocumentHwnd(ZWND popup);  // null for any other window
bool TavView_CloseAllPopups(ZWND view);

// --- For the menus ---

// One of the view's eleven, which Customize changes in place; null for other numbers.
tagPZRMENU* TavView_GetMenu(uint32_t menuId);
// What Undo would take back in the active document ("Typing"); empty when that has no name, or is nothing.
std::string TavView_GetUndoName(ZWND view);

// To be called before a change. Where two who edit at once could lose changes, the user must first say that
// nobody else does. False: he has chosen only to read.
bool TavView_ConfirmEditing(ZWND view);

struct ObjectVerbs {
  std::string objectName;  // empty when it has none
  std::vector<std::string> verbs;
};
// Of the object that is selected in the active document; no verbs when there is none.
ObjectVerbs TavView_GetObjectVerbs(ZWND view);
bool TavView_DoObjectVerb(ZWND view, int32_t verb);

// --- Tabs and panes. A tab is an index, a control a window. ---

ZWND TavView_GetHwnd(ZWND view, int32_t control);  // KX_CONTROL_DOCUMENT and its kin
int32_t TavView_GetActiveView(ZWND view);
void TavView_SetActiveView(ZWND view, int32_t tab);
int32_t TavView_FindView(ZWND view, int32_t viewId);
ZWND TavView_GetActiveCtl(ZWND view, int32_t tab);
bool TavView_SetActiveCtl(ZWND view, int32_t tab, ZWND control);
bool TavView_ActivateCtl(ZWND view, ZWND control);
bool TavView_IsCtlVisible(ZWND view, int32_t tab, ZWND control);
void TavView_SetExtStatusText(ZWND view, const char* text);  // null removes it

// --- Preferences ---

constexpr int32_t kTabsAtTop = 1, kTabsAtBottom = 2;
bool TavView_IsTabCtlVisible(ZWND view, int32_t* style);  // which may be null
void TavView_ShowTabCtl(ZWND view, bool show, int32_t style);
bool TavView_IsScrollBarVisible(ZWND view, ZWND control, bool vertical);
void TavView_ShowScrollBar(ZWND view, ZWND control, bool vertical, bool show);

struct ViewFont {
  std::string face;
  int32_t points = 0;
};
ViewFont TavView_GetFont(ZWND view);
void TavView_SetFont(ZWND view, const ViewFont& font);
std::optional<ViewFont> TavView_GetInfobaseFont(ZWND view);

tagDOCUMENTPRINTOPTIONS TavView_GetPrintOptions(ZWND view);
void TavView_SetPrintOptions(ZWND view, const tagDOCUMENTPRINTOPTIONS& options);
tagPAGEMARGINS TavView_GetPageMargins(ZWND view);
void TavView_SetPageMargins(ZWND view, const tagPAGEMARGINS& margins);

// The plain ones: `Type Getter(ZWND view)` and `void Setter(ZWND view, Type value)`.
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
