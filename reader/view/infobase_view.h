// The data of an infobase view, and functions that its components share in addition to those in
// reader/shell/infobase_view_api.h. Functions that return false have set the current error. The data is
// deleted together with the view's window. This can happen while a link is followed, a dialog is open or an
// extension is notified, so call `TavView_GetViewData` again afterwards.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "controls/queries.h"
#include "platform/desk/font.h"
#include "reader/shell/infobase_view_api.h"
#include "reader/view/command_handler_declaration_macros.h"
#include "reader/view/settings/recent_queries.h"
#include "reader/view/settings/view_settings.h"

namespace reader {

// The infobase version that introduced check boxes in the table of contents, and the version that introduced
// the current query syntax.
constexpr uint32_t kCurrentFormat = 780, kCurrentQuerySyntax = 1024;

enum ScrollBarIndex {
  kDocumentVBar,
  kDocumentHBar,
  kContentsVBar,
  kContentsHBar,
  kHitListVBar,
  kObjectVBar,
  kObjectHBar,
  kScrollBarCount
};

struct QueryHistoryDeleter {
  void operator()(tagQUERYHISTORY* history) const { QueryHistory_Destroy(history); }
};
using QueryHistory = std::unique_ptr<tagQUERYHISTORY, QueryHistoryDeleter>;

// The history and the list for Go Back and Go Forward.
struct NavigationHistory;

// Whether the user may change the infobase in a view. The text can be edited only in the state kAllowed.
// Commands that change the infobase are disabled only in the state kNever.
enum class EditingState {
  kNever,        // the file can't be written, or the user has chosen to only read it
  kMustConfirm,  // changes may be lost if two people edit the file; see TavView_ConfirmEditing
  kAllowed
};

struct tagTAVVIEW {
  ZWND window = nullptr;
  ZWND document = nullptr, contents = nullptr, reference = nullptr, hitList = nullptr, object = nullptr;
  ZWND activeDocument = nullptr;  // `document`, or the document in the topmost popup
  ZWND titlePage = nullptr, tabCtl = nullptr, ruler = nullptr;  // null if they aren't visible

  struct ScrollBar {
    ZWND window = nullptr;
    int32_t first = 0, last = 0, page = 0, position = 0;  // as last reported by the control
  };
  std::array<ScrollBar, kScrollBarCount> scrollBars;

  struct Tab {
    std::unique_ptr<uikit::CPaneMgr, void (*)(uikit::CPaneMgr*)> panes;
    ZWND activeControl = nullptr;
  };
  std::vector<Tab> tabs;
  int32_t activeTab = -1;
  tagTABCTL tabSettings;
  ZRECT paneArea;

  tagINFOBASEPREF preferences;
  // False while the view is being created. During this time, changes to its preferences don't become the
  // defaults for new views.
  bool isBuilt = false;
  std::optional<desk::Font> infobaseFont;
  int32_t wheelRemainder = 0;  // mouse wheel movement that hasn't added up to a full notch yet

  // Shared with other views of the same infobase, and closed together with the last of these views. Null
  // while the user is changing discs.
  std::shared_ptr<tagTAV> infobase;
  tagTAVID infobaseId{};
  uint32_t version = 0;
  uint32_t security = 0;  // combination of TAV_RIGHT_ flags
  EditingState editing = EditingState::kNever;
  tagTAVBINDER* binder = nullptr;
  tagTAVPAGE* documentPage = nullptr;
  tagTAVPAGE *hitListPage = nullptr, *contentsPage = nullptr;  // null if `paneDamage` isn't empty
  // The manager library's message about damage that prevents the table of contents and the hit list from
  // being shown.
  std::string paneDamage;
  std::string reportedDamage;  // the manager library's message about damage that the user already knows about

