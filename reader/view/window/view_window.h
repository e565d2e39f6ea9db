// What the parts of the view's window give each other, and its commands.
#pragma once

#include "reader/view/view.h"
#include "uikit/dialog/open_infobase.h"

namespace reader {

// --- The subsystem ---

// What new views start from.
ZRTAVVIEWMGR& GetViewDefaults();
// The menu bar that belongs to a control of the view.
tagPZRMENU* TavView_GetMenu(ZWND view, ZWND control);

// --- The window ---

// The value of its WM_CREATE is a `const std::shared_ptr<tagTAV>*`.
intptr_t TavView_WindowProc(ZWND window, uint32_t message, uintptr_t wparam, intptr_t lparam);
void TavView_InstallEventProcs(tagTAVVIEW* view);
// Keeps status bar, reference strip, contents and ruler in step with the text. True when it wants more time.
bool TavView_Idle(tagTAVVIEW* view);
// The caret's record, or the nearest one in sight.
uint32_t GetVisibleRecord(const tagTAVVIEW* view);

// Shows how far the document's work on many records is, once it takes long. False when the user
// cancels it. `state` is one of DOCUMENT_WORK_.
bool TavView_ShowWorkProgress(ZWND document, uint32_t percent, uint32_t state);
// The same while the hit list sorts, until `goesOn` is false.
bool TavView_ShowSortProgress(ZWND hitList, bool isSorting);

// --- What another computer is saving ---

// While that lasts, windows show in the place of what they can't read that it does, and read it again by
// themselves.
void TavView_InstallWaitProc();
// As uikit::OpenAsking, but it waits for the other computer until the user cancels that.
int32_t OpenWaitingForSave(const std::string& locator, tagTAV** infobase, tagTAVOPENOPTIONSA* options,
                           uikit::PassPhrases* passPhrases);

// --- The infobase ---

// Makes the binder, gives its pages to the controls, and does all else that an infobase needs on arriving.
// After a failure the view has no binder.
bool TavView_Init(tagTAVVIEW* view);
// Gives the controls the pages of its binder, and takes over what the infobase says of itself.
bool TavView_BindControls(tagTAVVIEW* view);
// The controls then show nothing.
void TavView_DestroyBinder(tagTAVVIEW* view);
// Without `append`, one of TAVRECONCILE_, changed texts go on waiting.
bool TavView_Reconcile(tagTAVVIEW* view, uint32_t append, uint32_t options);
void TavView_ForgetPassPhrases();
// Finds out what the view's `editing` is, and lets its texts and its ruler take changes or not.
void TavView_UpdateEditing(tagTAVVIEW* view);
// The user has chosen only to read, in all views of the infobase. That holds until he refreshes one of them.
void TavView_SetReadOnly(const std::shared_ptr<tagTAV>& infobase, bool readOnly);
// Nobody else can be editing it: it was just made, or its user says so.
void TavView_AssumeSingleEditor(tagTAV* infobase);

void TavView_ShowTitlePage(tagTAVVIEW* view);
void TavView_RemoveTitlePage(tagTAVVIEW* view);
void TavView_LoadHitListColumns(tagTAVVIEW* view);
void TavView_StoreHitListColumns(tagTAVVIEW* view);
// The title, and the file where another open infobase has the same.
std::string GetUnambiguousTitle(tagTAV* infobase);
// For an infobase that has just been made.
int32_t StoreDefaultHitListColumn(tagTAV* infobase);
void TavView_ExecuteDefaultQuery(ZWND view);

// --- Queries ---

constexpr uint32_t kMaxRankedHits = 50;

// What a query dialog works on. False when the view cannot be asked.
bool PrepareQueryDialog(tagTAVVIEW* view, tagQUERYDLGA* dialog, std::string* buffer);
// Shows the query that such a dialog has run, also in the other views when the user wants that.
bool ShowDialogQuery(ZWND view, const tagQUERYDLGA& dialog, const std::string& text, QueryType type);

// --- Panes ---

// From the defaults. False when a layout is impossible.
bool TavView_CreateTabs(tagTAVVIEW* view);
// Their splits and active panes become the defaults.
void TavView_StoreTabs(const tagTAVVIEW* view);
// Places the tabs, and the controls of the active one.
void TavView_ReSizeControls(tagTAVVIEW* view);
ZWND GetPaneControl(const tagTAVVIEW::Tab& tab, int32_t pane);
int32_t FindPane(const tagTAVVIEW::Tab& tab, ZWND control);  // -1 when it is in none
// Makes the text the active pane of every tab whose active pane is an empty contents or hit list. The
// keyboard moves to the text only if it is in this view, so that users can go on typing in the search box.
void TavView_LeaveEmptyLists(ZWND view);

struct ScrollBarKind {
  ZWND tagTAVVIEW::*control;
  bool vertical;
  int32_t tagINFOBASEPREF::*shown;
  void (*scroll)(ZWND control, uint32_t code, int32_t position);
};
// By ScrollBarIndex.
extern const std::array<ScrollBarKind, kScrollBarCount> kScrollBarKinds;
// Twips: longer lines are hard to read.
constexpr int32_t kMaxTextWidth = 9360;
// The ruler shows the paragraph or table at the caret.
ZWND TavView_CreateRuler(const tagTAVVIEW* view);
void TavView_UpdateRuler(const tagTAVVIEW* view);
// Shows what the record says of range and position.
void UpdateScrollBar(const tagTAVVIEW::ScrollBar& bar);

// --- Preferences ---

constexpr int32_t kMinFontSize = 4, kMaxFontSize = 72;  // points
constexpr int32_t kMinZoom = 10, kMaxZoom = 500, kMaxObjectZoom = 1000;
constexpr int32_t kDefaultKwic = 5, kMaxKwic = 50;  // words around a hit

// Gives every one to its control.
void TavView_ApplyPreferences(tagTAVVIEW* view);
// The infobase's font, or else the view's, for contents, hit list and reference strip.
void TavView_ApplyFont(tagTAVVIEW* view);
// Views that are opened later begin with what this one has there.
void TavView_SetDefaultPreference(const tagTAVVIEW* view, int32_t tagINFOBASEPREF::*preference);

}  // namespace reader
