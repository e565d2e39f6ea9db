/*
 * Receives the window's messages and passes them to the view, the editor and the infobase
 * connection. `HandleMessage` turns exceptions from `Dispatch` into error events for the host.
 * Work on the view runs inside `UpdateView`, which first applies pending changes from the infobase
 * and afterward updates the window and the host, even if the work throws. While `isReporting_` is
 * set, the view may be half changed, so size and focus messages are posted again and pending
 * changes wait.
 */
#include "controls/document/window/document_window.h"

#include "common/ascii_case.h"
#include "common/mul_div.h"
#include "controls/base/library_startup.h"
#include "controls/document/window/page_number_and_date_fields.h"
#include "controls/document/window/strings.enu.h"
#include "controls/errors/strings.enu.h"
#include "platform/desk/desktop.h"

namespace document {

using namespace desk;

namespace {

// A quarter of an inch at 100% zoom.
constexpr int32_t kDefaultMargin = kPixelsPerInch / 4;
// Infobases with a lower version are shown without loading a language module.
constexpr uint32_t kFirstVersionWithLanguage = 1024;

}  // namespace

void StartDocumentWindow() {
  controls::RegisterControl({.name = kDocumentClass,
                             .procedure = controls::ControlProc<DocumentWindow>,
                             .cursor = Cursor::kText,
                             .wantsUnicode = true});
}

// The first callback only posts a message, because the news can arrive in the middle of another
// call to the infobase. The other two use `editor_`, which is constructed after `binding_` and
// destroyed before it, so they must not run outside that span. WM_DESTROY therefore unbinds while
// the editor still exists.
DocumentWindow::DocumentWindow(ZWND window)
    : Control(window),
      objects_(std::bind_front(&DocumentWindow::OnObjectEvent, this)),
      binding_(
          view_, objects_, [window] { Wnd_Post(window, kApplyChangesMessage); },
          [this] { editor_.GetRecordWriter().UpdateAfterSave(); },
          [this](const tagTAVID& id) {
            editor_.GetRecordWriter().GetVersionTracker().MarkEditOutdated(id);
          }) {}

// Reports failures to the host, because the senders of messages don't check their results.
intptr_t DocumentWindow::HandleMessage(uint32_t message, uintptr_t wparam, intptr_t lparam) {
  try {
    return Dispatch(message, wparam, lparam);
  } catch (...) {
    // Returning 0 for WM_CREATE would mean success, and the window would be created half set up.
    // So these two failures go to the caller instead of the host.
    if (message == WM_CREATE || message == WM_PAINT) throw;
    const int32_t failure = controls::Ctl_SetCaughtError();
    // The last argument is 1 if the error is that the text is read-only, so the host can tell this
    // case from others.
    Notify(DOCUMENT_EVENT_ERROR, static_cast<uintptr_t>(failure),
           controls::Ctl_ErrorText() == controls::Ctl_Text(msg::kTextIsReadOnly));
    return 0;
  }
}

intptr_t DocumentWindow::Dispatch(uint32_t message, uintptr_t wparam, intptr_t lparam) {
  const bool canWait = message == WM_SIZE || message == WM_SETFOCUS || message == WM_KILLFOCUS;
  // These handlers would change the view or write records, so they wait in the message queue. If
  // the host is still reporting when the message comes back, it is posted once more.
  if (isReporting_ && canWait) return Wnd_Post(Window(), message, wparam, lparam), 0;
  switch (message) {
    case WM_CREATE:
      view_.Resize({}, kDefaultMargin);
      // `zoom_` starts at 0, which is no usable scale. This call stores the normalized value and
      // gives the typesetter its resolution.
      SetZoom(0);
      Access_SetDescriber(Window(),
                          [this]() -> std::optional<AccessInfo> {
                            if (isReporting_) return std::nullopt;
                            ApplyPendingChanges();
                            AccessInfo info = spokenText_.DescribeText(view_, options_.isReadOnly);
                            info.name = controls::Ctl_Text(msg::kTextWindowName);
                            info.editCount = editor_.EditCount();
                            return info;
                          },
                          {.moveCaretTo = [this](int32_t offset) { MoveCaretForReader(offset); },
                           .getCharacterRect =
                               [this](int32_t offset) {
                                 return isReporting_ ? ZRECT() : spokenText_.GetCharacterRect(view_, offset);
                               }});
      return 0;
    case WM_DESTROY:
      // The order of these steps matters. Screen readers are cut off first, because their
      // callbacks use the view. Records are written while the infobase is still bound, and only
      // written records can give up their locks. Moved texts are returned last, when this window's
      // locks no longer stand in the way of the windows that receive them.
      Access_SetDescriber(Window(), nullptr);
      WriteBeforeUnloading();
      ReleaseLocks();
      binding_.Unbind();
      ReturnMovedTexts();
      return 0;
    case WM_SIZE:
      UpdateView([&] { view_.Resize(GetSizeParam(lparam), view_.GetViewport().Margin()); });
      return 0;
    case WM_SETFOCUS:
      Notify(DOCUMENT_EVENT_SETFOCUS);
      return 0;
    case WM_KILLFOCUS:
      isKeyDown_ = false;  // the other window will receive the key's release
      // Writing comes first, because `ReleaseLocks` only releases records that have been written.
      WriteChangedRecords();
      ReleaseLocks();
      Notify(DOCUMENT_EVENT_KILLFOCUS);
      return 0;
    case WM_PAINT:
      Paint(GetPaintSurface(wparam), GetPaintRect(lparam));
      return 0;
    case WM_TIMER:
      wparam == kDragTimer ? ScrollDrag() : LayOutInIdle();
      return 0;
    case kApplyChangesMessage:
      UpdateWindowAndHost();
      return 0;
    case kAnnounceCaretMessage:
      AnnounceCaretLocation();
      return 0;
    case kReportFailureMessage:
      ReportFailure();
      return 0;
    case WM_CUT:
      CutToClipboard();
      return 0;
    case WM_COPY:
      Copy();
      return 0;
    case WM_PASTE:
      // Format 0 stands for the best text format that is on the clipboard.
      PasteFromClipboard(0, true);
      return 0;
    case WM_CLEAR:
      Delete(1, true);
      return 0;
    case WM_UNDO:
      Edit(Right::kText, &Editor::Undo);
      return 0;
    case EM_CANUNDO:
      return GetEditor().GetUndoSteps().GetUndoKind() != UndoKind::kNone;
    case WM_GETDLGCODE:
      // In a table, the window needs the Tab key: Tab moves to the next cell, and Ctrl+Tab inserts a tab.
      return DLGC_WANTALLKEYS | (view_.GetSelection().isInTable && !options_.isReadOnly ? DLGC_WANTTAB : 0);
    case WM_KEYDOWN:
    case WM_KEYUP:
      // A key that isn't handled goes on to the default procedure below the switch.
      if (OnKey(message, static_cast<uint32_t>(wparam), lparam)) return 0;
      break;
    case WM_CHAR:
      // The low word is the repeat count. A program that sends the message with `lparam` 0 still
      // gets one character.
      if (OnCharacter(static_cast<uint32_t>(wparam), std::max<uint32_t>(LowWord(lparam), 1))) return 0;
      break;
    case WM_HSCROLL:
    case WM_VSCROLL:
      Wnd_SetFocus(Window());
      Scroll(message == WM_HSCROLL ? Bar::kHorizontal : Bar::kVertical, LowWord(wparam),
             GetScrollPosition(wparam));
      return 0;
    case DOCUMENT_WM_HSCROLL:
    case DOCUMENT_WM_VSCROLL:
      // Unlike the standard scroll messages, these neither take the focus nor carry a scroll
      // position.
      ScrollByCommand(message == DOCUMENT_WM_HSCROLL ? Bar::kHorizontal : Bar::kVertical, LowWord(wparam));
      return 0;
    case WM_CTLCOLORSCROLLBAR:
      return kPaperColor;
    case WM_MOUSEWHEEL:
      if (OnWheel(wparam)) return 0;
      break;
    case WM_MOUSEHWHEEL:
      OnHorizontalWheel(wparam);
      return 0;
    case WM_CANCELMODE:
    case WM_CAPTURECHANGED:
      EndDrag();
      return 0;
    default:
      // The wheel messages have their own cases above, so this range covers only movement and the
      // buttons.
      if (message >= WM_MOUSEMOVE && message <= WM_MBUTTONDBLCLK &&
          OnMouse(message, wparam, GetPointParam(lparam)))
        return 0;
  }
  return Wnd_CallDefault(Window(), message, wparam, lparam);
}

// Screen readers can call this at any time, even while the host shows a progress dialog that blocks all other
// input.
void DocumentWindow::MoveCaretForReader(int32_t offset) {
  // This uses `UpdateView` rather than `Navigate`, so no announcement is posted for a move that
  // the screen reader made itself.
  if (!isReporting_) UpdateView([&] { spokenText_.MoveCaret(view_, offset); });
}

void DocumentWindow::ApplyPendingChanges() {
  // Returning here loses nothing: the news stays in `binding_` until a later call can apply it.
  // Callers must therefore not assume that the view is current after this call.
  if (isPainting_ || isReporting_ || !binding_.CanApplyPendingChanges()) return;
  // If any window is running a long command, don't write records now, because the command may already have
  // read them, and relies on their text.
  if (binding_.HasNewRecords() && windowsAtWork_ == 0) WriteChangedRecords();
  if (!binding_.ApplyPendingChanges()) return;
  // The wallpaper was loaded from the infobase, so it goes when the infobase has been closed or
  // unbound.
  if (!binding_.Infobase()) controls::Wallpaper_Free(&wallpaper_);
}

void DocumentWindow::UpdateView(const std::function<void()>& work) {
  ApplyPendingChanges();
  try {
    work();
  } catch (...) {
    // `work` may have changed part of the view before it failed, and the window and the host must
    // match what is there now.
    UpdateWindowAndHost();
    throw;
  }
  UpdateWindowAndHost();
}

void DocumentWindow::Navigate(const std::function<void()>& work) {
  ApplyPendingChanges();
  // A command may call this function several times. The posted message arrives after the whole command, so
  // screen readers announce only the final position.
  if (!navigationStart_) {
    // If a command moves from record A to B and then to C, this stays A and one message is posted.
    // Pending changes have been applied above, so the caret's record is a current one.
    navigationStart_ = view_.GetViewPosition().caretRecord;
    Wnd_Post(Window(), kAnnounceCaretMessage);
  }
  UpdateView(work);
}

void DocumentWindow::SetHost(DOCUMENTEVENTPROC proc, void* user) {
  SetEventHandler(proc, user);
  hasHost_ = proc;
  Notify(DOCUMENT_EVENT_VRANGE, 0, DOCUMENT_SCROLL_RANGE);
  ReportScrollPosition(Bar::kHorizontal);
  Notify(DOCUMENT_EVENT_HRANGE, 0, DOCUMENT_SCROLL_RANGE);
  ReportScrollPosition(Bar::kVertical);
}

void DocumentWindow::GetHost(DOCUMENTEVENTPROC* proc, void** user) const {
  // Both pointers are optional. They are cleared first, so that a caller gets null if no host has
  // been set.
  if (proc) *proc = nullptr;
  if (user) *user = nullptr;
  if (hasHost_) GetEventHandler(proc, user);
}

void DocumentWindow::Bind(tagTAV* infobase, tagTAVPAGE* page) {
  if (infobase)
    editor_.GetRecordWriter().Flush();
  else
    WriteBeforeUnloading();
  ReleaseLocks();
  // The tracked versions belong to one infobase. They are kept if only the page changes, and must
  // be dropped before records of another infobase are read.
  if (infobase != binding_.Infobase()) editor_.GetRecordWriter().GetVersionTracker() = {};
  // This looks at the old infobase, so it must come before `binding_.Bind`, and the old wallpaper
  // must be gone before the next one is loaded into the same member.
  if (binding_.Infobase()) controls::Wallpaper_Free(&wallpaper_);
  binding_.Bind(infobase, page);
  if (!infobase) return;
  controls::Wallpaper_LoadFromProperty(infobase, controls::kDocumentWallpaper, &wallpaper_);
  if (Tav_GetInfobaseVersion(infobase) < kFirstVersionWithLanguage) return;
  // A failure here is thrown when the page is already shown, so the window remains bound and
  // usable, without the new language settings.
  controls::Check(uikit::NlsMgr_LoadLanguageModule(infobase, &language_));
  // The settings are fetched only now because binding changes them too. A copy from before
  // `binding_.Bind` would bring back the old ones.
  LayoutSettings setting = view_.GetTypesetter().GetSettings();
  setting.decimal = language_->GetDecimal();
  view_.ApplySettings(setting);
}

void DocumentWindow::SetZoom(int32_t percent) {
  zoom_ = controls::NormalizeZoom(percent);
  LayoutSettings setting = view_.GetTypesetter().GetSettings();
  // A zoom of 200, for example, doubles the resolution, so the text is laid out twice as large.
  setting.resolution = common::MulDiv(kPixelsPerInch, zoom_, 100);
  UpdateView([&] { view_.ApplySettings(setting); });
  // The host is told the normalized zoom, which can differ from the one it asked for.
  Notify(DOCUMENT_EVENT_ZOOM, static_cast<uintptr_t>(zoom_));
}

// `occurrence` keeps the link in memory. So the structure that the host receives stays valid even if the host
// destroys the window or changes the text.
void DocumentWindow::ReportClick(uint32_t eventCode, const std::optional<LinkOccurrence>& occurrence,
                                 uintptr_t second) {
  if (!Exists()) return;
  // A click that hit no link is still reported, with 0 in place of the structure.
  if (!occurrence) return void(Notify(eventCode, 0, second));
  // The bounds below are calculated from the view, so it has to be current. `link` and `click` are
  // local, so the host may use them only during the call.
  ApplyPendingChanges();
  const tagTAVLINKA link = occurrence->link->ToApiStruct();
  const tagDOCUMENTLINKCLICK click{&link,
                                   GetRangeBounds(view_, {occurrence->record, occurrence->stretch.from},
                                                  {occurrence->record, occurrence->stretch.to}),
                                   occurrence->isNote ? DOCUMENT_CLICK_NOTE : DOCUMENT_CLICK_LINK};
  Notify(eventCode, reinterpret_cast<uintptr_t>(&click), second);
}

void DocumentWindow::ReportHitInPopupText(const LinkOccurrence& link, MoveDirection direction) {
  // The comparison ignores case, so "JUMP" is left out as well. The host receives 1 as the second
  // value when the search moves forward, otherwise 0.
  if (!common::EqualIgnoringAsciiCase(link.link->type, "Jump"))
    ReportClick(DOCUMENT_EVENT_HITLINK, link, direction == MoveDirection::kForward);
}

std::string DocumentWindow::GetGeneratedText(uint8_t kind) {
  return GetFieldPlaceholder(kind);
}

}  // namespace document
