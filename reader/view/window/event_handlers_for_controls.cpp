// Handles events from the controls in a view. The user value of each event handler is the view's window.
#include <utility>

#include "controls/contents.h"
#include "controls/hit_list.h"
#include "controls/picture_and_object_pane.h"
#include "controls/reference.h"
#include "controls/ruler.h"
#include "platform/desk/common_dialogs.h"
#include "platform/desk/window.h"
#include "reader/editing/highlighter_pen/highlighter_pen.h"
#include "reader/view/keyboard_input_routing.h"
#include "reader/view/link_navigation.h"
#include "reader/view/window/view_window.h"
#include "uikit/error/current_error.h"

namespace reader {
namespace {

using namespace desk;

// Adapts a handler that takes a view's record to the callback signature of the controls. The user
// value is the window and not the record, because the record dies with the window. It is looked up
// again for each event, and if there is none, the event is answered with 0, as if it were
// unhandled.
template <int32_t (*handle)(tagTAVVIEW* view, uint32_t code, uintptr_t first, uintptr_t second)>
int32_t EventProc(void* user, uint32_t code, uintptr_t first, uintptr_t second) {
  tagTAVVIEW* view = TavView_GetViewData(static_cast<ZWND>(user));
  return view ? handle(view, code, first, second) : 0;
}

void SetRange(tagTAVVIEW::ScrollBar& bar, uintptr_t first, uintptr_t last) {
  // The arguments are unsigned, but the values may be signed. If a control sends -5, the cast to
  // 32 bits restores -5.
  bar.first = static_cast<int32_t>(first);
  bar.last = static_cast<int32_t>(last);
  UpdateScrollBar(bar);
}

void SetPosition(tagTAVVIEW::ScrollBar& bar, uintptr_t position) {
  bar.position = static_cast<int32_t>(position);
  UpdateScrollBar(bar);
}

void Activate(const tagTAVVIEW* view, ZWND control) {
  // Controls may get the focus while the view is still being built. Ignore this, because
  // `activeTab` starts at -1 and there may be no tab yet whose active control could be set.
  if (view->isBuilt) TavView_SetActiveCtl(view->window, view->activeTab, control);
}

// --- The text ---

void OnClick(const tagTAVVIEW* view, const tagDOCUMENTLINKCLICK* link, bool isDoubleClick) {
  // Many users click links twice. The second click then selects a word at the destination, which they would
  // replace when they type.
  static bool wasFollowed = false;
  // Each click clears the flag, so only a double-click that comes directly after a followed single
  // click is swallowed. The flag is shared by all views, so this also works if the link has led to
  // another view.
  if (std::exchange(wasFollowed, false) && isDoubleClick) return CollapseSelectionToCaret(view->document);
  if (!link) return OnTextClicked(view->document);
  // With single-click links on, a single click gives false != true and follows the link, while a
  // double-click gives true != true and doesn't. With the setting off, it is the other way round.
  const bool isFollowed = isDoubleClick != (view->preferences.singleClickLinks != 0);
  OnLinkClicked(view->document, isFollowed);
  wasFollowed = isFollowed && !isDoubleClick;
  // This must come last, because following a link can close the view and destroy its record.
  if (isFollowed) TavView_FollowLink(view->window, *link);
}

// Returns 1 for events that are handled here and 0 for others. Typed text, the cursor and work
// progress have answers of their own.
int32_t DocumentEventProc(tagTAVVIEW* view, uint32_t code, uintptr_t first, uintptr_t second) {
  switch (code) {
    case DOCUMENT_EVENT_SETFOCUS:
      Activate(view, view->document);
      break;
    case DOCUMENT_EVENT_CLICK:
    case DOCUMENT_EVENT_DOUBLECLICK:
      OnClick(view, reinterpret_cast<const tagDOCUMENTLINKCLICK*>(first), code == DOCUMENT_EVENT_DOUBLECLICK);
      break;
    case DOCUMENT_EVENT_VRANGE:
      SetRange(view->scrollBars[kDocumentVBar], first, second);
      break;
    case DOCUMENT_EVENT_HRANGE:
      SetRange(view->scrollBars[kDocumentHBar], first, second);
      break;
    case DOCUMENT_EVENT_VPOSITION:
      SetPosition(view->scrollBars[kDocumentVBar], first);
      break;
    case DOCUMENT_EVENT_HPOSITION:
      SetPosition(view->scrollBars[kDocumentHBar], first);
      break;
    case DOCUMENT_EVENT_HORIGIN:
      // Keeps the ruler aligned with the text when the text scrolls sideways.
      Ruler_HScroll(view->ruler, static_cast<int32_t>(first));
      break;
    case DOCUMENT_EVENT_ZOOM:
      // The user has zoomed the text with the mouse wheel. Apply the zoom to the other panes, too, and
      // remember it for new windows.
      if (const auto zoom = static_cast<int32_t>(first); zoom != view->preferences.zoom)
        TavView_SetZoom(view->window, zoom);
      break;
    case DOCUMENT_EVENT_KEYDOWN:
      TavView_FollowLinkOnCtrlEnter(*reinterpret_cast<tagDOCUMENTKEY*>(first));
      break;
    case DOCUMENT_EVENT_TYPED:
      // The second argument is the length, so the text needn't end with a null character.
      return HandleTypedText(view->window, view->document, {reinterpret_cast<const char*>(first), second});
    case DOCUMENT_EVENT_SELECTED:
      OnTextClicked(view->document);
      // While the pen is on, selecting text is enough to highlight it.
      if (view->penFlags & kPenOn) {
        OnTextAnnotated(view->document);
        HighlightSelection(view->document, view->highlighter.value_or(tagTAVID{}));
      }
      break;
    case DOCUMENT_EVENT_CURSOR:
      // Returning 0 leaves the cursor to the control. The cross appears only over text, and only
      // while the pen is on.
      if (!(view->penFlags & kPenOn) || first != DOCUMENT_CURSOR_TEXT) return 0;
      Wnd_SetCursor(view->document, Cursor::kCross);
      break;
    case DOCUMENT_EVENT_ERROR:
      TavView_ReportDocumentError(view->document, static_cast<int32_t>(first), second != 0);
      break;
    case DOCUMENT_EVENT_WORK:
      // The result is inverted: if the progress function returns true, the control gets 0. The hit
      // list's work event does the same.
      return !TavView_ShowWorkProgress(view->document, static_cast<uint32_t>(first),
                                       static_cast<uint32_t>(second));
    case DOCUMENT_EVENT_HITLINK:
      // Without a link there is nothing to open, but the event still counts as handled.
      if (first)
        TavView_OpenHitPopup(view->window, *reinterpret_cast<const tagDOCUMENTLINKCLICK*>(first),
                             second != 0);
      break;
    default:
      return 0;
  }
  return 1;
}

// --- The other panes ---

// Shows this record in the text pane. If the text pane doesn't contain it, shows all records first. `hit` is
// the number of the hit in the record, starting at 1, or 0 for the start of the record.
void GoToRecord(const tagTAVVIEW* view, tagTAVPAGE* page, uint32_t index, uint32_t hit) {
  tagTAVID id;
  int32_t isMissing = 0;
  // An index is only valid in its own page: the record at position 3 of the hit list may be at
  // position 250 of the text. The record ID identifies it in both, so `index` is converted through
  // the ID and then overwritten with the position in the text.
  if (Tav_GetRecordID(page, index, &id) != TAV_OK) return;
  TavView_ActivateCtl(view->window, view->document);
  // A successful lookup can still report that the page lacks the record, so both results are
  // checked.
  if (Tav_FindRecordByID(view->documentPage, &id, &index, &isMissing) != TAV_OK || isMissing) {
    if (!TavView_ViewRecords(view->window, kViewAllRecords)) return;
    // Look up the position again, because it depends on which records are shown.
    if (Tav_FindRecordByID(view->documentPage, &id, &index, &isMissing) != TAV_OK) return;
  }
  if (hit > 0) {
    Document_GotoRecordHit(view->document, index, hit);
  } else {
    // The start and the end are the same, so this places the caret without selecting anything.
    Document_SetSelection(view->document, index, 0, index, 0);
  }
}

int32_t ContentsEventProc(tagTAVVIEW* view, uint32_t code, uintptr_t first, uintptr_t second) {
  switch (code) {
    case CONTENTS_EVENT_SETFOCUS:
      Activate(view, view->contents);
      break;
    case CONTENTS_EVENT_CLICK:
      view->isSearching = false;
      break;
    case CONTENTS_EVENT_WHEEL:
      view->recordAtContentsScroll = GetVisibleRecordID(view);
      break;
    case CONTENTS_EVENT_KEYDOWN:
      HandleKeyInContents(view, *reinterpret_cast<const uint32_t*>(first));
      break;
    case CONTENTS_EVENT_CHAR:
      // The character is passed through a writable pointer, unlike the key above, so the function
      // can change it.
      HandleCharacterInContents(view, reinterpret_cast<uint32_t*>(first));
      break;
    case CONTENTS_EVENT_ACTIVATE:
      // A heading leads to the start of its record, so no hit is given.
      GoToRecord(view, view->contentsPage, Contents_GetCurrentRecord(view->contents), 0);
      break;
    case CONTENTS_EVENT_VRANGE:
      SetRange(view->scrollBars[kContentsVBar], first, second);
      break;
    case CONTENTS_EVENT_HRANGE:
      SetRange(view->scrollBars[kContentsHBar], first, second);
      break;
    case CONTENTS_EVENT_VPOSITION:
      SetPosition(view->scrollBars[kContentsVBar], first);
      break;
    case CONTENTS_EVENT_HPOSITION:
      SetPosition(view->scrollBars[kContentsHBar], first);
      break;
    default:
      return 0;
  }
  return 1;
}

int32_t HitListEventProc(tagTAVVIEW* view, uint32_t code, uintptr_t first, uintptr_t second) {
  switch (code) {
    case HITLIST_EVENT_SETFOCUS:
      Activate(view, view->hitList);
      break;
    case HITLIST_EVENT_ACTIVATE:
      OnSearched(view->window);
      // Goes to the selected hit within the record. If the current hit is 0, goes to the start of
      // the record.
      GoToRecord(view, view->hitListPage, HitList_GetCurrentRecord(view->hitList),
                 HitList_GetCurrentHit(view->hitList));
      break;
    case HITLIST_EVENT_CHAR:
      HandleCharacterInHitList(reinterpret_cast<uint32_t*>(first));
      break;
    case HITLIST_EVENT_VRANGE:
      SetRange(view->scrollBars[kHitListVBar], first, second);
      break;
    case HITLIST_EVENT_VPOSITION:
      SetPosition(view->scrollBars[kHitListVBar], first);
      break;
    case HITLIST_EVENT_WORK:
      return !TavView_ShowSortProgress(view->hitList, first != 0);
    default:
      return 0;
  }
  return 1;
}

int32_t ReferenceEventProc(tagTAVVIEW* view, uint32_t code, uintptr_t heading, uintptr_t) {
  if (code != REFERENCE_EVENT_DOUBLECLICK) return 0;
  // Unlike GoToRecord, this doesn't switch to all records. If the text pane lacks the heading, the
  // record before it or the first one is used. If the pane is empty, the caret stays where it is
  // and the pane is only activated.
  if (const auto index =
          FindRecordOrNearest(view->documentPage, *reinterpret_cast<const tagTAVID*>(heading))) {
    Document_SetSelection(view->document, *index, 0, *index, 0);
  }
  Activate(view, view->document);
  return 1;
}

// The object pane reports its page size separately from the range and the position. Each of these
// events updates the bar with the other values as last reported, so their order doesn't matter.
void SetPage(tagTAVVIEW::ScrollBar& bar, uintptr_t page) {
  bar.page = static_cast<int32_t>(page);
  UpdateScrollBar(bar);
}

void FollowObjectLink(const tagTAVVIEW* view, const tagOBJLINK& area) {
  // The area is relative to the object pane, but the link needs a place relative to the text pane,
  // so the position is converted through screen coordinates. If the panes start at x = 600 and x =
  // 200 on the screen, an area at x = 10 becomes 610 and then 410. The size stays the same.
  const ZRECT place = Wnd_ToScreen(view->object, area.rect);
  TavView_FollowLink(
      view->window,
      {area.link, ZRECT::FromPositionAndSize(Wnd_FromScreen(view->document, place.TopLeft()), place.Size()),
       DOCUMENT_CLICK_PICTURE});
}

int32_t ObjectEventProc(tagTAVVIEW* view, uint32_t code, uintptr_t first, uintptr_t second) {
  switch (code) {
    case OBJECT_EVENT_SETFOCUS:
      Activate(view, view->object);
      break;
    case OBJECT_EVENT_CLICK:
    case OBJECT_EVENT_ACTIVATE:
      // Without a link, the click only activates the pane. With one, the setting decides which of
      // the two events follows it: the click if single-click links are on, otherwise the
      // activation. The other event does nothing, so a link isn't followed twice if both arrive.
      if (!first)
        Activate(view, view->object);
      else if ((code == OBJECT_EVENT_CLICK) == (view->preferences.singleClickLinks != 0))
        FollowObjectLink(view, *reinterpret_cast<const tagOBJLINK*>(first));
      break;
    case OBJECT_EVENT_HRANGE:
      SetRange(view->scrollBars[kObjectHBar], first, second);
      break;
    case OBJECT_EVENT_HPAGE:
      SetPage(view->scrollBars[kObjectHBar], first);
      break;
    case OBJECT_EVENT_HPOSITION:
      SetPosition(view->scrollBars[kObjectHBar], first);
      break;
    case OBJECT_EVENT_VRANGE:
      SetRange(view->scrollBars[kObjectVBar], first, second);
      break;
    case OBJECT_EVENT_VPAGE:
      SetPage(view->scrollBars[kObjectVBar], first);
      break;
    case OBJECT_EVENT_VPOSITION:
      SetPosition(view->scrollBars[kObjectVBar], first);
      break;
    default:
      return 0;
  }
  return 1;
}

}  // namespace

// Call this when the controls exist, because their handles are read only once here. Events are
// answered with 0 until the view's record can be found through its window.
void TavView_InstallEventProcs(tagTAVVIEW* view) {
  Document_SetEventHandler(view->document, EventProc<DocumentEventProc>, view->window);
  Contents_SetEventHandler(view->contents, EventProc<ContentsEventProc>, view->window);
  HitList_SetEventHandler(view->hitList, EventProc<HitListEventProc>, view->window);
  Reference_SetEventHandler(view->reference, EventProc<ReferenceEventProc>, view->window);
  Object_SetEventHandler(view->object, EventProc<ObjectEventProc>, view->window);
}

}  // namespace reader
