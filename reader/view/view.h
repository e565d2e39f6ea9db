// The record of an infobase view, and what its parts ask of it beyond reader/shell/tav_view.h. What answers
// false has set the current error. A record dies with its window: after a link, a dialog or a message to an
// extension, ask `TavView_GetRecord` again.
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
#include "reader/shell/tav_view.h"
#include "reader/view/command_procedure.h"
#include "reader/view/settings/recent_queries.h"
#include "reader/view/settings/view_settings.h"

namespace reader {

// Infobases from this version on have checked branches, and from that one on today's query syntax.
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

// The history and the back-track list.
struct ViewTrail;

// Whether the user may change an infobase in a view. Its texts take changes in the last case alone, but
// commands are grey in the first alone.
enum class EditingState {
  kNever,        // the file can't be written, or the user has chosen only to read
  kMustConfirm,  // two who edit the file at once may lose changes there: see TavView_AskToEdit
  kAllowed
};

struct tagTAVVIEW {
  ZWND window = nullptr;
  ZWND document = nullptr, contents = nullptr, reference = nullptr, hitList = nullptr, object = nullptr;
  ZWND activeDocument = nullptr;                                // `document`, or that of the newest popup
  ZWND titlePage = nullptr, tabCtl = nullptr, ruler = nullptr;  // null while they do not show

  struct ScrollBar {
    ZWND window = nullptr;
    int32_t first = 0, last = 0, page = 0, position = 0;  // as its control has last said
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
  bool isBuilt = false;  // before that, no preference becomes a default
  std::optional<desk::Font> infobaseFont;
  int32_t wheelRemainder = 0;  // of a notch

  // Shared with the view's clones; the last one closes it. Empty between two discs.
  std::shared_ptr<tagTAV> infobase;
  tagTAVID infobaseId{};
  uint32_t version = 0;
  uint32_t security = 0;  // TAV_RIGHT_
  EditingState editing = EditingState::kNever;
  tagTAVBINDER* binder = nullptr;
  tagTAVPAGE *documentPage = nullptr, *hitListPage = nullptr, *contentsPage = nullptr;

  struct LabeledQuery : Query {
    uint32_t label = 0;  // what the status bar says before it
  };
  std::optional<LabeledQuery> lastQuery;
  QueryHistory advancedHistory, naturalHistory;
  std::string advancedComponent, naturalComponent;
  struct QueryTemplate {
    std::string name;
    QueryHistory history;
  };
  std::vector<QueryTemplate> queryTemplates;

  std::shared_ptr<ViewTrail> trail;  // made when it is first needed
  int32_t popupHit = 0;              // PopupHit

  tagTAVID highlighter{};
  uint32_t penFlags = 0;  // kPenOn

