// Runs queries in a view, including the infobase's default query and its query templates.
#include <algorithm>
#include <numeric>

#include "controls/contents.h"
#include "controls/hit_list.h"
#include "controls/templates/query_template_file.h"
#include "platform/code_page.h"
#include "platform/desk/desktop.h"
#include "reader/shell/extension_notifications.h"
#include "reader/shell/main_window_api.h"
#include "reader/view/cancelable_query.h"
#include "reader/view/resources/view.enu.h"
#include "reader/view/toolbar/query_boxes.h"
#include "reader/view/window/infobase_error_messages.h"
#include "reader/view/window/view_window.h"
#include "uikit/error/current_error.h"

namespace reader {
namespace {

using uikit::Brevio_Fail;

constexpr size_t kMaxFault = 1024;
constexpr uint32_t kQueryBufferSize = 4096, kMaxQueryBuffer = 1 << 26;

// Resets the order of the hit list, because the hits of a new query are sorted by relevance.
void ResetHitListOrder(const tagTAVVIEW* view) {
  int32_t kept = 0;
  HitList_GetSorting(view->hitList, &kept, nullptr, nullptr);
  HitList_SetSorting(view->hitList, kept, 0, nullptr);
}

bool HasCheckedBranches(const tagTAVVIEW* view) {
  return GetCount(view->contentsPage).selected != 0;
}

bool IsLimited(const tagTAVVIEW* view, const Query& query) {
  return (query.type & kQueryCheckedBranches) && !query.text.empty() && HasCheckedBranches(view);
}

std::string FindFault(const tagTAVVIEW* view) {
  char fault[kMaxFault] = "";
  Query_FindFaultA(view->binder, fault, sizeof fault);
  return fault;
}

// Runs a query. If it is invalid, the previous hits remain.
bool Execute(const tagTAVVIEW* view, const Query& query) {
  const std::optional<std::string> server = TranslateQuery(query, view->version, IsLimited(view, query));
  if (!server) return false;
  std::string fault;
  const QueryOutcome answer = ChangeQuery(view->binder, *server, view->window, [&] {
    fault = FindFault(view);
    if (fault.empty()) ResetHitListOrder(view);
    return fault.empty();
  });
  if (!fault.empty()) return Brevio_Fail(msg::kCannotRunQuery, {fault});
  if (answer == QueryOutcome::kFailed) {
    const std::string reason = Tav_GetErrorA(), damaged = FindDamagedFile(view->infobase.get(), reason);
    return damaged.empty() ? Brevio_Fail(msg::kCannotRunQuery, {reason})
                           : Brevio_Fail(msg::kCannotSearchDamagedInfobase, {damaged});
  }
  if (answer == QueryOutcome::kCancelled) uikit::Brevio_SetError({});
  return answer == QueryOutcome::kFound;
}

// Returns whether a natural-language question matches more records than the view displays. The view displays
// only the best ones. The manager library's query map contains the number of matching records for each node
// of the query. The last node combines the question with the domain, which contains the records to search.
bool HasMoreThanTheBest(const tagTAVVIEW* view, const Query& query) {
  if (!(query.type & kNaturalQuery) || GetCount(view->documentPage).partitionHits < kMaxRankedHits)
    return false;
  struct Map {
    std::vector<uint64_t> open;  // number of records for each node whose parent hasn't been reported yet
    uint64_t joined = 0, inDomain = UINT64_MAX;
  } map;
  const auto take = [](void* user, uint32_t, uint32_t children, const char* text, uint32_t hits) -> int32_t {
    Map& into = *static_cast<Map*>(user);
    const auto first = into.open.end() - std::min<ptrdiff_t>(children, std::ssize(into.open));
    into.joined = std::accumulate(first, into.open.end(), uint64_t{0});
    into.open.erase(first, into.open.end());
    if (std::string_view(text) == "[domain]")
      into.inDomain = hits;
    else
      into.open.push_back(hits);
    return 1;
  };
  return Tav_EnumQueryMapA(view->binder, take, &map) == TAV_OK &&
         std::min(map.joined, map.inDomain) > kMaxRankedHits;
}

uint32_t ChooseLabel(bool isLimited, bool isOnlyTheBest) {
  if (isLimited) return isOnlyTheBest ? msg::kCheckedQueryForBest : msg::kCheckedQuery;
  return isOnlyTheBest ? msg::kQueryForBest : msg::kQueryLabel;
}

// Returns whether the query is in the engine's own language, marked with "[s]". The links in validation
// reports contain such queries. They aren't added to the recent queries, because users don't type them and
// they are useless in other infobases.
bool IsServerText(std::string_view query) {
  return platform::EqualNoCase(query.substr(0, 3), "[s]");
}

void RememberQuery(tagTAVVIEW* view, Query query, uint32_t label) {
  for (char& c : query.text) {
    if (c >= '\t' && c <= '\r') c = ' ';
  }
  view->lastQuery = {query, label};
  ExtMgr_FireQuery(view->window);
  if (!GetDisplayQuery(query.text).empty() && !IsServerText(query.text)) QueryTool_Append(query);
}

// Returns whether a program has used this query to open a help topic. In this case, the view shows only this
// topic.
bool IsTopic(const std::string& query) {
  return !query.empty() && GetDisplayQuery(query).empty();
}

bool ShowFirstHit(const tagTAVVIEW* view) {
  const uint32_t shown = GetRecordViewMode(view->document);
  const int32_t wanted = view->preferences.viewAfterQuery;
  if (wanted == kAfterQueryRecordsWithHits && shown != DOCUMENT_VIEW_HITS)
    Document_SetViewRecords(view->document, DOCUMENT_VIEW_HITS);
  if (wanted == kAfterQueryPartitionsWithHits && shown != DOCUMENT_VIEW_HITPARTS)
    Document_SetViewRecords(view->document, DOCUMENT_VIEW_HITPARTS);
  const ZWND document = view->document;
  if (Document_FirstHit(document) == ZRCTRL_OK) return true;
  // The text may currently show only checked branches or tagged records. If none of these contain hits, show
  // all records.
  return ControlSucceeded(Document_SetViewRecords(document, DOCUMENT_VIEW_ALL)) &&
         ControlSucceeded(Document_FirstHit(document));
}

void ShowNoHits(const tagTAVVIEW* view) {
  if (!ShowsHitsOnly(view->document)) return;
  Document_SetViewRecords(view->document, DOCUMENT_VIEW_ALL);
  Document_SetSelection(view->document, 0, 0, 0, 0);
}

// Returns the name of a query template without its extension. Imported templates are named after their file.
std::string GetTitle(const std::string& queryTemplate) {
  const size_t dot = std::min(queryTemplate.rfind('.'), queryTemplate.size());
  return dot > 0 && platform::EqualNoCase(queryTemplate.substr(dot), ".tem") ? queryTemplate.substr(0, dot)
                                                                             : queryTemplate;
}

tagTAVVIEW* FindOpenView(ZWND window) {
  if (!TavView_GetTav(window)) uikit::Brevio_SetError({});
  return TavView_GetTav(window) ? TavView_GetViewData(window) : nullptr;
}

}  // namespace

uint32_t GetRecordViewMode(ZWND document) {
  const uint32_t mode = Document_GetViewRecords(document);
  return mode == DOCUMENT_VIEW_HITS_SORTED       ? DOCUMENT_VIEW_HITS
         : mode == DOCUMENT_VIEW_HITPARTS_SORTED ? DOCUMENT_VIEW_HITPARTS
                                                 : mode;
}

bool ShowsHitsOnly(ZWND document) {
  const uint32_t shown = GetRecordViewMode(document);
  return shown == DOCUMENT_VIEW_HITS || shown == DOCUMENT_VIEW_HITPARTS;
}

std::optional<std::string> TranslateQuery(const Query& query, uint32_t infobaseVersion,
                                          bool inCheckedBranches) {
  if (query.text.empty()) return "";
  const char* text = query.text.c_str();
  for (uint32_t size = kQueryBufferSize;; size *= 4) {
    std::string server(size, '\0');
    const int32_t result =
        infobaseVersion < kCurrentQuerySyntax
            ? Query_TranslateExA(text, "[server,31]", server.data(), size, false)
        : query.type & kNaturalQuery
            ? Query_TranslateNaturalA(text, kMaxRankedHits, server.data(), size, inCheckedBranches)
            : Query_TranslateA(text, server.data(), size, inCheckedBranches);
    if (result == QUERY_OK) return server.c_str();
    if (result != QUERY_BUFFER_TOO_SMALL || size >= kMaxQueryBuffer)
      return Brevio_Fail(msg::kCannotRunQuery, {ZrCtrl_GetErrorA()}), std::nullopt;
  }
}

bool FailAsNothingFound(const std::string& query, bool inCheckedBranches) {
  std::string shown = GetDisplayQuery(query);
  constexpr size_t kMaxDisplayedLength = 200;  // a longer query would make the message too large
  if (shown.size() > kMaxDisplayedLength) shown.replace(kMaxDisplayedLength, shown.npos, "...");
  const uint32_t text = inCheckedBranches ? msg::kNoRecordsInCheckedBranches : msg::kNoRecordsFound;
  uikit::Brevio_SetError(uikit::FormatResourceString(text, {shown}), false);
  return false;
}

bool TavView_Query(ZWND window, const std::string& text, QueryType type, bool execute, bool show,
                   tagTAVCOUNT* count) {
  tagTAVVIEW* view = FindOpenView(window);
  if (!view) return false;
  // Copy the text, because it may be part of the view's last query, which is about to be replaced.
  const Query query{text, type};
  if (!query.text.empty()) ReportReplacedFile(view);
  view = FindOpenView(window);
  if (!view) return false;
  const desk::WaitCursor wait;
  if (TavView_UpdateIndex(view) != TAV_OK || (execute && !Execute(view, query))) return false;
  if (!execute) ResetHitListOrder(view);  // if a dialog has run the query, the hits are still sorted
  if (execute && !show) return true;

  const bool isLimited = IsLimited(view, query);
  if (view->lastQuery && IsTopic(view->lastQuery->text) && !IsTopic(query.text))
    Document_SetViewRecords(view->document, DOCUMENT_VIEW_ALL);
  RememberQuery(view, query, ChooseLabel(isLimited, HasMoreThanTheBest(view, query)));
  const tagTAVCOUNT found = GetCount(view->documentPage);
  if (count) *count = found;
  if (found.partitionHits == 0) ShowNoHits(view);
  const std::string fault = execute ? "" : FindFault(view);
  if (view->lastQuery) view->lastQuery->reportedFault = fault;
  if (found.partitionHits == 0) TavView_ActivateTextInsteadOfEmptyLists(window);
  if (!fault.empty()) return Brevio_Fail(msg::kCannotRunQuery, {fault});
  if (found.partitionHits == 0) return FailAsNothingFound(query.text, isLimited);
  // Select the heading of the first hit in the table of contents, even if the text already shows its record.
  view->recordAtContentsScroll.reset();
  return ShowFirstHit(view);
}

bool TavView_CheckLastQuery(tagTAVVIEW* view) {
  if (!view->lastQuery) return true;
  view->lastQuery->isUnchecked = false;
  const std::string fault = FindFault(view);
  const bool isKnown = std::exchange(view->lastQuery->reportedFault, fault) == fault;
  return isKnown || fault.empty() || Brevio_Fail(msg::kCannotRunQuery, {fault});
}

std::optional<Query> TavView_GetLastQuery(ZWND window) {
  const tagTAVVIEW* view = TavView_GetViewData(window);
  return view ? view->lastQuery : std::nullopt;
}

bool TavView_ViewRecords(ZWND window, int32_t mode) {
  const tagTAVVIEW* view = FindOpenView(window);
  return view && (Document_GetViewRecords(view->document) == static_cast<uint32_t>(mode) ||
                  ControlSucceeded(Document_SetViewRecords(view->document, mode)));
}

void TavView_SelectCurrentRecordInHitList(ZWND window) {
  const tagTAVVIEW* view = TavView_GetViewData(window);
  if (!view) return;
  tagTAVID record;
  uint32_t index = 0;
  int32_t isMissing = 0;
  if (Tav_GetRecordID(view->documentPage, Document_GetCaretRecord(view->document), &record) == TAV_OK &&
      Tav_FindRecordByID(view->hitListPage, &record, &index, &isMissing) == TAV_OK && !isMissing) {
    HitList_SetCurrentRecord(view->hitList, index);
  }
}

void TavView_SelectHeadingInContents(ZWND window, const tagTAVID& record) {
  const tagTAVVIEW* view = TavView_GetViewData(window);
  if (!view) return;
  Contents_ExpandToRecord(view->contents, &record);
  if (const auto heading = FindRecordOrNearest(view->contentsPage, record))
    Contents_SetCurrentRecord(view->contents, *heading);
}

void TavView_ExecuteDefaultQuery(ZWND window) {
  tagTAV* infobase = TavView_GetTav(window);
  const std::optional<std::string> query = infobase ? ReadProperty(infobase, "QRY") : std::nullopt;
  tagTAVCOUNT count{sizeof count};
  if (query && TavView_DoQuery(window, query->c_str(), kAdvancedQuery, true, false, &count) &&
      count.hits > 0) {
    TavView_ViewRecords(window, kViewRecordsWithHits);
  }
}

// --- Dialogs and templates ---

bool PrepareQueryDialog(tagTAVVIEW* view, tagQUERYDLGA* dialog, std::string* queryBuffer) {
  if (TavView_UpdateIndex(view) != TAV_OK) return false;
  queryBuffer->assign(kQueryBufferSize, '\0');
  *dialog = {.binder = view->binder,
             .font = view->infobaseFont ? &*view->infobaseFont : nullptr,
             .maxHits = kMaxRankedHits,
             .flags = QUERYDLG_CHECKED_BRANCHES | QUERYDLG_APPLY_TO_ALL,
             .query = queryBuffer->data(),
             .querySize = kQueryBufferSize,
             .checkedBranches = HasCheckedBranches(view)};
  return true;
}

bool ShowDialogQueryResults(ZWND window, const tagQUERYDLGA& dialog, const std::string& text,
                            QueryType type) {
  std::string others;  // titles of other infobases that have hits
  if (dialog.applyToAll) {
    for (const ZWND other : ViewSite_GetViews()) {
      if (other == window) continue;
      if (TavView_RunQuery(other, text, kAdvancedQuery)) {
        others += "\n" + GetUnambiguousTitle(TavView_GetTav(other));
      } else if (uikit::Brevio_IsCurrentErrorFault() && *uikit::Brevio_GetError() &&
                 !TavView_GetLastQuery(other).value_or(Query{}).text.empty()) {
        // Clear the previous query. Otherwise, its hits would look like the result of this one.
        TavView_ClearQuery(other, true);
      }
    }
  }
  if (dialog.checkedBranches) type = type | kQueryCheckedBranches;
  if (TavView_DoQuery(window, text, type, false, true, nullptr)) return true;
  if (!others.empty() && *uikit::Brevio_GetError())
    uikit::Brevio_SetError(
        uikit::FormatResourceString(msg::kOtherInfobasesHaveHits, {uikit::Brevio_GetError(), others}), false);
  return false;
}

bool TavView_EnumerateQueryTemplates(tagTAVVIEW* view) {
  view->queryTemplates.clear();
  tagTAVITERATOR* names = nullptr;
  if (Tav_CreateObjectIteratorA(view->infobase.get(), templates::kTemplateClass, "*", &names) != TAV_OK) {
    return Brevio_Fail(msg::kCannotReadQueryTemplates, {Tav_GetErrorA()});
  }
  char name[TAV_NAME_SIZE];
  for (int32_t result = Tav_FirstA(names, 0, name); result == TAV_OK; result = Tav_NextA(names, 0, name)) {
    view->queryTemplates.push_back({name, QueryHistory(QueryHistory_Create())});
  }
  Tav_DestroyIterator(names);
  return true;
}

std::vector<std::string> TavView_GetQueryTemplates(ZWND window) {
  std::vector<std::string> names;
  if (!TavView_GetTav(window)) return names;
  for (const auto& one : TavView_GetViewData(window)->queryTemplates) names.push_back(GetTitle(one.name));
  return names;
}

bool TavView_DoQueryTemplate(ZWND window, int32_t index) {
  tagTAVVIEW* view = FindOpenView(window);
  if (!view || index < 0 || index >= std::ssize(view->queryTemplates))
    return Brevio_Fail(msg::kNoSuchQueryTemplate);
  if (!TavView_CloseAllPopups(window)) return true;
  tagQUERYDLGA dialog;
  std::string buffer;
  if (!PrepareQueryDialog(view, &dialog, &buffer)) return false;
  dialog.history = view->queryTemplates[index].history.get();
  const int32_t result = Query_TemplateExA(window, view->queryTemplates[index].name.c_str(), &dialog);
  return result == ZRCTRL_CANCELLED ||
         (ControlSucceeded(result) && ShowDialogQueryResults(window, dialog, dialog.query, kAdvancedQuery));
}

}  // namespace reader
