// Updates the status bar, the headings above the text and the table of contents during idle processing, after
// the user has moved to another position.
#include <algorithm>

#include "controls/contents.h"
#include "controls/hit_list.h"
#include "controls/reference.h"
#include "platform/desk/main_window.h"
#include "reader/shell/extension_notifications.h"
#include "reader/shell/main_window_api.h"
#include "reader/view/resources/view.enu.h"
#include "reader/view/toolbar/query_boxes.h"
#include "reader/view/window/view_window.h"
#include "uikit/base/locale_resources.h"
#include "uikit/dialog/wait_cursor_and_drag_outline.h"
#include "uikit/error/current_error.h"

namespace reader {
namespace {

using uikit::FastString;
using uikit::GetIntegerFormat;

// All members of the result are 0 if the page doesn't contain any records.
tagTAVLOCATION GetLocation(tagTAVPAGE* page, uint32_t index) {
  tagTAVLOCATION location{sizeof location};
  // On failure, a fresh structure is returned instead of `location`, so nothing that the call may
  // have written before failing reaches the status bar.
  return Tav_GetLocation(page, index, &location) == TAV_OK ? location : tagTAVLOCATION{};
}

// Returns what the status bar counts: "Record", or the name of a level if the page is divided into
// partitions.
std::string CountedThing(tagTAVPAGE* page) {
  tagTAVID level{};
  // A failed call and an empty level both mean that the page isn't partitioned, so its records are
  // counted.
  if (Tav_GetPagePartition(page, &level) != TAV_OK || IsNone(level)) return FastString(msg::kRecord);
  char name[TAV_NAME_SIZE];
  // If the level's name can't be read, the text still speaks of partitions, because the numbers
  // next to it count partitions and not records.
  return Tav_GetLevelNameA(Tav_GetBinderPageTav(page), &level, name) == TAV_OK ? name
                                                                               : FastString(msg::kPartition);
}

// Returns the texts for the position and the hits in the status bar. `flag` is 1 if the current position is
// itself a hit.
std::vector<std::string> PlaceTexts(const std::string& thing, uint32_t place, uint32_t places, uint32_t hit,
                                    uint32_t flag, uint32_t hits) {
  constexpr uint32_t kIsHit = 1;
  // For example, place 3 of 120 with the thing "Record" gives "Record: 3 / 120". With hit 2 of 7,
  // the second text names both numbers if `flag` is 1, and otherwise only the 7.
  return {thing + ": " + GetIntegerFormat(place) + " / " + GetIntegerFormat(places),
          flag == kIsHit
              ? uikit::FormatResourceString(msg::kHitOfHits, {GetIntegerFormat(hit), GetIntegerFormat(hits)})
              : uikit::FormatResourceString(msg::kHits, {GetIntegerFormat(hits)})};
}

// The active control decides which page is counted. The table of contents and the hit list use
// their own pages and current records; any other control, such as the reference, shows the
// position in the text.
std::vector<std::string> PlaceTexts(const tagTAVVIEW* view, ZWND active) {
  if (active == view->contents) {
    const uint32_t index = Contents_GetCurrentRecord(active);
    const tagTAVCOUNT count = GetCount(view->contentsPage);
    const tagTAVLOCATION location = GetLocation(view->contentsPage, index);
    // The index starts at 0, so index 4 of 10 is shown as 5 / 10. The minimum handles an empty
    // page: index 0 and count 0 give 0 / 0 instead of 1 / 0.
    return PlaceTexts(FastString(msg::kRecord), std::min(index + 1, count.view), count.view, location.hit,
                      location.hitFlag, count.hits);
  }
  const bool inHits = active == view->hitList;
  tagTAVPAGE* page = inHits ? view->hitListPage : view->documentPage;
  const tagTAVLOCATION location =
      GetLocation(page, inHits ? HitList_GetCurrentRecord(active) : GetVisibleRecord(view));
  const tagTAVCOUNT count = GetCount(page);
  // Unlike the index in the table of contents, the partition number is shown without adding 1, so
  // a failed lookup appears as 0.
  return PlaceTexts(CountedThing(page), location.partition, count.partition, location.partitionHit,
                    location.partitionHitFlag, count.partitionHits);
}

void UpdateStatusBar(const tagTAVVIEW* view, ZWND active) {
  constexpr size_t kMaxText = 1023;
  if (!Frame_GetStatusBar()) return;
  std::vector<std::string> texts = PlaceTexts(view, active);
  const std::string query = view->lastQuery
                                ? FastString(view->lastQuery->label) + GetDisplayQuery(view->lastQuery->text)
                                : FastString(msg::kQueryLabel);
  // A text set by an extension replaces the query completely. Only this part is shortened.
  texts.push_back(view->extStatusText.value_or(query).substr(0, kMaxText));
  // Comparing first avoids setting the same texts again in each idle pass.
  if (texts != desk::Status_Parts(Frame_GetWindow())) desk::Status_SetParts(Frame_GetWindow(), texts);
}

// Moves the reference and the table of contents to the record that is visible in the text. While
// the text is active and still at the record in `recordAtContentsScroll`, the table of contents
// stays where it is; any other record or active control ends this.
void FollowText(tagTAVVIEW* view, ZWND active) {
  const std::optional<tagTAVID> record = GetVisibleRecordID(view);
  if (!record) return;
  if (TavView_IsCtlVisible(view->window, view->activeTab, view->reference))
    Reference_SetRecordID(view->reference, &*record);
  if (active == view->document && record == view->recordAtContentsScroll) return;
  view->recordAtContentsScroll.reset();
  // The table of contents follows only while the text is active. When the table of contents is
  // active, FollowContents works in the opposite direction, so the two never pull against each
  // other.
  if (active != view->document || !view->preferences.syncContentsToDocument ||
      !TavView_IsCtlVisible(view->window, view->activeTab, view->contents)) {
    return;
  }
  const std::optional<uint32_t> heading = FindRecordOrNearest(view->contentsPage, *record);
  if (heading && *heading != Contents_GetCurrentRecord(view->contents))
    Contents_SetCurrentRecord(view->contents, *heading);
}

void GoToCurrentHeading(const tagTAVVIEW* view) {
  tagTAVID heading;
  if (Tav_GetRecordID(view->contentsPage, Contents_GetCurrentRecord(view->contents), &heading) != TAV_OK)
    return;
  const std::optional<uint32_t> index = FindRecordOrNearest(view->documentPage, heading);
  // The selection is set only if the caret is in another record. Otherwise, each idle pass would
  // move the caret back to the start of the record.
  if (index && *index != Document_GetCaretRecord(view->document))
    Document_SetSelection(view->document, *index, 0, *index, 0);
}

void FollowContents(const tagTAVVIEW* view) {
  if (view->preferences.syncDocumentToContents &&
      TavView_IsCtlVisible(view->window, view->activeTab, view->document))
    GoToCurrentHeading(view);
}

// Shows all records after the user has cleared the last check box in the table of contents. Otherwise, the
// text would be empty.
void ShowTextWithoutChecks(const tagTAVVIEW* view) {
  // The jump to the heading happens only if switching to all records has succeeded, and it doesn't
  // depend on the synchronization preferences.
  if (Document_GetViewRecords(view->document) == DOCUMENT_VIEW_CHECKED &&
      GetCount(view->documentPage).selected == 0 && TavView_ViewRecords(view->window, kViewAllRecords))
    GoToCurrentHeading(view);
}

}  // namespace

// Limits the caret's record to the visible range. With records 10 to 20 visible, a caret in 3
// gives 10, in 15 gives 15, and in 40 gives 20. If the bottom were above the top, the top would
// win.
uint32_t GetVisibleRecord(const tagTAVVIEW* view) {
  const uint32_t caret = Document_GetCaretRecord(view->document);
  return std::max(Document_GetTopVisibleRecord(view->document),
                  std::min(caret, Document_GetBottomVisibleRecord(view->document)));
}

std::optional<tagTAVID> GetVisibleRecordID(const tagTAVVIEW* view) {
  tagTAVID record;
  if (Tav_GetRecordID(view->documentPage, GetVisibleRecord(view), &record) != TAV_OK) return std::nullopt;
  return record;
}

// `side` is dropped, so callers can't tell an exact match from a neighbor.
std::optional<uint32_t> FindRecordOrNearest(tagTAVPAGE* page, const tagTAVID& record) {
  uint32_t index = 0;
  int32_t side = 0;
  if (Tav_FindRecordByID(page, &record, &index, &side) != TAV_OK) return std::nullopt;
  return index;
}

// Updates the display at once, without the other idle work: the text doesn't follow the table of
// contents, and extensions aren't notified. Does nothing for a window without a view or an
// infobase.
void TavView_UpdatePositionDisplay(ZWND window) {
  tagTAVVIEW* view = TavView_GetViewData(window);
  if (!view || !view->infobase) return;
  const ZWND reference = view->reference, active = view->tabs[view->activeTab].activeControl;
  FollowText(view, active);
  UpdateStatusBar(view, active);
  Reference_Idle(reference, 0);
}

bool TavView_UpdateWhenIdle(tagTAVVIEW* view) {
  constexpr uint32_t kLongIdle = 6;  // from this call count on, the document does all its postponed work
  const ZWND window = view->window, reference = view->reference,
             active = view->tabs[view->activeTab].activeControl;
  // The order matters: this step and FollowContents can move the text, so they must run before
  // FollowText and UpdateStatusBar, which read its position.
  ShowTextWithoutChecks(view);
  if (active == view->contents) FollowContents(view);
  FollowText(view, active);
  UpdateStatusBar(view, active);
  if (active == view->document) TavView_UpdateRuler(view);
  // The reference gets its turn only when the document returns false, and extensions are notified
  // only when both do.
  if (Document_Idle(view->document, kLongIdle) || Reference_Idle(reference, 0)) return true;
  ExtMgr_FireIdle(window);
  return false;
}

// Leaves out the status bar, which belongs to the main window and shows the active view. The count
// 0 is below `kLongIdle`, so the document doesn't do all its postponed work here.
bool TavView_UpdateInactiveWhenIdle(tagTAVVIEW* view) {
  FollowText(view, view->tabs[view->activeTab].activeControl);
  return Document_Idle(view->document, 0) || Reference_Idle(view->reference, 0);
}

}  // namespace reader