  struct LabeledQuery : Query {
    uint32_t label = 0;         // string ID of the label before the query in the status bar
    std::string reportedFault;  // the last error in this query that the user has seen
    // True if other users' changes were loaded in another window since `TavView_CheckLastQuery` last checked
    // this query for errors.
    bool isUnchecked = false;
  };
  std::optional<LabeledQuery> lastQuery;
  // True if the user has searched, and hasn't clicked or pressed an arrow key in the table of contents since.
  // In this case, letters and digits that are typed there go into the query box. Otherwise, they open
  // branches.
  bool isSearching = false;
  // The record that the text showed when the user scrolled the table of contents with the mouse wheel. The
  // table of contents doesn't follow the text again until the text shows another record.
  std::optional<tagTAVID> recordAtContentsScroll;
  QueryHistory advancedHistory, naturalHistory;
  std::string advancedComponent, naturalComponent;
  struct QueryTemplate {
    std::string name;
    QueryHistory history;
  };
  std::vector<QueryTemplate> queryTemplates;

  std::shared_ptr<NavigationHistory> trail;  // created when it is first needed
  int32_t popupHit = 0;                      // a value of PopupHit

  // The highlighter that the pen uses. A zero ID removes highlighters. This has no value until the user
  // chooses a highlighter or the toolbar shows the first one in the infobase.
  std::optional<tagTAVID> highlighter;
  uint32_t penFlags = 0;  // kPenOn or 0

