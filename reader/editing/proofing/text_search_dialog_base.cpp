/*
 * Keeps a modal dialog usable while a search runs on the same thread. RunSearch sets busy_ and
 * calls the search, which calls AbortProc from time to time; AbortProc processes window events, so
 * a click on Cancel can reach OnCancel and set cancelled_, which AbortProc then returns to the
 * search. Afterwards, RunSearch restores the button, reports errors and moves the dialog away from
 * the text that was found.
 */
#include "reader/editing/proofing/text_search_dialog_base.h"

#include <QWidget>

#include "platform/clock.h"
#include "platform/desk/desktop.h"
#include "platform/desk/loop.h"
#include "platform/desk/qt_interop.h"
#include "platform/desk/window.h"
#include "reader/editing/proofing/proofing.enu.h"
#include "uikit/base/locale_resources.h"
#include "uikit/dialog/wait_cursor_and_drag_outline.h"

namespace reader {
namespace {

using namespace desk;

// Searches that take less than 300 milliseconds end without showing any progress, so the dialog
// doesn't flicker.
constexpr uint64_t kMillisecondsBetweenEvents = 30, kMillisecondsBeforeProgress = 300;
constexpr int kProgress = 240;
// The height of the dialog's title bar, and the distance that the dialog keeps from the selected text, in
// pixels. The distance leaves space for another line of text.
constexpr int32_t kTitleBar = 32, kClearance = 20;

}  // namespace

TextSearchDialogBase::TextSearchDialogBase(uint32_t dialogId, ZWND owner, ZWND document,
                                           std::function<void()> onMoved)
    : CZRDialog(dialogId, owner), document_(document), onMoved_(std::move(onMoved)) {
  Document_GetViewPos(document, &start_);
  Document_TrackPosition(document, &start_);
}

TextSearchDialogBase::~TextSearchDialogBase() {
  // The document was given the address of start_, so it has to forget it before this object is
  // gone.
  Document_TrackPosition(document_, nullptr);
}

void TextSearchDialogBase::OnInitDialog() {
  // GNOME attaches all modal dialogs except tool windows to the middle of their parent window, where they
  // cover the text. But in KDE, the dialog can't be a tool window: KDE hides these while another program is
  // active, and doesn't give them the focus again.
  if (qgetenv("XDG_CURRENT_DESKTOP").contains("GNOME")) Wnd_Widget(Window())->setWindowFlag(Qt::Tool);
}

TextSearchDialogBase::Outcome TextSearchDialogBase::RunSearch(
    const std::function<int32_t(int32_t* found)>& search) {
  Outcome outcome;
  busy_ = true;
  cancelled_ = false;
  // Makes the first call of AbortProc process events immediately.
  nextEventsTime_ = 0;
  startTime_ = platform::GetMonotonicMilliseconds();
  outcome.result = search(&outcome.found);
  busy_ = false;
  // The window can be destroyed by the events that AbortProc processes. Nothing below may use it
  // then, and the caller gets an outcome without a result.
  if (!Window()) return {};
  if (outcome.result == ZRCTRL_NO_DATA) {
    // With the anchor at the caret, no text is selected when the position is restored.
    start_.anchorRecord = start_.caretRecord;
    start_.anchorOffset = start_.caretOffset;
    Document_SetViewPos(document_, &start_);
  }
  if (onMoved_) onMoved_();
  ShowProgress(false);
  if (outcome.result != ZRCTRL_OK && outcome.result != ZRCTRL_NO_DATA) {
    const std::string error = ZrCtrl_GetErrorA();
    if (const uint32_t count = Document_GetReplacements(document_))
      ErrorMessageBox(msg::kReplacedInPart, kIconWarning, {uikit::GetIntegerFormat(count), error});
    else
      ErrorMessageBox("%s", kIconWarning, {error});
  }
  if (outcome.found) MoveDialogOffSelection();
  return outcome;
}

int32_t TextSearchDialogBase::AbortProc(void* dialog) {
  auto* self = static_cast<TextSearchDialogBase*>(dialog);
  // If events were last processed until 1000 ms, the next turn comes at 1030 ms at the earliest.
  // The time is taken after processing them, so slow events don't use up the time for the search.
  if (platform::GetMonotonicMilliseconds() >= self->nextEventsTime_) {
    if (self->closeText_.empty() &&
        platform::GetMonotonicMilliseconds() - self->startTime_ >= kMillisecondsBeforeProgress)
      self->ShowProgress(true);
    Dlg_SetInt(self->Window(), kProgress, static_cast<int>(Document_GetSearchProgress(self->document_)));
    Loop_ProcessWindowEvents(self->Window());
    self->nextEventsTime_ = platform::GetMonotonicMilliseconds() + kMillisecondsBetweenEvents;
  }
  // Any value other than 0 stops the search.
  return self->cancelled_ || !self->Window();
}

void TextSearchDialogBase::ShowProgress(bool isSearching) {
  // closeText_ is only filled while the progress is visible, so it also tells whether there is
  // anything to change.
  if (isSearching == !closeText_.empty()) return;
  const std::string close = std::exchange(closeText_, isSearching ? Dlg_Text(Window(), kIdCancel) : "");
  Dlg_SetText(Window(), kIdCancel, isSearching ? uikit::FastString(msg::kStop) : close);
  Dlg_Show(Window(), kProgress, isSearching);
}

void TextSearchDialogBase::OnCommand(int id, int code) {
  // Events are also processed during a search, so without this check a click could start a second
  // search inside the first.
  if (!busy_) OnIdleCommand(id, code);
}

void TextSearchDialogBase::OnCancel() {
  cancelled_ = true;
  // During a search, Cancel only stops the search and leaves the dialog open.
  if (!busy_) EndDialog(kIdCancel);
}

void TextSearchDialogBase::MoveDialogOffSelection() {
  ZRECT selection;
  if (Document_GetRect(document_, Document_GetAnchorRecord(document_), Document_GetAnchorPos(document_),
                       Document_GetCaretRecord(document_), Document_GetCaretPos(document_),
                       &selection) != ZRCTRL_OK)
    return;
  ZRECT clear = Wnd_ToScreen(document_, selection).Inflated(kClearance, kClearance);
  clear.bottom += kTitleBar;
  const ZRECT rect = Wnd_GetScreenRect(Window()), screen = Desk_WorkAreaOf(Window());
  if (!rect.Intersects(clear)) return;
  // On a screen from 0 to 1000, a selection from 480 to 500 must be kept clear from 460 to 552. A
  // dialog with a height of 400 fits below, at 552. With 460 it doesn't fit, and since there is
  // more space above (460) than below (448), it moves to 0.
  const bool fitsBelow = clear.bottom + rect.Height() <= screen.bottom;
  const bool goesBelow = fitsBelow || screen.bottom - clear.bottom > clear.top - screen.top;
  Wnd_Move(Window(), ZRECT::FromPositionAndSize(
                         {rect.left, goesBelow ? clear.bottom : clear.top - rect.Height()}, rect.Size()));
}

}  // namespace reader
