// Scroll bars and mouse wheel of the document window. With several records, the vertical scroll position is
// the index of the top record. With only one record, it is the distance from the top of the record to the top
// of the view.
#include "controls/document/window/document_window.h"
#include "platform/desk/desktop.h"

namespace document {

using namespace desk;

namespace {

constexpr int32_t kLinesPerInch = 4;
constexpr int32_t kZoomPerNotch = 10;

// Returns value * factor / divisor, rounded to the nearest integer. The arguments must not be negative.
int64_t ScaleRounded(int64_t value, int64_t factor, int64_t divisor) {
  divisor = std::max<int64_t>(divisor, 1);
  return (value * factor + divisor / 2) / divisor;
}

int32_t ToScrollPosition(int64_t value, int64_t whole) {
  return static_cast<int32_t>(
      std::min<int64_t>(ScaleRounded(value, DOCUMENT_SCROLL_RANGE, whole), DOCUMENT_SCROLL_RANGE));
}

}  // namespace

int32_t DocumentWindow::VerticalPosition() {
  const uint32_t count = view_.Records().Count();
  if (count > 1) return ToScrollPosition(view_.GetViewport().TopRecord(), count - 1);
  return ToScrollPosition(view_.GetViewport().DistanceIntoTopRecord(),
                          view_.Records().GetLayout(0).EstimatedHeight() - 1);
}

int32_t DocumentWindow::HorizontalPosition() {
  return ToScrollPosition(view_.GetViewport().HorizontalOrigin(), view_.GetViewport().HorizontalRange());
}

// If there is only one record, the vertical scroll bar ends at the last possible position of the view, and
// the size of its thumb shows how much of the record is in view.
void DocumentWindow::SetOwnScrollBars() {
  const uint32_t style = Wnd_GetStyle(Window());
  const Viewport& viewport = view_.GetViewport();
  if (style & WS_HSCROLL) {
    const int32_t page = ToScrollPosition(viewport.Size().width, viewport.HorizontalRange());
    Wnd_SetScrollRange(Window(), Bar::kHorizontal, {0, DOCUMENT_SCROLL_RANGE, page});
    Wnd_SetScrollPosition(Window(), Bar::kHorizontal, HorizontalPosition());
  }
  if (style & WS_VSCROLL) {
    ScrollRange range{0, DOCUMENT_SCROLL_RANGE};
    if (view_.Records().Count() == 1) {
      const int64_t height = view_.Records().GetLayout(0).EstimatedHeight();
      range.last = ToScrollPosition(std::max<int64_t>(height - viewport.Size().height, 0), height - 1);
      range.page = ToScrollPosition(viewport.Size().height, height - 1);
    }
    Wnd_SetScrollRange(Window(), Bar::kVertical, range);
    Wnd_SetScrollPosition(Window(), Bar::kVertical, VerticalPosition());
  }
}

void DocumentWindow::ReportScrollPosition(Bar bar) {
  if (!Exists()) return;
  ApplyPendingChanges();
  const Viewport& viewport = view_.GetViewport();
  if (bar == Bar::kVertical) {
    Notify(DOCUMENT_EVENT_VPOSITION, static_cast<uintptr_t>(VerticalPosition()));
    Notify(DOCUMENT_EVENT_VORIGIN, static_cast<uintptr_t>(viewport.VerticalOrigin()));
  } else {
    Notify(DOCUMENT_EVENT_HPOSITION, static_cast<uintptr_t>(HorizontalPosition()));
    Notify(DOCUMENT_EVENT_HORIGIN, static_cast<uintptr_t>(viewport.HorizontalOrigin()));
  }
}

void DocumentWindow::Scroll(Bar bar, uint32_t code, int32_t position) {
  if (code != SB_THUMBPOSITION && code != SB_THUMBTRACK)
    return Wnd_Post(Window(), bar == Bar::kVertical ? DOCUMENT_WM_VSCROLL : DOCUMENT_WM_HSCROLL, code);
  const auto shareOf = [position](int64_t whole) {
    return ScaleRounded(std::clamp(position, 0, DOCUMENT_SCROLL_RANGE), whole, DOCUMENT_SCROLL_RANGE);
  };
  UpdateView([&] {
    Viewport& viewport = view_.GetViewport();
    const uint32_t count = view_.Records().Count();
    if (bar == Bar::kHorizontal) return viewport.MoveLeftTo(shareOf(viewport.HorizontalRange()));
    if (count > 1) return viewport.MoveTo(static_cast<uint32_t>(shareOf(count - 1)), 0);
    viewport.MoveTo(0, shareOf(view_.Records().GetLayout(0).Height() - 1));
  });
}

void DocumentWindow::ScrollByCommand(Bar bar, uint32_t code) {
  if (code > SB_PAGEDOWN) return;
  Viewport& viewport = view_.GetViewport();
  const bool isVertical = bar == Bar::kVertical;
  int64_t step = Resolution() / kLinesPerInch;
  if (code >= SB_PAGEUP)
    step = GetPageScrollDistance(isVertical ? viewport.Size().height : viewport.Size().width);
  if (code == SB_LINEUP || code == SB_PAGEUP) step = -step;
  UpdateView([&] {
    if (isVertical && code >= SB_PAGEUP) return viewport.ScrollByPage(step);
    return viewport.ScrollBy(isVertical ? 0 : step, isVertical ? step : 0);
  });
}

int32_t DocumentWindow::WheelStep(int32_t extent) {
  const int32_t lines = Desk_WheelLines();
  return static_cast<int32_t>(lines < 0 ? GetPageScrollDistance(extent)
                                        : lines * Resolution() / kLinesPerInch);
}

bool DocumentWindow::OnWheel(uintptr_t wparam) {
  if (wparam & MK_CONTROL) {
    // A zoom of 0 would select the default zoom.
    if (const int32_t change = zoomWheel_.CountSteps(wparam, kZoomPerNotch))
      SetZoom(std::max(zoom_ + change, 1));
    return true;
  }
  if (wparam & MK_SHIFT) return false;
  Viewport& viewport = view_.GetViewport();
  const int32_t notch = WheelStep(viewport.Size().height);
  UpdateView([&] { viewport.ScrollBy(0, -scrollWheel_.CountSteps(wparam, notch)); });
  return true;
}

// Scrolls horizontally, but never beyond the right end of the text. On a touchpad, vertical gestures are
// hardly ever exactly vertical, and would otherwise move the text out of view.
void DocumentWindow::OnHorizontalWheel(uintptr_t wparam) {
  Viewport& viewport = view_.GetViewport();
  const int64_t step = horizontalWheel_.CountSteps(wparam, WheelStep(viewport.Size().width));
  UpdateView([&] { viewport.ScrollBy(std::min(step, viewport.HiddenWidthAtRight()), 0); });
}

}  // namespace document
