/*
 * Creates the window that surrounds a floating toolbar, and draws its border, title and close box.
 * The window doesn't move, resize or close itself: it determines which part was pressed and
 * reports this to the callback `act`, which does the rest. Painting, hit testing and the functions
 * for callers all derive their geometry from `kEdge` and `TitleHeight`, so these must stay
 * consistent. The window refuses the focus until the user clicks a control that takes it, and
 * refuses it again once another window is active.
 */
#include "reader/shell/bars/float_frame.h"

#include <QApplication>
#include <QMouseEvent>
#include <QPainter>
#include <QWindow>

#include "platform/desk/loop.h"
#include "platform/desk/messages.h"
#include "platform/desk/style.h"
#include "platform/desk/toolkit.h"

namespace reader::shell {
namespace {

using namespace desk;

// Both the width of the border and the zone in which the mouse can size the window, in pixels.
constexpr int kEdge = 4;

int TitleHeight() {
  return QFontMetrics(QApplication::font()).height() + 2;
}

class FloatFrame : public QWidget {
 public:
  FloatFrame(QWidget* owner, std::function<void(FloatPart, ZPOINT)> act)
      : QWidget(owner, Qt::Tool | Qt::FramelessWindowHint | Qt::WindowDoesNotAcceptFocus),
        act_(std::move(act)) {
    setAttribute(Qt::WA_ShowWithoutActivating);
    // By default, Qt shows tooltips only in active windows, and this one is seldom active.
    setAttribute(Qt::WA_AlwaysShowToolTips);
    // Without this, Qt reports movements only while a button is pressed, and the cursor wouldn't
    // change over the edges.
    setMouseTracking(true);
    connect(qApp, &QApplication::focusChanged, this, [this] { update(); });
    // Buttons act on what has the focus, and so must leave it there. Only a box to type in takes it.
    clicks_ = Loop_FilterMouse([this](ZWND target, uint32_t message, ZPOINT) {
      const QWidget* widget = Wnd_Widget(target);
      if (message == WM_LBUTTONDOWN && isAncestorOf(widget) && widget->focusPolicy() & Qt::ClickFocus) {
        // Must come before the activation, since the window can't get the focus as long as the
        // flag is set.
        AcceptFocus(true);
        // KDE saw the click first, when no keys were taken here, and activates this anew only after another.
        if (!isActiveWindow()) parentWidget()->activateWindow();
        activateWindow();
      }
      return false;
    });
    // Any other type would demand attention in KDE, whose task bar then activates it in place of its owner.
    create();  // only a native window takes the type
    setAttribute(Qt::WA_X11NetWmWindowTypeToolBar);
  }

 protected:
  void paintEvent(QPaintEvent*) override {
    constexpr int kTitleShade = 112;
    QPainter painter(this);
    const QColor ground = palette().color(QPalette::Window);
    painter.fillRect(0, 0, width(), FloatFrameInside().y,
                     Style_IsDark() ? ground.lighter(kTitleShade + 20) : ground.darker(kTitleShade));
    painter.setPen(ToQColor(Style_Color(SystemColor::kShadow)));
    // Qt draws the right and bottom lines one pixel outside the rectangle, so it's made smaller to
    // keep them within the window.
    painter.drawRect(rect().adjusted(0, 0, -1, -1));
    const QRect title(2 * kEdge, kEdge / 2, CloseBox().left() - 2 * kEdge, TitleHeight());
    // The bar seldom has the focus, so its title follows the window that owns it.
    const bool isActive = isActiveWindow() || (parentWidget() && parentWidget()->isActiveWindow());
    painter.setPen(palette().color(isActive ? QPalette::Active : QPalette::Disabled, QPalette::WindowText));
    painter.drawText(title, Qt::AlignVCenter,
                     fontMetrics().elidedText(windowTitle(), Qt::ElideRight, title.width()));
    Draw_WithPainter(painter, [&](ZDC surface) { Style_DrawCloseMark(surface, FromQt(CloseBox())); });
  }

  void mouseMoveEvent(QMouseEvent* event) override {
    const FloatPart part = PartAt(event->pos());
    setCursor(part == FloatPart::kLeftEdge || part == FloatPart::kRightEdge   ? Qt::SizeHorCursor
              : part == FloatPart::kTopEdge || part == FloatPart::kBottomEdge ? Qt::SizeVerCursor
                                                                              : Qt::ArrowCursor);
  }

  void changeEvent(QEvent* event) override {
    if (event->type() == QEvent::ActivationChange && QApplication::activeWindow() != this) AcceptFocus(false);
  }

  void childEvent(QChildEvent* event) override {
    // Children inherit the cursor of their parent in Qt. Without a cursor of their own, they would
    // show the sizing arrows that were last set for an edge.
    if (event->added() && event->child()->isWidgetType())
      static_cast<QWidget*>(event->child())->setCursor(Qt::ArrowCursor);
  }

  void mousePressEvent(QMouseEvent* event) override {
    const FloatPart part = PartAt(event->pos());
    // A press on the close box only arms it. It acts when the button is also released there, so
    // the user can still change their mind. The other parts act at once, because a drag begins
    // with the press.
    closing_ = event->button() == Qt::LeftButton && part == FloatPart::kCloseBox;
    if (event->button() == Qt::LeftButton && !closing_) act_(part, FromQt(event->globalPosition().toPoint()));
  }

  void mouseReleaseEvent(QMouseEvent* event) override {
    if (std::exchange(closing_, false) && PartAt(event->pos()) == FloatPart::kCloseBox)
      act_(FloatPart::kCloseBox, {});
  }

  void closeEvent(QCloseEvent* event) override {
    // The window stays open, and the receiver of `kCloseBox` decides what happens. Only requests
    // from the window system are reported, so calling `close()` in the program has no effect.
    event->ignore();
    if (event->spontaneous()) act_(FloatPart::kCloseBox, {});
  }

 private:
  void AcceptFocus(bool accept) {
    if (windowHandle()) windowHandle()->setFlag(Qt::WindowDoesNotAcceptFocus, !accept);
  }

  QRect CloseBox() const {
    return {width() - kEdge - TitleHeight(), kEdge / 2, TitleHeight(), TitleHeight()};
  }

  // The order matters where parts overlap. A corner belongs to the left or right edge except at
  // the right, where the top edge is checked first. The upper two pixels of the close box also
  // count as the top edge.
  FloatPart PartAt(QPoint point) const {
    if (point.x() < kEdge) return FloatPart::kLeftEdge;
    if (point.y() < kEdge) return FloatPart::kTopEdge;
    if (point.x() >= width() - kEdge) return FloatPart::kRightEdge;
    if (point.y() >= height() - kEdge) return FloatPart::kBottomEdge;
    return CloseBox().contains(point) ? FloatPart::kCloseBox : FloatPart::kTitle;
  }

  std::function<void(FloatPart, ZPOINT)> act_;
  Subscription clicks_;
  bool closing_ = false;
};

}  // namespace

ZWND CreateFloatFrame(ZWND owner, std::function<void(FloatPart, ZPOINT)> act) {
  return Wnd_FromWidget(new FloatFrame(Wnd_Widget(owner), std::move(act)));
}

ZPOINT FloatFrameInside() {
  return {kEdge, kEdge + TitleHeight()};
}

// For example, with a font 16 high, the title takes 18. Contents of 100 by 21 then need a window
// of 108 by 47: 22 above them and 4 below.
ZSIZE FloatFrameSize(ZSIZE inside) {
  return {inside.width + 2 * kEdge, inside.height + 2 * kEdge + TitleHeight()};
}

}  // namespace reader::shell
