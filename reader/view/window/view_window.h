// Functions that the source files in this folder share.
#pragma once

#include "reader/view/infobase_view.h"
#include "uikit/dialog/infobase_opening_with_password.h"

namespace reader {

// --- The subsystem ---

// The settings with which new views start.
ZRTAVVIEWMGR& GetViewDefaults();
// Returns the menu bar that is shown while this control of the view is active.
tagPZRMENU* TavView_GetMenu(ZWND view, ZWND control);

// --- The window ---

// The window procedure. When a view is created, the parameter `param` must point to the `std::shared_ptr` of
// its infobase.
intptr_t TavView_WindowProc(ZWND window, uint32_t message, uintptr_t wparam, intptr_t lparam);
void TavView_InstallEventProcs(tagTAVVIEW* view);
// Updates the status bar, the heading strip, the table of contents and the ruler according to the position in
// the text. Returns true if it needs to be called again.
bool TavView_UpdateWhenIdle(tagTAVVIEW* view);
// Does the same for a view that isn't active, but leaves the status bar and the ruler alone. The mouse wheel
// also scrolls inactive views, and the active view may have changed a heading.
bool TavView_UpdateInactiveWhenIdle(tagTAVVIEW* view);
// Returns the record that contains the caret. If this record isn't visible, returns the visible record that
// is nearest to it.
uint32_t GetVisibleRecord(const tagTAVVIEW* view);
std::optional<tagTAVID> GetVisibleRecordID(const tagTAVVIEW* view);

// Shows the progress of an operation on many records if it takes more than a second. Returns false if the
// user cancels. `state` is a DOCUMENT_WORK_ value.
bool TavView_ShowWorkProgress(ZWND document, uint32_t percent, uint32_t state);
// Shows the progress of sorting the hit list if it takes more than a second. Returns false if the user
// cancels. Call this function with `isSorting` = false when sorting has finished.
bool TavView_ShowSortProgress(ZWND hitList, bool isSorting);

// --- Infobases that another computer is saving ---

// Installs a callback for infobases that can't be read because another computer is saving them. Until such an
// infobase can be read again, its windows show a message in place of the missing text. Then they are updated
// automatically.
void TavView_InstallWaitForSaveProc();
// Opens an infobase like uikit::OpenWithPassPhrasePrompt. If another computer is saving it, waits until that
// has finished or the user cancels.
int32_t WaitForSaveAndOpenInfobase(const std::string& locator, tagTAV** infobase, tagTAVOPENOPTIONSA* options,
                                   uikit::PassPhrases* passPhrases);

// --- The infobase ---

// Connects a view to its new infobase: creates the binder, assigns its pages to the controls, and reads the
// infobase's settings. If this fails, the view has no binder.
bool TavView_Init(tagTAVVIEW* view);
// Assigns the binder's pages to the controls, and applies the infobase's own settings, such as its font.
bool TavView_BindControls(tagTAVVIEW* view);
// Destroys the binder. The controls are then empty.
void TavView_DestroyBinder(tagTAVVIEW* view);
// Adapts a shadow to its changed master. `mergeMode` is a TAVRECONCILE_ value. If it is 0, text that was
// changed in both files isn't merged and can be reconciled later.
bool TavView_Reconcile(tagTAVVIEW* view, uint32_t mergeMode, uint32_t options);
void TavView_ForgetPassPhrases();
// Determines the `editing` state of the view, and sets whether its text, popups and ruler are read-only.
void TavView_UpdateEditingState(tagTAVVIEW* view);
// Sets whether the infobase is read-only in all views. It becomes read-only if it is damaged, or if the user
// has chosen to only read it. It becomes writable again when a view is refreshed and the infobase isn't
// damaged.
void TavView_SetReadOnly(const std::shared_ptr<tagTAV>& infobase, bool readOnly);
// Assumes that nobody else is editing the infobase, because it has just been created or because the user has
// confirmed this.
void TavView_AssumeSingleEditor(tagTAV* infobase);

// Checks whether the table of contents, the title, the formats and the query templates can be read. If not,
// returns false and sets an error message. If the reason is that the infobase is damaged, also makes it
// read-only, and returns false only the first time.
bool TavView_CheckForDamage(tagTAVVIEW* view);
void TavView_ShowTitlePage(tagTAVVIEW* view);
void TavView_RemoveTitlePage(tagTAVVIEW* view);
void TavView_LoadHitListColumns(tagTAVVIEW* view);
void TavView_StoreHitListColumns(tagTAVVIEW* view);
// Returns the title of the infobase. If another open infobase has the same title, adds the path of the file.
std::string GetUnambiguousTitle(tagTAV* infobase);
// Stores the default columns of the hit list in a new infobase.
int32_t StoreDefaultHitListColumn(tagTAV* infobase);
void TavView_ExecuteDefaultQuery(ZWND view);

// --- Queries ---

// Call this function after other users' changes were loaded. Returns false and sets the error message if the
// current query no longer works, for example because it contains a field that was renamed. Each error is
// reported only once. Other views of the infobase check their queries when the user activates them.
bool TavView_CheckLastQuery(tagTAVVIEW* view);

constexpr uint32_t kMaxRankedHits = 50;

// Initializes the struct for a query dialog. Returns false if the index can't be updated.
bool PrepareQueryDialog(tagTAVVIEW* view, tagQUERYDLGA* dialog, std::string* queryBuffer);
// Shows the results of a query that a query dialog has run. If the user has chosen to search in all
// infobases, also runs the query in the other views.
bool ShowDialogQueryResults(ZWND view, const tagQUERYDLGA& dialog, const std::string& text, QueryType type);

// --- Panes ---

// Creates the tabs according to the default settings. Returns false if a layout is invalid.
bool TavView_CreateTabs(tagTAVVIEW* view);
// Stores the sizes of the panes in the active tab as defaults for new views. If a pane has been closed by
// dragging its border, keeps the previous sizes, so that the pane is visible again in new views.
void TavView_StoreDefaultPaneSizes(const tagTAVVIEW* view);
// Stores the active tab and the active pane of each tab as defaults for new views.
void TavView_StoreDefaultActivePanes(const tagTAVVIEW* view);
// Places the strip of tabs and the controls of the active tab.
void TavView_ReSizeControls(tagTAVVIEW* view);
ZWND GetPaneControl(const tagTAVVIEW::Tab& tab, int32_t pane);
int32_t FindPane(const tagTAVVIEW::Tab& tab, ZWND control);  // -1 if no pane contains the control
// If the active pane of a tab is the table of contents or the hit list, and this pane is empty, activates the
// text instead. Does this for every tab. The keyboard focus moves to the text only if it is already in this
// view, so that users can go on typing in the search box.
void TavView_ActivateTextInsteadOfEmptyLists(ZWND view);

struct ScrollBarKind {
  ZWND tagTAVVIEW::*control;
  bool vertical;
  int32_t tagINFOBASEPREF::*shown;
  void (*scroll)(ZWND control, uint32_t code, int32_t position);
};
// Indexed by ScrollBarIndex.
extern const std::array<ScrollBarKind, kScrollBarCount> kScrollBarKinds;
// Maximum width of text lines in twips, because longer lines are hard to read.
constexpr int32_t kMaxTextWidth = 9360;
// Creates and updates the ruler, which shows the format of the paragraph or table at the caret.
ZWND TavView_CreateRuler(const tagTAVVIEW* view);
void TavView_UpdateRuler(const tagTAVVIEW* view);
// Updates the window of a scroll bar with the range and position that are stored in `bar`.
void UpdateScrollBar(const tagTAVVIEW::ScrollBar& bar);

// --- Preferences ---

constexpr int32_t kMinFontSize = 4, kMaxFontSize = 72;  // in points
constexpr int32_t kMinZoom = 10, kMaxZoom = 500, kMaxObjectZoom = 1000;
constexpr int32_t kDefaultKwic = 5, kMaxKwic = 50;  // number of words that are shown around a hit

// Applies all preferences to the controls.
void TavView_ApplyPreferences(tagTAVVIEW* view);
// Sets the font of the table of contents, the hit list and the heading strip. Uses the infobase's font if it
// has one, otherwise the font from the preferences.
void TavView_ApplyFont(tagTAVVIEW* view);
// Makes the view's value of this preference the default for views that are opened later.
void TavView_SetDefaultPreference(const tagTAVVIEW* view, int32_t tagINFOBASEPREF::*preference);

}  // namespace reader
