#include "controls/document/window/document_window.h"

#include "common/ascii.h"
#include "common/mul_div.h"
#include "controls/document/window/generated_text.h"
#include "controls/document/window/strings.enu.h"
#include "controls/errors/strings.enu.h"
#include "controls/frame/library.h"
#include "platform/desk/desktop.h"

namespace document {

using namespace desk;

namespace {

constexpr int32_t kDefaultMargin = kPixelsPerInch / 4;
constexpr uint32_t kFirstVersionWithLanguage = 1024;

}  // namespace

void StartDocumentWindow() {
  controls::RegisterControl({.name = kDocumentClass,
                             .procedure = controls::ControlProc<DocumentWindow>,
                             .cursor = Cursor::kText,
                             .unicode = true});
}

DocumentWindow::DocumentWindow(ZWND window)
    : Control(window),
      objects_(std::bind_front(&DocumentWindow::OnObjectNews, this)),
      binding_(
          view_, objects_, [window] { Wnd_Post(window, kCatchUpMessage); },
          [this] { editor_.GetStore().NoteSave(); }) {}

// Nobody waits for the result of a message, so its failure goes to the host.
intptr_t DocumentWindow::Handle(uint32_t message, uintptr_t wparam, intptr_t lparam) {
  try {
    return Dispatch(message, wparam, lparam);
  } catch (...) {
    if (message == WM_CREATE || message == WM_PAINT) throw;
    const int32_t failure = controls::Ctl_SetCaughtError();
    Notify(DOCUMENT_EVENT_ERROR, static_cast<uintptr_t>(failure),
           controls::Ctl_ErrorText() == controls::Ctl_Text(msg::kTextIsReadOnly));
    return 0;
  }
}

intptr_t DocumentWindow::Dispatch(uint32_t message, uintptr_t wparam, intptr_t lparam) {
  const bool canWait = message == WM_SIZE || message == WM_SETFOCUS || message == WM_KILLFOCUS;
  if (isReporting_ && canWait) return Wnd_Post(Window(), message, wparam, lparam), 0;
  switch (message) {
    case WM_CREATE:
      view_.Resize({}, kDefaultMargin);
      SetZoom(0);
      Access_Describe(Window(),
                      [this]() -> std::optional<AccessInfo> {
                        if (isReporting_) return std::nullopt;
                        CatchUp();
                        AccessInfo info = spokenText_.Describe(view_, options_.isReadOnly);
                        info.name = controls::Ctl_Text(msg::kTextWindowName);
                        info.edits = editor_.Edits();
                        return info;
                      },
                      {.moveCaret = [this](int32_t offset) { FollowReader(offset); },
                       .placeOf =
                           [this](int32_t offset) {
                             return isReporting_ ? ZRECT() : spokenText_.PlaceOf(view_, offset);
                           }});
      return 0;
    case WM_DESTROY:
      Access_Describe(Window(), nullptr);
      WriteLastTime();
      binding_.LetGo();
      return 0;
    case WM_SIZE:
      Operate([&] { view_.Resize(SizeOf(lparam), view_.GetViewport().Margin()); });
      return 0;
    case WM_SETFOCUS:
      Notify(DOCUMENT_EVENT_SETFOCUS);
      return 0;
    case WM_KILLFOCUS:
      isKeyDown_ = false;  // its release goes elsewhere
      WriteBack();
      EndLocks();
      Notify(DOCUMENT_EVENT_KILLFOCUS);
      return 0;
    case WM_PAINT:
      Paint(SurfaceOf(wparam), RectOf(lparam));
      return 0;
    case WM_TIMER:
      wparam == kDragTimer ? ScrollDrag() : LayOutSlice();
      return 0;
    case kCatchUpMessage:
      Present();
      return 0;
    case kArrivedMessage:
      SayArrival();
      return 0;
    case kReportMessage:
      ReportFailure();
      return 0;
    case WM_CUT:
      Cut();
      return 0;
    case WM_COPY:
      Copy();
      return 0;
    case WM_PASTE:
      Paste(0, true);
      return 0;
    case WM_CLEAR:
      Delete(1, true);
      return 0;
    case WM_UNDO:
      Edit(Right::kText, &Editor::Undo);
      return 0;
    case EM_CANUNDO:
      return GetEditor().Steps().NextKind() != UndoKind::kNone;
    case WM_GETDLGCODE:
      // In a cell Ctrl+Tab types a tab, since Tab goes to the next.
      return DLGC_WANTALLKEYS | (view_.GetSelection().isInTable && !options_.isReadOnly ? DLGC_WANTTAB : 0);
    case WM_KEYDOWN:
    case WM_KEYUP:
      if (OnKey(message, static_cast<uint32_t>(wparam), lparam)) return 0;
      break;
    case WM_CHAR:
      if (OnCharacter(static_cast<uint32_t>(wparam), std::max<uint32_t>(LowWord(lparam), 1))) return 0;
      break;
    case WM_HSCROLL:
    case WM_VSCROLL:
      Wnd_SetFocus(Window());
      Scroll(message == WM_HSCROLL ? Bar::kHorizontal : Bar::kVertical, LowWord(wparam),
             ScrollPositionOf(wparam));
      return 0;
    case DOCUMENT_WM_HSCROLL:
    case DOCUMENT_WM_VSCROLL:
      ScrollByCode(message == DOCUMENT_WM_HSCROLL ? Bar::kHorizontal : Bar::kVertical, LowWord(wparam));
      return 0;
    case WM_CTLCOLORSCROLLBAR:
      return kPaper;
    case WM_MOUSEWHEEL:
      if (OnWheel(wparam)) return 0;
      break;
    case WM_MOUSEHWHEEL:
      OnSidewaysWheel(wparam);
      return 0;
    case WM_CANCELMODE:
    case WM_CAPTURECHANGED:
      EndDrag();
      return 0;
    default:
      if (message >= WM_MOUSEMOVE && message <= WM_MBUTTONDBLCLK && OnMouse(message, wparam, PointOf(lparam)))
        return 0;
  }
  return Wnd_Default(Window(), message, wparam, lparam);
}

// Screen readers can call this at any time, also while a progress dialog keeps all other input out.
void DocumentWindow::FollowReader(int32_t offset) {
  if (!isReporting_) Operate([&] { spokenText_.MoveCaret(view_, offset); });
}

void DocumentWindow::CatchUp() {
  if (isPainting_ || isReporting_ || !binding_.CanCatchUp()) return;
  // What another window's work has read must not change before that has ended.
  if (binding_.HasNewRecords() && windowsAtWork_ == 0) WriteBack();
  if (!binding_.CatchUp()) return;
  if (!binding_.Infobase()) controls::Wallpaper_Free(&wallpaper_);
}

void DocumentWindow::Operate(const std::function<void()>& work) {
  CatchUp();
  try {
    work();
  } catch (...) {
    Present();
    throw;
  }
  Present();
}

void DocumentWindow::Lead(const std::function<void()>& work) {
  CatchUp();
  // The message comes after the whole command, which may call this several times.
  if (!ledFrom_) {
    ledFrom_ = view_.GetPlace().caretRecord;
    Wnd_Post(Window(), kArrivedMessage);
  }
  Operate(work);
}

void DocumentWindow::SetHost(DOCUMENTEVENTPROC proc, void* user) {
  SetEventHandler(proc, user);
  hasHost_ = proc;
  Notify(DOCUMENT_EVENT_VRANGE, 0, DOCUMENT_SCROLL_RANGE);
  ReportPosition(Bar::kHorizontal);
  Notify(DOCUMENT_EVENT_HRANGE, 0, DOCUMENT_SCROLL_RANGE);
  ReportPosition(Bar::kVertical);
}

void DocumentWindow::GetHost(DOCUMENTEVENTPROC* proc, void** user) const {
  if (proc) *proc = nullptr;
  if (user) *user = nullptr;
  if (hasHost_) GetEventHandler(proc, user);
}

void DocumentWindow::Bind(tagTAV* infobase, tagTAVPAGE* page) {
  infobase ? editor_.GetStore().Flush() : WriteLastTime();
  EndLocks();
  if (infobase != binding_.Infobase()) editor_.GetStore().GetOwnEdits() = {};
  if (binding_.Infobase()) controls::Wallpaper_Free(&wallpaper_);
  binding_.Bind(infobase, page);
  if (!infobase) return;
  controls::Wallpaper_LoadFromProperty(infobase, controls::kDocumentWallpaper, &wallpaper_);
  if (Tav_GetInfobaseVersion(infobase) < kFirstVersionWithLanguage) return;
  controls::Check(uikit::NlsMgr_LoadLanguageModule(infobase, &language_));
  Setting setting = view_.GetTypesetter().GetSetting();
  setting.decimal = language_->GetDecimal();
  view_.Change(setting);
}

void DocumentWindow::SetZoom(int32_t percent) {
  zoom_ = controls::ValidZoom(percent);
  Setting setting = view_.GetTypesetter().GetSetting();
  setting.resolution = common::MulDiv(kPixelsPerInch, zoom_, 100);
  Operate([&] { view_.Change(setting); });
  Notify(DOCUMENT_EVENT_ZOOM, static_cast<uintptr_t>(zoom_));
}

// The opener holds the link, so the record that the host is handed outlasts window and text.
void DocumentWindow::ReportClick(uint32_t code, const std::optional<Opener>& opener, uintptr_t second) {
  if (!Exists()) return;
  if (!opener) return void(Notify(code, 0, second));
  CatchUp();
  const tagTAVLINKA link = opener->link->ToRecord();
  const tagDOCUMENTLINKCLICK click{
      &link, BoundsOf(view_, {opener->record, opener->stretch.from}, {opener->record, opener->stretch.to}),
      opener->isNote ? DOCUMENT_CLICK_NOTE : DOCUMENT_CLICK_LINK};
  Notify(code, reinterpret_cast<uintptr_t>(&click), second);
}

void DocumentWindow::ReportHit(const Opener& opener, Way way) {
  if (!common::EqualIgnoringCase(opener.link->type, "Jump"))
    ReportClick(DOCUMENT_EVENT_HITLINK, opener, way == Way::kForward);
}

std::string DocumentWindow::GeneratedText(uint8_t kind) {
  return GeneratedTextOnScreen(kind);
}

}  // namespace document
