#include "reader/shell/toolbars/floating_toolbar_window.h"

#include <QApplication>
#include <QMouseEvent>
#include <QPainter>
#include <QWindow>

#include "platform/desk/loop.h"
#include "platform/desk/messages.h"
#include "platform/desk/qt_interop.h"
#include "platform/desk/style.h"

namespace reader::shell {
namespace {

using namespace desk;

constexpr int kEdge = 4;

int TitleHeight() {
  return QFontMetrics(QApplication::font()).height() + 2;
}

class FloatFrame : public QWidget {
 public:
  FloatFrame(QWidget* owner, std::function<void(FloatFramePart, ZPOINT)> onAction)
      : QWidget(owner, Qt::Tool | Qt::FramelessWindowHint | Qt::WindowDoesNotAcceptFocus),
        onAction_(std::move(onAction)) {
    setAttribute(Qt::WA_ShowWithoutActivating);
    setAttribute(Qt::WA_AlwaysShowToolTips);
    setMouseTracking(true);
    connect(qApp, &QApplication::focusChanged, this, [this] { update(); });
    // Toolbar buttons act on the window that has the focus, so clicking a button must not move the focus.
    // Only text fields in the toolbar receive the focus when the user clicks them.
    clicks_ = Loop_FilterMouse([this](ZWND target, uint32_t message, ZPOINT) {
      const QWidget* widget = Wnd_Widget(target);
      if (message == WM_LBUTTONDOWN && isAncestorOf(widget) && widget->focusPolicy() & Qt::ClickFocus) {
        AcceptFocus(true);
        // KDE has already processed this click, at a time when the window didn't accept the focus yet. Since
        // then, KDE ignores requests to activate this window until another window is activated. So activate
        // the main window first.
        if (!isActiveWindow()) parentWidget()->activateWindow();
        activateWindow();
      }
      return false;
    });
    // With any other window type, KDE would highlight this window in its task bar, as if it needed attention.
    // A click there would then activate the toolbar instead of the main window.
    create();  // the type can only be set for a native window
    setAttribute(Qt::WA_X11NetWmWindowTypeToolBar);
  }

 protected:
  void paintEvent(QPaintEvent*) override {
    constexpr int kTitleShade = 112;
    QPainter painter(this);
    const QColor background = palette().color(QPalette::Window);
    painter.fillRect(0, 0, width(), GetFloatFrameOffset().y,
                     Style_IsDark() ? background.lighter(kTitleShade + 20) : background.darker(kTitleShade));
    painter.setPen(ToQColor(Style_Color(SystemColor::kShadow)));
    painter.drawRect(rect().adjusted(0, 0, -1, -1));
    const QRect title(2 * kEdge, kEdge / 2, CloseBox().left() - 2 * kEdge, TitleHeight());
    // Floating toolbars rarely have the focus, so their title bar also looks active while the main window is
    // active.
    const bool isActive = isActiveWindow() || (parentWidget() && parentWidget()->isActiveWindow());
    painter.setPen(palette().color(isActive ? QPalette::Active : QPalette::Disabled, QPalette::WindowText));
    painter.drawText(title, Qt::AlignVCenter,
                     fontMetrics().elidedText(windowTitle(), Qt::ElideRight, title.width()));
    Draw_WithPainter(painter, [&](ZDC surface) { Style_DrawCloseMark(surface, FromQt(CloseBox())); });
  }

  void mouseMoveEvent(QMouseEvent* event) override {
    const FloatFramePart part = PartAt(event->pos());
    setCursor(part == FloatFramePart::kLeftEdge || part == FloatFramePart::kRightEdge   ? Qt::SizeHorCursor
              : part == FloatFramePart::kTopEdge || part == FloatFramePart::kBottomEdge ? Qt::SizeVerCursor
                                                                                        : Qt::ArrowCursor);
  }

  void changeEvent(QEvent* event) override {
    if (event->type() == QEvent::ActivationChange && QApplication::activeWindow() != this) AcceptFocus(false);
  }

  void childEvent(QChildEvent* event) override {
    if (event->added() && event->child()->isWidgetType())
      static_cast<QWidget*>(event->child())->setCursor(Qt::ArrowCursor);
  }

  void mousePressEvent(QMouseEvent* event) override {
    const FloatFramePart part = PartAt(event->pos());
    closing_ = event->button() == Qt::LeftButton && part == FloatFramePart::kCloseBox;
    if (event->button() == Qt::LeftButton && !closing_)
      onAction_(part, FromQt(event->globalPosition().toPoint()));
  }

  void mouseReleaseEvent(QMouseEvent* event) override {
    if (std::exchange(closing_, false) && PartAt(event->pos()) == FloatFramePart::kCloseBox)
      onAction_(FloatFramePart::kCloseBox, {});
  }

  void closeEvent(QCloseEvent* event) override {
    event->ignore();
    if (event->spontaneous()) onAction_(FloatFramePart::kCloseBox, {});
  }

 private:
  void AcceptFocus(bool accept) {
    if (windowHandle()) windowHandle()->setFlag(Qt::WindowDoesNotAcceptFocus, !accept);
  }

  QRect CloseBox() const {
    return {width() - kEdge - TitleHeight(), kEdge / 2, TitleHeight(), TitleHeight()};
  }

  FloatFramePart PartAt(QPoint point) const {
    if (point.x() < kEdge) return FloatFramePart::kLeftEdge;
    if (point.y() < kEdge) return FloatFramePart::kTopEdge;
    if (point.x() >= width() - kEdge) return FloatFramePart::kRightEdge;
    if (point.y() >= height() - kEdge) return FloatFramePart::kBottomEdge;
    return CloseBox().contains(point) ? FloatFramePart::kCloseBox : FloatFramePart::kTitle;
  }

  std::function<void(FloatFramePart, ZPOINT)> onAction_;
  Subscription clicks_;
  bool closing_ = false;
};

}  // namespace

ZWND CreateFloatFrame(ZWND owner, std::function<void(FloatFramePart, ZPOINT)> onAction) {
  return Wnd_FromWidget(new FloatFrame(Wnd_Widget(owner), std::move(onAction)));
}

ZPOINT GetFloatFrameOffset() {
  return {kEdge, kEdge + TitleHeight()};
}

ZSIZE GetFloatFrameSize(ZSIZE contentSize) {
  return {contentSize.width + 2 * kEdge, contentSize.height + 2 * kEdge + TitleHeight()};
}

}  // namespace reader::shell
