// Commands for running queries and for moving from hit to hit.
#include "platform/code_page.h"
#include "platform/desk/common_dialogs.h"
#include "platform/desk/menu.h"
#include "platform/desk/window.h"
#include "reader/shell/main_window_api.h"
#include "reader/view/commands/commands.enu.h"
#include "reader/view/commands/query_and_pane_command_handlers.h"
#include "reader/view/file_commands.h"
#include "reader/view/keyboard_input_routing.h"
#include "reader/view/link_navigation.h"
#include "reader/view/resources/view.enu.h"
#include "reader/view/toolbar/query_boxes.h"
#include "reader/view/toolbar/toolbar_controls.h"
#include "reader/view/window/view_window.h"
#include "uikit/base/locale_resources.h"
#include "uikit/error/current_error.h"

namespace reader {
namespace {

using namespace desk;
using uikit::FastString;

// Counted in bytes. A selection of exactly 4095 bytes still runs as a query, one of 4096 is
// refused.
constexpr size_t kMaxSelectionLength = 4095;

// Tells whether a token stands between two words although it brings no text itself. The test from
// TXR_TAB to TXR_PAGE_BREAK is a range, so it relies on the order of these values.
bool SeparatesWords(uint32_t token) {
  constexpr uint32_t kLastOwnToken = 128;
  return token == TXR_RECORD_BREAK || (token >= TXR_TAB && token <= TXR_PAGE_BREAK) || token == TXR_PICTURE ||
         token == TXR_GENERATE || token == TXR_HARD_SPACE || token > kLastOwnToken;
}

// Called once for each token of the selection, with `user` pointing to the string that collects
// the text. For TXR_TEXT, `a` is the address of the characters and `b` their number, so no
// terminating zero is needed. The text isn't cut at the limit: it is left too long, which is how
// TavView_DoQuerySelection recognizes an oversized selection.
int QuerySelectionTxrProc(void* user, uint32_t token, uintptr_t a, uintptr_t b) {
  std::string& text = *static_cast<std::string*>(user);
  if (token == TXR_TEXT) text.append(reinterpret_cast<const char*>(a), b);
  // Without this blank, the last word of one record and the first of the next would merge: "end",
  // a record break and "Next" become "end Next", not "endNext".
  if (SeparatesWords(token)) text += ' ';
  return text.size() <= kMaxSelectionLength;
}

// Replaces characters that would be operators in a query with blanks. Hyphens and asterisks inside words, as
// in "COVID-19", are no operators.
std::string RemoveOperators(std::string text) {
  // The two bounds checks come first because they protect the reads at `at - 1` and `at + 1`. A
  // hyphen or asterisk at either end of the text therefore never counts as inside a word.
  const auto isInWord = [&text](size_t at) {
    return at > 0 && at + 1 < text.size() && platform::IsAlphanumeric(text[at - 1]) &&
           platform::IsAlphanumeric(text[at + 1]);
  };
  // Works from left to right on the changed text. In "a--b" the first hyphen has a hyphen after it
  // and becomes a blank, then the second has a blank before it and becomes one too. Each operator
  // is replaced by one character, so the length and the positions stay valid during the loop.
  for (size_t at = 0; at < text.size(); ++at) {
    const bool isOperator =
        text[at] == '-' || text[at] == '*'
            ? !isInWord(at)
            : std::string_view("\"\x84\x93\x94+%$?").find(text[at]) != std::string_view::npos;
    if (isOperator) text[at] = ' ';
  }
  return text;
}

// Moves in the view's main document, not in the active one, so the callers ask for a view with
// kNeedsNoPopup. If the move fails, the hit list keeps its selection.
bool MoveToPartitionHit(const tagTAVVIEW* view, int32_t (*move)(ZWND document)) {
  const ZWND window = view->window;
  if (!ControlSucceeded(move(view->document))) return false;
  OnSearched(window);
  TavView_SelectCurrentRecordInHitList(window);
  return true;
}

// Moves to the next or previous hit. If the topmost popup has no more hits in this direction, closes it and
// continues in the document below it.
bool MoveToHit(int32_t (*move)(ZWND document)) {
  const ZWND view = TavView_GetActive() ? TavView_GetHwnd() : nullptr;
  // The view is looked up again by its handle on each pass, because a popup has been closed in
  // between. With no active view the handle is null.
  while (TavView_GetViewData(view)) {
    const int32_t result = move(TavView_GetActiveDocumentCtl(view));
    if (result == ZRCTRL_OK) {
      OnSearched(view);
      TavView_SelectCurrentRecordInHitList(view);
      return true;
    }
    // Without a popup there is no document left to fall back on, so the result of this move
    // decides.
    if (!Popup_GetHwnd()) return ControlSucceeded(result);
    // A popup that doesn't close ends the search, and the command still counts as done.
    if (!Popup_Close(Popup_GetHwnd())) break;
  }
  return true;
}

// Mirrors MoveToHit for the enabled state: a hit in the active document is enough, otherwise the
// document below the popup is asked, because moving on would close the popup and continue there.
bool HasHit(int32_t (*inDocument)(ZWND document), bool (*underPopup)(ZWND popup)) {
  const tagTAVVIEW* view = TavView_GetActive();
  return view && (inDocument(view->activeDocument) || (Popup_GetHwnd() && underPopup(Popup_GetHwnd())));
}

// The result points into `name`, so that string must stay alive and unchanged while the dialog
// uses the pointer.
const char* ComponentOrDefault(const std::string& name) {
  return name.empty() ? nullptr : name.c_str();
}

// Copies the view's current query to the dialog if the user has chosen this in the preferences.
void CopyCurrentQueryToDialog(const tagTAVVIEW* view, const tagQUERYDLGA& dialog) {
  if (!TavView_GetShowCurrentQuery(view->window) || !view->lastQuery) return;
  const std::string& text = view->lastQuery->text;
  // The strict comparison leaves room for the terminating zero: a buffer of 100 takes 99
  // characters. A longer query is left out entirely, since a truncated one could mean something
  // else. copy() returns the number of characters copied, which is the index of the terminator.
  if (text.size() < dialog.querySize) dialog.query[text.copy(dialog.query, text.size())] = '\0';
}

// Adds a prefix with the name of the component that interprets the query.
std::string WithComponent(const std::string& text, const std::string& component) {
  // Empty text stays empty instead of turning into a prefix without a query.
  if (text.empty() || component.empty()) return text;
  constexpr size_t kRoomForPrefix = 16;
  std::string whole = text + std::string(component.size() + kRoomForPrefix, '\0');
  // Counts the terminating zero as well. For a text of 10 characters and a component name of 3,
  // this is 11, in a buffer of 29.
  auto length = static_cast<uint32_t>(text.size() + 1);
  Query_InsertQuerySyntaxA(whole.data(), &length, static_cast<uint32_t>(whole.size()), component.c_str());
  // Converting from a C string drops the unused zeros at the end of the buffer.
  return whole.c_str();
}

}  // namespace

// Handles the notifications of the query box. The result is 0 only if an accepted query couldn't
// be run. Other notifications, a missing view and an empty box give 1.
EXECUTE_PROC(TavView_DoQueryTool) {
  const tagTAVVIEW* view = TavView_GetActive();
  if (!view) return 1;
  const ZWND window = view->window;
  if (code == kBoxDroppingDown) QueryTool_UpdateQueryToolEntries();
  if (code == kBoxCancelled) {
    Dlg_SetText(control, kSelf, {});  // the next idle pass shows the view's current query again
    Wnd_SetFocus(window);
  }
  if (code != kBoxAccepted) return 1;
  const Query query = QueryTool_GetQuery(control, view->version);
  if (query.text.empty()) return 1;
  // The focus leaves the box before the query runs, because TavView_DoQueryToolUI doesn't refresh
  // a box that has the focus.
  Wnd_SetFocus(window);
  // Clears earlier errors, so that the check after a failed query doesn't judge an old one.
  uikit::Brevio_SetError({});
  if (TavView_RunQuery(window, query.text, query.type)) return 1;
  Wnd_SetFocus(control);  // so that the user can correct the query and try again
  if (!uikit::Brevio_IsCurrentErrorFault()) {
    QueryTool_ShowQuery(control, window, TavView_GetLastQuery(window).value_or(Query{}));
    Dlg_SelectText(control, kSelf);
  }
  return 0;
}

UPDATE_PROC(TavView_DoQueryToolUI) {
  // While the user is in the box, it isn't refreshed. Otherwise an update would overwrite the text
  // being typed.
  if (control && Wnd_IsWithin(Wnd_GetFocus(), control)) return 1;
  const tagTAVVIEW* view = TavView_GetActive();
  QueryTool_ShowQuery(control, view ? view->window : nullptr,
                      view ? TavView_GetLastQuery(view->window).value_or(Query{}) : Query{});
  return view != nullptr;
}

EXECUTE_PROC(TavView_DoQuerySelection) {
  const tagTAVVIEW* view = TavView_GetActive(kNeedsDocumentFocus);
  if (!view) return 1;
  std::string text;
  const int32_t result = Document_GetSelectionTxr(view->activeDocument, QuerySelectionTxrProc, &text);
  // Tested before `result`, because the callback itself breaks off the reading at this length, and
  // the user should get the specific message.
  if (text.size() > kMaxSelectionLength) return uikit::Brevio_Fail(msg::kSelectionIsTooLong);
  if (!ControlSucceeded(result)) return 0;
  text = RemoveOperators(std::move(text));
  // If the text is all blanks, find_last_not_of returns npos. Adding 1 wraps to 0, so the whole
  // text is erased.
  text.erase(text.find_last_not_of(' ') + 1);
  return TavView_RunQuery(view->window, text, MakeQueryType(view->version >= kCurrentQuerySyntax, true));
}

UPDATE_PROC(TavView_DoQuerySelectionUI) {
  const tagTAVVIEW* view = TavView_GetActive(kNeedsDocumentFocus);
  return view && IsSelectionOK(view);
}

EXECUTE_PROC(TavView_DoNaturalQuery) {
  tagTAVVIEW* view = TavView_GetActive(kNeedsCurrentFormat | kNeedsNoPopup);
  if (!view) return 1;
  tagQUERYDLGA dialog;
  std::string buffer;
  if (!PrepareQueryDialog(view, &dialog, &buffer)) return 0;
  dialog.flags = QUERYDLG_CHECKED_BRANCHES;
  dialog.history = view->naturalHistory.get();
  dialog.component = ComponentOrDefault(view->naturalComponent);
  // Only a natural query is offered again here, whereas the advanced dialog takes over a last
  // query of either type. `&` binds more tightly than `&&`, so the type is read only if there is a
  // last query.
  if (view->lastQuery && view->lastQuery->type & kNaturalQuery) CopyCurrentQueryToDialog(view, dialog);
  const int32_t result = NaturalQuery_DialogExA(view->window, &dialog);
  // Cancelling is no failure, so it must be sorted out before ControlSucceeded judges the result.
  if (result == ZRCTRL_CANCELLED) return 1;
  return ControlSucceeded(result) &&
         ShowDialogQueryResults(view->window, dialog, WithComponent(dialog.query, view->naturalComponent),
                                kNaturalQuery);
}

EXECUTE_PROC(TavView_DoAdvancedQuery) {
  tagTAVVIEW* view = TavView_GetActive(kNeedsNoPopup);
  if (!view) return 1;
  tagQUERYDLGA dialog;
  std::string buffer;
  if (!PrepareQueryDialog(view, &dialog, &buffer)) return 0;
  dialog.history = view->advancedHistory.get();
  dialog.component = ComponentOrDefault(view->advancedComponent);
  CopyCurrentQueryToDialog(view, dialog);
  dialog.width = Frame_GetQueryDialogSize().width;
  dialog.height = Frame_GetQueryDialogSize().height;
  const int32_t result = Query_DialogExA(Frame_GetWindow(), &dialog);
  // Stored before the test for cancelling, so a new dialog size is remembered even if the user
  // runs no query.
  Frame_SetQueryDialogSize({dialog.width, dialog.height});
  if (result == ZRCTRL_CANCELLED) return 1;
  return ControlSucceeded(result) &&
         ShowDialogQueryResults(view->window, dialog, WithComponent(dialog.query, view->advancedComponent),
                                kAdvancedQuery);
}

EXECUTE_PROC(TavView_DoNumberedTemplate) {
  const tagTAVVIEW* view = TavView_GetActive(kNeedsNoPopup);
  return !view || TavView_DoQueryTemplate(view->window, static_cast<int32_t>(command->uCommandID -
                                                                             msg::kCmdFirstNumberedTemplate));
}

UPDATE_PROC(TavView_DoQueryTemplateUI) {
  const tagTAVVIEW* view = TavView_GetActive(kNeedsNoPopup);
  // The subtraction is stored unsigned, so an ID below the first one becomes a huge index and
  // fails the range check, as does a number beyond the last template.
  const size_t index = command->uCommandID - msg::kCmdFirstNumberedTemplate;
  if (!view || index >= view->queryTemplates.size()) return 0;
  ui->SetText(ui, Menu_EscapeText(TavView_GetQueryTemplates(view->window)[index]).c_str());
  return 1;
}

EXECUTE_PROC(TavView_DoQueryTemplateDlg) {
  tagTAVVIEW* view = TavView_GetActive(kNeedsNoPopup | kNeedsWriteable);
  if (!view) return 1;
  if (!QueryTemplateDialog(Frame_GetWindow(), view->infobase.get()))
    return uikit::Brevio_Fail(msg::kCannotShowQueryTemplates);
  // The numbered menu commands use positions in the view's list of templates, so the list must be
  // read again after the user may have renamed or deleted some.
  return TavView_EnumerateQueryTemplates(view);
}

EXECUTE_PROC(TavView_DoClearQuery) {
  const tagTAVVIEW* view = TavView_GetActive();
  if (!view || !view->lastQuery) return 1;
  const ZWND window = view->window;
  // Must be asked before the query is cleared, as OnQueryCleared needs to know the state from
  // before.
  const bool isTypingQuery = IsTypingQuery(window);
  if (!TavView_ClearQuery(window, true)) return 0;
  OnQueryCleared(window, isTypingQuery);
  // Update the query boxes here, because a box that has the focus isn't updated automatically.
  QueryTool_ReplaceTypedText(window);
  return 1;
}

UPDATE_PROC(TavView_DoClearQueryUI) {
  const tagTAVVIEW* view = TavView_GetActive();
  return view && view->lastQuery && !view->lastQuery->text.empty();
}

EXECUTE_PROC(TavView_DoNextHit) {
  return MoveToHit(Document_NextHit);
}

UPDATE_PROC(TavView_DoNextHitUI) {
  return HasHit(Document_IsNextHit, Popup_IsNextHitParent);
}

EXECUTE_PROC(TavView_DoPrevHit) {
  return MoveToHit(Document_PrevHit);
}

UPDATE_PROC(TavView_DoPrevHitUI) {
  return HasHit(Document_IsPrevHit, Popup_IsPrevHitParent);
}

EXECUTE_PROC(TavView_DoNextPartitionHit) {
  const tagTAVVIEW* view = TavView_GetActive(kNeedsNoPopup);
  return !view || MoveToPartitionHit(view, Document_NextPartitionHit);
}

UPDATE_PROC(TavView_DoNextPartitionHitUI) {
  const tagTAVVIEW* view = TavView_GetActive(kNeedsNoPopup);
  return view && Document_IsNextPartitionHit(view->document);
}

EXECUTE_PROC(TavView_DoPrevPartitionHit) {
  const tagTAVVIEW* view = TavView_GetActive(kNeedsNoPopup);
  return !view || MoveToPartitionHit(view, Document_PrevPartitionHit);
}

UPDATE_PROC(TavView_DoPrevPartitionHitUI) {
  const tagTAVVIEW* view = TavView_GetActive(kNeedsNoPopup);
  return view && Document_IsPrevPartitionHit(view->document);
}

EXECUTE_PROC(TavView_DoTavHelp) {
  const tagTAVVIEW* view = TavView_GetActive();
  if (!view || !Popup_CloseAll()) return 1;
  const ZWND window = view->window;
  // Sets the size and zeroes the remaining members, so `hits` is 0 unless the query fills it in.
  tagTAVCOUNT count{sizeof count};
  // A query that runs but finds nothing also leads to the message that there is no help.
  if (TavView_DoQuery(window, FastString(msg::kInfobaseHelpQuery), kAdvancedQuery, true, true, &count) &&
      count.hits > 0)
    return 1;
  Dlg_MessageBox(window, FastString(msg::kNoInfobaseHelp), uikit::Brevio_GetTitle());
  return 1;
}

UPDATE_PROC(TavView_DoTavHelpUI) {
  const tagTAVVIEW* view = TavView_GetActive();
  tagTAVID group;
  // Only the existence of the group matters here. Its ID isn't used.
  return view && Tav_GetGroupIDA(view->infobase.get(), FastString(msg::kInfobaseHelpGroup), &group) == TAV_OK;
}

}  // namespace reader