  std::optional<std::string> extStatusText;
  bool wasCloseNotified = false;
};

constexpr uint32_t kPenOn = 2;
// If a popup has opened automatically because its text contains hits, this value determines which hit it
// shows.
enum PopupHit : int32_t { kNoPopupHit, kFirstPopupHit, kLastPopupHit };

// Returns null if the window isn't a view.
tagTAVVIEW* TavView_GetViewData(ZWND view);

// --- The view that commands act on ---

enum ViewNeeds : uint32_t {
  kAnyView = 0,
  kNeedsOlderFormat = 0x1,
  kNeedsCurrentFormat = 0x2,
  kNeedsNoPopup = 0x4,
  kNeedsWriteable = 0x8,
  kNeedsHighlighterRight = 0x10,
  kNeedsBookmarkRight = 0x20,
  kNeedsNoteRight = 0x40,
  kNeedsDocumentFocus = 0x80,
  kNeedsContentsFocus = 0x100,
  kNeedsHitListFocus = 0x200,
  kNeedsObjectFocus = 0x400,
};
// Returns the active view. Returns null if there is none, if it has no infobase, or if it doesn't meet the
// conditions in `requirements`.
tagTAVVIEW* TavView_GetActive(uint32_t requirements = kAnyView, bool showMessage = false);
ZWND TavView_GetHwnd();  // the window of the active view, or null

// Update procedure for commands that only require a view that meets the conditions in `needs`.
template <uint32_t needs>
UPDATE_PROC(ViewUI) {
  return TavView_GetActive(needs) != nullptr;
}
// Returns whether text is selected. Always returns false while the highlighter pen is on, because selected
// text is then only highlighted.
bool IsSelectionOK(const tagTAVVIEW* view);
// Returns whether `resultCode`, a result code from the controls library, is 0. If it isn't, sets the current
// error to the library's error message.
bool ControlSucceeded(int32_t resultCode);

// --- Its infobase ---

// Opens an infobase, and asks for its password if necessary. Returns the manager library's result code.
int32_t TavView_OpenInfobase(const std::string& locator, tagTAVOPENOPTIONSA* options, tagTAV** infobase);
ZWND TavView_Clone(ZWND view);
// These functions save typed text to the infobase, for one document window or for all views of the same
// infobase. If somebody else has changed the same record, the user is asked which version to keep. If the
// user cancels, the functions return false without an error message.
bool TavView_StoreTypedText(ZWND document);
bool TavView_StoreTypedTextOfAllViews(const tagTAVVIEW* view);
// Handles DOCUMENT_EVENT_ERROR: shows the error message, or asks the user which version of the record to
// keep.
void TavView_ReportDocumentError(ZWND document, int32_t code, bool isReadOnly);
bool TavView_Save(tagTAVVIEW* view);
// Updates the index with all changes. Call this function before each query. Returns 0 or the error code of
// the step that failed.
int32_t TavView_UpdateIndex(tagTAVVIEW* view);
// Reads the user's rights and the query templates again, and refreshes the panes. Records that were edited in
// the text pane remain there, even if they no longer contain hits, and the hit list keeps its columns. If
// `dropChangedRecords` is true, neither these records nor the columns are preserved.
bool TavView_Refresh(tagTAVVIEW* view, bool dropChangedRecords = false);
// Reads the infobase's font and sets it in the controls. If the infobase has none, uses the font from the
// view's preferences.
void TavView_LoadInfobaseFont(tagTAVVIEW* view);
void TavView_SetWindowCaption(tagTAVVIEW* view);
// Returns the number of views that share this infobase handle.
int32_t TavView_GetTavRefCount(const tagTAVVIEW* view);
uint32_t TavView_GetSecurity(ZWND view);
// Closes all views whose infobases are under this mount point, after asking about unsaved changes. If `view`
// is one of them, only its infobase is closed, and its window stays open. `view` may be null. If `wasAsked`
// is true, the user isn't asked about `view` again. Returns false if the user cancels.
bool CloseTavsOnDrive(ZWND view, std::string_view mountPoint, bool wasAsked = false);

// Returns an empty string if the locator can't be read.
std::string GetLocator(tagTAV* infobase);
// Returns an empty string if the infobase isn't a shadow.
std::string GetMasterLocator(tagTAV* infobase);
// Reads a property of the infobase itself, not of an object in it. Returns nullopt if there is no such
// property.
std::optional<std::string> ReadProperty(tagTAV* infobase, const char* name);
// Returns how many records a binder page contains, how many of them are tagged, and similar numbers. All
// numbers are 0 if the page is null or can't be read.
tagTAVCOUNT GetCount(tagTAVPAGE* page);
// Returns the index of the record in this binder page. If the page doesn't contain the record, returns the
// index of the nearest record before it, or else of the first one. Returns nullopt if the page is empty.
std::optional<uint32_t> FindRecordOrNearest(tagTAVPAGE* page, const tagTAVID& record);

// --- Queries ---

// Runs a query. If `runQuery` is false, a dialog has already run it, and this function only shows the
// results. If `showResults` is true, the query becomes the last query of the view, and the view shows the
// first hit. If there are no hits to show, returns false. `hitCount` may be null.
bool TavView_Query(ZWND view, const std::string& text, QueryType type, bool runQuery = true,
                   bool showResults = true, tagTAVCOUNT* hitCount = nullptr);
std::optional<Query> TavView_GetLastQuery(ZWND view);
// Updates the heading strip and the status bar immediately. They are normally updated during idle processing,
// which doesn't happen before a dialog opens.
void TavView_UpdatePositionDisplay(ZWND view);
// Selects the text pane's current record in the hit list. Does nothing if the hit list doesn't contain this
// record.
void TavView_SelectCurrentRecordInHitList(ZWND view);
// Expands the branches of the table of contents that lead to this record, and selects the nearest heading.
void TavView_SelectHeadingInContents(ZWND view, const tagTAVID& record);
// Translates a typed query to the query language of the engine. Returns nullopt if the query is invalid.
std::optional<std::string> TranslateQuery(const Query& query, uint32_t infobaseVersion,
                                          bool inCheckedBranches);
bool TavView_EnumerateQueryTemplates(tagTAVVIEW* view);
// Returns which records a document shows, regardless of their order. For example, returns DOCUMENT_VIEW_HITS
// for DOCUMENT_VIEW_HITS_SORTED.
uint32_t GetRecordViewMode(ZWND document);
// Returns whether the document shows only records or partitions with hits.
bool ShowsHitsOnly(ZWND document);

// --- Panes ---

// Returns KX_CONTROL_DOCUMENT or another KX_CONTROL_ value, or -1 if the control belongs to an extension.
int32_t TavView_GetActiveCtlID(ZWND view, int32_t tab);
bool TavView_SetActiveCtlID(ZWND view, int32_t tab, int32_t control);
ZWND TavView_GetActiveDocumentCtl(ZWND view);
void TavView_SetActiveDocumentCtl(ZWND view, ZWND document);
int32_t TavView_GetPopupHit(ZWND view);
void TavView_SetPopupHit(ZWND view, int32_t hit);

}  // namespace reader