  std::optional<std::string> extStatusText;
  bool wasCloseNotified = false;
};

constexpr uint32_t kPenOn = 2;
// The hit that a popup shows when a hit has opened it.
enum PopupHit : int32_t { kNoPopupHit, kFirstPopupHit, kLastPopupHit };

// Null for any other window.
tagTAVVIEW* TavView_GetRecord(ZWND view);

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
// Null when no view with an infobase is active, or it does not meet the needs.
tagTAVVIEW* TavView_GetActive(uint32_t needs = kAnyView, bool showMessage = false);
ZWND TavView_GetHwnd();  // of the active view, or null

// The update procedure of a command that asks for no more than such a view.
template <uint32_t needs>
UPDATE_PROC(ViewUI) {
  return TavView_GetActive(needs) != nullptr;
}
// Whether text is selected, and not for the highlighter's pen.
bool IsSelectionOK(const tagTAVVIEW* view);
// For the controls library's answers: false, with its text as the current error, unless `code` is 0.
bool ControlSucceeded(int32_t code);

// --- Its infobase ---

// Asks for the pass phrase where one is needed. Answers the manager's code.
int32_t TavView_OpenInfobase(const std::string& locator, tagTAVOPENOPTIONSA* options, tagTAV** infobase);
ZWND TavView_Clone(ZWND view);
// Writes the pending edits of a document window, or of all views on this infobase. The user is asked what is
// to become of those that conflict with somebody else's; Cancel fails without an error text.
bool TavView_FlushDocument(ZWND document);
bool TavView_FlushDocuments(const tagTAVVIEW* view);
// For DOCUMENT_EVENT_ERROR: shows the text, or asks that question.
void TavView_ReportDocumentError(ZWND document, int32_t code, bool isReadOnly);
bool TavView_Save(tagTAVVIEW* view);
// Before every query. Answers 0 or the code of the step that failed.
int32_t TavView_UpdateIndex(tagTAVVIEW* view);
// Reads rights and templates again, and refreshes the panes. Records that were changed in the text stay
// there, even where they are no hits any more, and the hit list keeps its columns, unless `dropsChanged`.
bool TavView_Refresh(tagTAVVIEW* view, bool dropChangedRecords = false);
// Reads the infobase's own font, and gives it or the view's to the controls.
void TavView_LoadInfobaseFont(tagTAVVIEW* view);
void TavView_SetWindowCaption(tagTAVVIEW* view);
// How many views show this handle.
int32_t TavView_GetTavRefCount(const tagTAVVIEW* view);
uint32_t TavView_GetSecurity(ZWND view);
// Closes the views whose infobase lies below this mount point, after asking; `view`, which may be null, keeps
// its window, and is not asked about again when that has been done. False at a refusal.
bool CloseTavsOnDrive(ZWND view, std::string_view mountPoint, bool wasAsked = false);

// Empty when it cannot be read.
std::string GetLocator(tagTAV* infobase);
// Empty unless it is a shadow.
std::string GetMasterLocator(tagTAV* infobase);
// Of the infobase itself. None when it is missing.
std::optional<std::string> ReadProperty(tagTAV* infobase, const char* name);
// All zero when it cannot be read.
tagTAVCOUNT GetCount(tagTAVPAGE* page);
// Where the page lacks it, the one before it, or the first. None in an empty page.
std::optional<uint32_t> FindRecordOrNearest(tagTAVPAGE* page, const tagTAVID& record);

// --- Queries ---

// Runs the query, unless a dialog has done so (`execute` false), and with `show` makes it the last query and
// goes to its first hit. A query without hits fails. `count` may be null.
bool TavView_Query(ZWND view, const std::string& text, QueryType type, bool execute = true, bool show = true,
                   tagTAVCOUNT* count = nullptr);
std::optional<Query> TavView_GetLastQuery(ZWND view);
// Has the strip with the headings and the status bar follow the text at once, since no dialog waits for that.
void TavView_ShowPosition(ZWND view);
// Marks the record that the text has gone to. A sorted list may lack it.
void TavView_ShowInHitList(ZWND view);
// Opens the headings above the record in the contents, and marks the nearest one.
void TavView_ShowInContents(ZWND view, const tagTAVID& record);
// The server text of a typed query, of any length. None for a faulty one.
std::optional<std::string> TranslateQuery(const Query& query, uint32_t infobaseVersion,
                                          bool inCheckedBranches);
bool TavView_EnumerateQueryTemplates(tagTAVVIEW* view);
// Which records a document shows, in whatever order: DOCUMENT_VIEW_HITS also for DOCUMENT_VIEW_HITS_SORTED.
uint32_t GetRecordViewMode(ZWND document);
// Whether it leaves out what has no hits.
bool ShowsHitsOnly(ZWND document);

// --- Panes ---

// KX_CONTROL_DOCUMENT and its kin; -1 for an extension's control.
int32_t TavView_GetActiveCtlID(ZWND view, int32_t tab);
bool TavView_SetActiveCtlID(ZWND view, int32_t tab, int32_t control);
ZWND TavView_GetActiveDocumentCtl(ZWND view);
void TavView_SetActiveDocumentCtl(ZWND view, ZWND document);
int32_t TavView_GetPopupHit(ZWND view);
void TavView_SetPopupHit(ZWND view, int32_t hit);

}  // namespace reader
