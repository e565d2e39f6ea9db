/*
 * Shows one stored object in a window: loads it through its handler, works out its size and scroll
 * position, paints and prints it, and passes mouse and keyboard input to it. ShowObject, SetZoom,
 * SetFitsWindow and a new window size lead to LayOut, which asks the object for a size, limits the
 * scroll positions and reports them to the host. Painting, scrolling and mouse handling then read
 * the two axes that LayOut has filled. The object's own sizes are in twips, while positions and
 * sizes in the window are in pixels.
 */
#include "controls/object_pane/embedded_object_viewer.h"

#include <algorithm>
#include <utility>

#include "controls/base/library_startup.h"
#include "controls/document/printing/page_printer.h"
#include "controls/object_pane/strings.enu.h"
#include "platform/desk/desktop.h"
#include "platform/desk/drawing.h"
#include "platform/desk/keys.h"
#include "platform/desk/style.h"

namespace controls {
namespace {

using desk::Bar;
using desk::kPixelsPerInch;

constexpr int32_t kTwipsPerInch = 1440;
// A quarter of an inch in twips. It stands in for a length that the handler can't give or gives as
// 0 or less.
constexpr int32_t kDefaultSize = 360;
constexpr int32_t kZoomStep = 10, kMaxZoom = 100000;
constexpr int32_t kPrimaryVerb = 0;

// Both lengths returned are above 0, which FitSize relies on because it divides by them. If
// GetSize fails, both are cleared first, so a half-written result is not used.
ZSIZE GetNaturalSize(CHandlerObject& object) {
  ZSIZE size;
  if (object.GetSize(&size.width, &size.height) != 0) size = {};
  return {size.width > 0 ? size.width : kDefaultSize, size.height > 0 ? size.height : kDefaultSize};
}

void PaintMessage(ZDC surface, const ZRECT& area, std::string_view text) {
  constexpr int32_t kMargin = 6;
  desk::Draw_Label(surface, desk::Font(), area.Inflated(-kMargin, -kMargin), text,
                   desk::Style_Color(desk::SystemColor::kDimText), desk::kWrap | desk::kAlignTop);
}

}  // namespace

void StartObjectWindow() {
  RegisterControl({EmbeddedObjectViewer::kClass, ControlProc<EmbeddedObjectViewer>});
}

// The callback captures nothing, so that it converts to a plain function pointer. It finds its
// pane through the window stored in `user`.
EmbeddedObjectViewer::EmbeddedObjectViewer(ZWND window) : Control(window) {
  client_.user = window;
  client_.proc = [](tagCLIENT* client, uint32_t code, uintptr_t first, uintptr_t second) -> intptr_t {
    CallControl<EmbeddedObjectViewer>(static_cast<ZWND>(client->user), [&](EmbeddedObjectViewer& pane) {
      pane.OnObjectEvent(code, first, second);
    });
    return 0;
  };
}

void EmbeddedObjectViewer::OnObjectEvent(uint32_t code, uintptr_t first, uintptr_t second) {
  if (code == OBJ_CLIENT_CHANGED || code == OBJ_CLIENT_REPAINT) desk::Wnd_Invalidate(Window());
  if (code == OBJ_CLIENT_REPAINT) desk::Wnd_PaintNow(Window());
  const auto* const area = reinterpret_cast<const tagOBJLINK*>(first);
  if ((code != OBJ_CLIENT_LINK_CLICKED && code != OBJ_CLIENT_LINK_DOUBLE_CLICKED) || !area) return;
  // The object reports the link's rectangle relative to itself, and the host expects it relative
  // to the window. The moved copy is a local variable, so the host may use the pointer only until
  // Notify returns.
  const tagOBJLINK clicked{
      area->link, area->rect.Moved(horizontalAxis_.GetObjectStart(), verticalAxis_.GetObjectStart())};
  Notify(code == OBJ_CLIENT_LINK_CLICKED ? OBJECT_EVENT_CLICK : OBJECT_EVENT_ACTIVATE,
         reinterpret_cast<uintptr_t>(&clicked), second);
}

intptr_t EmbeddedObjectViewer::HandleMessage(uint32_t message, uintptr_t wparam, intptr_t lparam) {
  switch (message) {
    case desk::WM_SIZE:
      // The window sizes must be stored before LayOut, which fits the object to them and limits
      // the scroll positions by them.
      horizontalAxis_.windowSize = desk::GetSizeParam(lparam).width;
      verticalAxis_.windowSize = desk::GetSizeParam(lparam).height;
      LayOut();
      return 0;
    case desk::WM_PAINT:
      Paint(desk::GetPaintSurface(wparam));
      return 0;
    case desk::WM_HSCROLL:
    case desk::WM_VSCROLL:
      Scroll(message == desk::WM_HSCROLL ? Bar::kHorizontal : Bar::kVertical, desk::LowWord(wparam),
             desk::GetScrollPosition(wparam));
      return 0;
    case desk::WM_MOUSEWHEEL:
      OnWheel(Bar::kVertical, wparam);
      return 0;
    case desk::WM_MOUSEHWHEEL:
      OnWheel(Bar::kHorizontal, wparam);
      return 0;
    case desk::WM_SETFOCUS:
      Notify(OBJECT_EVENT_SETFOCUS);
      return 0;
    case desk::WM_KILLFOCUS:
      Notify(OBJECT_EVENT_KILLFOCUS);
      return 0;
    case desk::WM_MOUSEMOVE:
      if (!SendMouseToObject(message, wparam, lparam)) desk::Wnd_SetCursor(Window(), desk::Cursor::kArrow);
      return 0;
    case desk::WM_LBUTTONDOWN:
      desk::Wnd_SetFocus(Window());
      isObjectPressed_ = SendMouseToObject(message, wparam, lparam);
      return 0;
    case desk::WM_LBUTTONUP:
      // The host hears of a plain click only if the object handled neither the release nor the
      // press before it.
      if (!SendMouseToObject(message, wparam, lparam) && !std::exchange(isObjectPressed_, false))
        Notify(OBJECT_EVENT_CLICK, 0, wparam);
      return 0;
    case desk::WM_LBUTTONDBLCLK:
      isObjectPressed_ = SendMouseToObject(message, wparam, lparam);
      if (!isObjectPressed_) Notify(OBJECT_EVENT_ACTIVATE, 0, wparam);
      return 0;
    case desk::WM_GETDLGCODE:
      // In a dialog, this keeps arrow keys and characters coming to the pane instead of moving the
      // focus or choosing a button.
      return desk::DLGC_WANTARROWS | desk::DLGC_WANTCHARS;
    case desk::WM_KEYDOWN:
      if (object_ && OnKey(static_cast<uint32_t>(wparam), lparam)) return 0;
      break;
    case desk::WM_CHAR:
      if (object_ && OnChar(static_cast<uint32_t>(wparam))) return 0;
      break;
    default:
      break;
  }
  return desk::Wnd_CallDefault(Window(), message, wparam, lparam);
}

void EmbeddedObjectViewer::Paint(ZDC surface) {
  const ZRECT window = desk::Wnd_GetClientRect(Window()), object = ObjectRect();
  // Without an object ID there is no object either, so the hint is all that gets painted.
  if (infobase_ && id_ == tagTAVID{}) PaintMessage(surface, window, Ctl_Text(msg::kEmptyObjectPane));
  if (!object_) return;
  // Drawings and transparent pictures are made for white paper. On a dark background, they would be
  // unreadable.
  desk::Draw_Fill(surface, object, desk::kWhite);
  if (object_->Paint(surface, object.left, object.top, object, nullptr) == 0) return;
  const std::string reason = object_->GetError();
  // The object may have drawn part of itself before it failed, so the whole window is cleared
  // before the reason is written.
  desk::Draw_Fill(surface, window, desk::Style_Color(desk::SystemColor::kWindow));
  PaintMessage(surface, window, reason);
}

void EmbeddedObjectViewer::ShowObject(tagTAV* infobase, const tagTAVID& id) {
  // Showing the same object again changes nothing, which also keeps the scroll position.
  if (infobase == infobase_ && id == id_) return;
  object_.reset();
  infobase_ = infobase;
  id_ = id;
  horizontalAxis_.position = verticalAxis_.position = 0;

  std::unique_ptr<CHandlerObject> loaded;
  const bool isWanted = infobase && id != tagTAVID{};
  const int32_t code = isWanted ? ObjMgr_LoadObject(&client_, infobase, id, nullptr, &loaded) : ZRCTRL_OK;
  loadFailure_ = code != ZRCTRL_OK ? Ctl_ErrorText() : "";
  object_ = std::move(loaded);
  natural_ = object_ ? GetNaturalSize(*object_) : ZSIZE{};
  // A palette set earlier has to be passed on to the object just loaded, which hasn't received it
  // yet.
  if (palette_) SetPalette(palette_);
  LayOut();
  // The exception comes last, so that after a failed load the pane is already empty, laid out and
  // reported to the host. Print repeats the text from loadFailure_.
  if (code != ZRCTRL_OK) throw common::CException(code, loadFailure_);
}

ZSIZE EmbeddedObjectViewer::NaturalSizeInPixels() const {
  const auto pixels = [](int64_t twips) {
    // Rounds up, so that no part of the object is cut off. At 96 pixels per inch, 1441 twips give
    // 97 pixels, where ScaleSize would give 96. Without an object the result stays 0.
    return static_cast<int32_t>((twips * kPixelsPerInch + kTwipsPerInch - 1) / kTwipsPerInch);
  };
  return {pixels(natural_.width), pixels(natural_.height)};
}

void EmbeddedObjectViewer::SetZoom(int32_t percent) {
  // While the object fits the window, the new zoom is only stored. SetFitsWindow(false) applies it
  // through LayOut.
  if (std::exchange(zoom_, percent) != percent && !fitsWindow_) LayOut();
}

void EmbeddedObjectViewer::SetFitsWindow(bool fits) {
  if (std::exchange(fitsWindow_, fits) != fits) LayOut();
}

void EmbeddedObjectViewer::SetPalette(void* palette) {
  palette_ = palette;
  if (object_) object_->SetPalette(palette);
}

ZRECT EmbeddedObjectViewer::ObjectRect() const {
  return ZRECT::FromPositionAndSize({horizontalAxis_.GetObjectStart(), verticalAxis_.GetObjectStart()},
                                    {horizontalAxis_.objectSize, verticalAxis_.objectSize});
}

ZSIZE EmbeddedObjectViewer::Resize(ZSIZE twips) {
  return object_->SetSize(twips.width, twips.height) == 0 ? twips : natural_;
}

void EmbeddedObjectViewer::LayOut() {
  ZSIZE pixels;
  if (object_) {
    // FitSize takes twips and a room in pixels, and its result is in pixels, so it is converted
    // back to twips. With 2880 by 1440 twips in a window of 300 by 300, it gives 300 by 150
    // pixels, or 4500 by 2250 twips at 96 pixels per inch.
    const ZSIZE wanted =
        fitsWindow_ ? ScaleSize(FitSize(natural_, {horizontalAxis_.windowSize, verticalAxis_.windowSize}),
                                kTwipsPerInch, kPixelsPerInch)
                    : ScaleSize(natural_, zoom_, 100);
    // The pixels come from what Resize returns and not from `wanted`, because an object that
    // rejects the size keeps its natural one.
    pixels = ScaleSize(Resize(wanted), kPixelsPerInch, kTwipsPerInch);
  }
  horizontalAxis_.objectSize = pixels.width;
  verticalAxis_.objectSize = pixels.height;
  // A larger window or a smaller object shortens the range. An object of 500 pixels at position
  // 300 moves back to 100 when the window grows from 200 to 400.
  for (ScrolledAxis* axis : {&horizontalAxis_, &verticalAxis_})
    axis->position = std::min(axis->position, axis->GetMaxPosition());
  desk::Wnd_Invalidate(Window());
  ReportScrolling();
}

void EmbeddedObjectViewer::ReportScrolling() {
  for (const Bar bar : {Bar::kHorizontal, Bar::kVertical}) {
    const ScrolledAxis& axis = GetAxis(bar);
    const bool isVertical = bar == Bar::kVertical;
    // The pane's own bar ends at the last position, while the host's range includes the page. For
    // 500 pixels in a window of 200, the bar ends at 300 and the host hears 499 with a page of
    // 200.
    desk::Wnd_SetScrollRange(Window(), bar, {0, axis.GetMaxPosition(), axis.windowSize});
    Notify(isVertical ? OBJECT_EVENT_VRANGE : OBJECT_EVENT_HRANGE, 0, std::max(axis.objectSize - 1, 0));
    Notify(isVertical ? OBJECT_EVENT_VPAGE : OBJECT_EVENT_HPAGE, axis.windowSize);
    ReportPosition(bar);
  }
}

void EmbeddedObjectViewer::ReportPosition(Bar bar) {
  desk::Wnd_SetScrollPosition(Window(), bar, GetAxis(bar).position);
  Notify(bar == Bar::kVertical ? OBJECT_EVENT_VPOSITION : OBJECT_EVENT_HPOSITION, GetAxis(bar).position);
}

void EmbeddedObjectViewer::Scroll(Bar bar, uint32_t code, int32_t thumb) {
  ScrolledAxis& axis = GetAxis(bar);
  // The shift is the way the picture moves, opposite to the position. Going from position 100 to
  // 124 gives -24, so the picture moves up or left by 24 pixels.
  const int32_t shift = axis.position - axis.GetTargetPosition(code, thumb);
  if (shift == 0) return;
  // The position has to change before the window scrolls, because Paint places the object by it.
  axis.position -= shift;
  desk::Wnd_Scroll(Window(), bar == Bar::kHorizontal ? shift : 0, bar == Bar::kVertical ? shift : 0);
  ReportPosition(bar);
}

void EmbeddedObjectViewer::OnWheel(Bar bar, uintptr_t wparam) {
  const int32_t pixels = wheel_.CountSteps(wparam, desk::Desk_WheelLines() * kObjectLineStep);
  // A positive count moves towards the top on the vertical bar, but to the right on the horizontal
  // one. From position 100, a count of 72 leads to 28 or to 172. Scroll limits the result to the
  // range.
  Scroll(bar, desk::SB_THUMBPOSITION, GetAxis(bar).position + (bar == Bar::kVertical ? -pixels : pixels));
}

bool EmbeddedObjectViewer::OnKey(uint32_t key, intptr_t lparam) {
  const bool withCtrl = desk::Key_IsDown(desk::VK_CONTROL);
  switch (key) {
    case desk::VK_UP:
      Scroll(Bar::kVertical, desk::SB_LINEUP);
      break;
    case desk::VK_DOWN:
      Scroll(Bar::kVertical, desk::SB_LINEDOWN);
      break;
    case desk::VK_PRIOR:
      Scroll(Bar::kVertical, desk::SB_PAGEUP);
      break;
    case desk::VK_NEXT:
      Scroll(Bar::kVertical, desk::SB_PAGEDOWN);
      break;
    case desk::VK_LEFT:
      Scroll(Bar::kHorizontal, withCtrl ? desk::SB_PAGEUP : desk::SB_LINEUP);
      break;
    case desk::VK_RIGHT:
      Scroll(Bar::kHorizontal, withCtrl ? desk::SB_PAGEDOWN : desk::SB_LINEDOWN);
      break;
    case desk::VK_HOME:
      // Home resets the zoom and doesn't scroll, unlike End.
      SetZoom(100);
      break;
    case desk::VK_END:
      // Any position beyond the range is cut to the last one, so the largest number means the end.
      Scroll(withCtrl ? Bar::kVertical : Bar::kHorizontal, desk::SB_THUMBPOSITION, INT32_MAX);
      break;
    case desk::VK_RETURN:
      // This only tells the host. The object's first verb runs in OnChar, when the same key press
      // arrives as a character.
      Notify(OBJECT_EVENT_ACTIVATE, 0, desk::HighWord(lparam));
      break;
    default:
      return false;
  }
  return true;
}

bool EmbeddedObjectViewer::OnChar(uint32_t character) {
  if (character == '\r') {
    ExecuteVerb(kPrimaryVerb);
  } else if (character == '+') {
    // The limit is tested before adding, so a very large zoom set by the host can't overflow. In
    // the other direction, 15 becomes 5, but 10 stays because the zoom must remain above 0.
    if (zoom_ <= kMaxZoom - kZoomStep) SetZoom(zoom_ + kZoomStep);
  } else if (character == '-') {
    if (zoom_ > kZoomStep) SetZoom(zoom_ - kZoomStep);
  } else {
    return false;
  }
  return true;
}

// Passes a mouse message to the object, and returns whether the object has handled it. The local variable
// keeps the object in memory, because a click on a link may show another object or destroy the window.
bool EmbeddedObjectViewer::SendMouseToObject(uint32_t message, uintptr_t keys, intptr_t point) {
  const std::shared_ptr<CHandlerObject> object = object_;
  return object && object->EventHandler(Window(), horizontalAxis_.GetObjectStart(),
                                        verticalAxis_.GetObjectStart(), message, keys, point) != 0;
}

void EmbeddedObjectViewer::CallObject(const std::function<int32_t(CHandlerObject&)>& call) {
  // The copy keeps the object alive until its error text has been read, even if the call makes the
  // host show another object.
  const std::shared_ptr<CHandlerObject> object = object_;
  if (!object) return;
  if (const int32_t code = call(*object)) throw common::CException(code, object->GetError());
}

void EmbeddedObjectViewer::ExecuteVerb(int32_t verb) {
  CallObject([&](CHandlerObject& object) {
    return object.ExecuteVerb(Window(), horizontalAxis_.GetObjectStart(), verticalAxis_.GetObjectStart(),
                              verb);
  });
}

void EmbeddedObjectViewer::Print(ZDC printer, uint32_t pageNumber, PRINTPROGRESSPROC progress, void* user) {
  // The checks go from the general to the particular, so the error names the first thing that is
  // absent. If only the object is absent, loading it failed, and the stored reason is reported.
  if (id_ == tagTAVID{}) Fail(ZRCTRL_FAILED, msg::kNoObjectToPrint);
  if (!infobase_) Fail(ZRCTRL_FAILED, msg::kNoInfobaseToPrintFrom);
  if (!object_) throw common::CException(ZRCTRL_FAILED, loadFailure_);
  document::PagePrinter pages(infobase_, nullptr, printer, margins, pageNumber);
  PrintObject(printer, pages.Start());
  if (!progress || progress(user, 100, 0)) pages.EndPage();
}

void EmbeddedObjectViewer::PrintObject(ZDC printer, const ZRECT& area) {
  ZSIZE size;
  // The size itself is replaced in the next step. The call only makes sure that it is known,
  // because natural_ may hold the default size, which must not be printed.
  if (object_->GetSize(&size.width, &size.height) != 0) Fail(ZRCTRL_FAILED, msg::kUnknownObjectSize);
  const int32_t resolution = desk::Draw_Resolution(printer);
  size = ScaleSize(natural_, resolution, kTwipsPerInch);
  const bool isScaled = fitsWindow_ || size.width > area.Width() || size.height > area.Height();
  const ZSIZE fitted = FitSize(natural_, area.Size());
  // On a printer with 600 dots per inch, 14400 by 7200 twips are 6000 by 3000 dots. In an area of
  // 4800 by 6000 they are fitted to 4800 by 2400 dots, and the object is asked for 11520 by 5760
  // twips.
  const ZSIZE wanted = isScaled ? ScaleSize(fitted, kTwipsPerInch, resolution) : natural_;
  if (Resize(wanted) == wanted && isScaled) size = fitted;

  ZPOINT corner = area.TopLeft();
  // An object that rejected the smaller size may still exceed the area. It then starts at the top
  // left corner, and the clipping cuts off the rest.
  if (size.width <= area.Width() && size.height <= area.Height())
    corner = corner + ZPOINT{(area.Width() - size.width) / 2, (area.Height() - size.height) / 2};
  const desk::SavedState saved(printer);
  desk::Draw_Clip(printer, area);
  const int32_t code =
      object_->Paint(printer, corner.x, corner.y, ZRECT::FromPositionAndSize(corner, size), printer);
  // Resize has given the object its size for paper. This restores the size for the window and must
  // happen before a failure is thrown.
  LayOut();
  if (code != 0) Fail(ZRCTRL_FAILED, msg::kObjectNotPrinted);
}

}  // namespace controls
