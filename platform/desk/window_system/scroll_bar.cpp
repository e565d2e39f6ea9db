/*
 * Turns what the user does with a scroll bar into WM_VSCROLL or WM_HSCROLL messages and leaves the
 * actual movement to the window that receives them. The receiver answers by calling
 * `Wnd_SetScrollPosition`, which records the new place in `position_`. The bar then returns its
 * slider to `position_`, so a message that is ignored moves nothing. The `Wnd_` functions reach a
 * bar through `FindBar`, either as part of a framed window or as a window of its own.
 */
#include "platform/desk/window_system/scroll_bar.h"

#include <QApplication>
#include <QPainter>
#include <QWheelEvent>

#include "platform/desk/window_system/qt_application.h"
#include "platform/desk/window_system/widget_for_custom_windows.h"
#include "platform/desk/window_system/window_handles.h"

namespace desk {
namespace {

// If the window isn't framed, it must itself be the scroll bar, and `bar` is ignored. Returns null
// if it is neither, so callers have to check.
ScrollBar* FindBar(ZWND window, Bar bar) {
  const auto* framed = Wnd_GetWidgetAs<FramedWidget>(window);
  return framed ? framed->GetBar(bar) : Wnd_GetWidgetAs<ScrollBar>(window);
}

}  // namespace

ScrollBar::ScrollBar(Qt::Orientation orientation, QWidget* parent) : QScrollBar(orientation, parent) {
  // Must be connected before `setRange`: a new Qt scroll bar has the range 0 to 99, so the change
  // to an empty range emits this signal and the bar starts out disabled.
  connect(this, &QScrollBar::rangeChanged, this, [this](int first, int last) { setEnabled(first < last); });
  setRange(0, 0);
  setContextMenuPolicy(Qt::PreventContextMenu);
  connect(this, &QScrollBar::actionTriggered, this, &ScrollBar::OnAction);
  connect(this, &QScrollBar::sliderReleased, this, [this] {
    SendScrollMessage(SB_THUMBPOSITION, sliderPosition());
    setValue(position_);
  });
}

void ScrollBar::SetPosition(int position) {
  position_ = position;
  // During a drag, the slider stays under the mouse pointer. The recorded position is applied when
  // the user releases it.
  if (!isSliderDown()) setValue(position);
}

void ScrollBar::OnAction(int action) {
  static const std::map<int, uint32_t> kCodes = {
      {SliderSingleStepSub, SB_LINEUP}, {SliderSingleStepAdd, SB_LINEDOWN}, {SliderPageStepSub, SB_PAGEUP},
      {SliderPageStepAdd, SB_PAGEDOWN}, {SliderToMinimum, SB_TOP},          {SliderToMaximum, SB_BOTTOM}};
  if (action == SliderMove)
    SendScrollMessage(isSliderDown() ? SB_THUMBTRACK : SB_THUMBPOSITION, sliderPosition());
  else if (kCodes.contains(action))
    SendScrollMessage(kCodes.at(action), 0);
  // Qt emits `actionTriggered` after moving the slider but before changing the value, so resetting
  // the slider here cancels Qt's own movement.
  if (!isSliderDown()) setSliderPosition(position_);
}

void ScrollBar::SendScrollMessage(uint32_t code, int position) {
  const uint32_t message = orientation() == Qt::Vertical ? WM_VSCROLL : WM_HSCROLL;
  if (const auto* framed = dynamic_cast<FramedWidget*>(parentWidget())) {
    Wnd_Send(framed->Client()->Handle(), message, MakeScrollParam(code, position));
  } else {
    // A separate bar passes its own handle along, so that the parent can tell several bars apart.
    const ZWND bar = Wnd_FromWidget(this);
    Wnd_Send(Wnd_GetParent(bar), message, MakeScrollParam(code, position), reinterpret_cast<intptr_t>(bar));
  }
}

// If there is nothing to scroll, only fills the background, because a thumb and arrows would suggest that the
// user can scroll.
void ScrollBar::paintEvent(QPaintEvent* event) {
  if (minimum() < maximum()) return QScrollBar::paintEvent(event);
  const auto* framed = dynamic_cast<FramedWidget*>(parentWidget());
  const auto background =
      framed ? static_cast<ZCOLOR>(Wnd_Send(framed->Client()->Handle(), WM_CTLCOLORSCROLLBAR)) : 0;
  QPainter(this).fillRect(
      event->rect(), background ? ToQColor(background) : palette().color(QPalette::Active, QPalette::Base));
}

void ScrollBar::wheelEvent(QWheelEvent* event) {
  // Collects movements that are too small for a whole line. At 3 lines per notch, a third of a
  // notch sends one message, and anything less is kept for the next event.
  wheelRemainder_ += (event->angleDelta().x() + event->angleDelta().y()) * QApplication::wheelScrollLines();
  const int lines = wheelRemainder_ / kWheelNotch;
  wheelRemainder_ %= kWheelNotch;
  for (int line = 0; line < std::abs(lines); ++line)
    SendScrollMessage(lines > 0 ? SB_LINEUP : SB_LINEDOWN, 0);
}

void ScrollBar::mouseReleaseEvent(QMouseEvent* event) {
  QScrollBar::mouseReleaseEvent(event);
  // Comes after the base class has handled the release, because that sends SB_THUMBPOSITION at the
  // end of a drag, and SB_ENDSCROLL must be last.
  SendScrollMessage(SB_ENDSCROLL, 0);
}

void RegisterScrollBarClass() {
  Wnd_RegisterWidgetClass(kScrollBarClass, [](QWidget* parent, uint32_t style) {
    return new ScrollBar(style & SBS_VERT ? Qt::Vertical : Qt::Horizontal, parent);
  });
}

void Wnd_SetScrollRange(ZWND window, Bar bar, const ScrollRange& range) {
  ScrollBar* widget = FindBar(window, bar);
  if (!widget) return;
  widget->setRange(range.first, range.last);
  widget->setPageStep(range.page);
  // `Position` clamps to the new range, so this stores a valid position again: if the range
  // shrinks to 0 to 50, a position of 80 becomes 50.
  widget->SetPosition(widget->Position());
}

ScrollRange Wnd_GetScrollRange(ZWND window, Bar bar) {
  const ScrollBar* widget = FindBar(window, bar);
  return widget ? ScrollRange{widget->minimum(), widget->maximum(), widget->pageStep()} : ScrollRange{};
}

void Wnd_SetScrollPosition(ZWND window, Bar bar, int32_t position) {
  if (ScrollBar* widget = FindBar(window, bar)) widget->SetPosition(position);
}

int32_t Wnd_GetScrollPosition(ZWND window, Bar bar) {
  const ScrollBar* widget = FindBar(window, bar);
  return widget ? widget->Position() : 0;
}

void Wnd_ShowScrollBar(ZWND window, Bar bar, bool show) {
  if (ScrollBar* widget = FindBar(window, bar)) widget->setVisible(show);
  SendSizeIfChanged(window);
}

}  // namespace desk
