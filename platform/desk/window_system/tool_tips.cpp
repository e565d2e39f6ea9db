// Tool tips of custom windows.
#include "platform/desk/window_system/tool_tips.h"

#include <QCoreApplication>
#include <QLabel>
#include <QMouseEvent>
#include <QPointer>
#include <QScreen>
#include <QToolTip>

#include "platform/desk/desktop.h"
#include "platform/desk/font.h"
#include "platform/desk/keys.h"
#include "platform/desk/qt_interop.h"
#include "platform/desk/window_system/qt_application.h"
#include "platform/desk/window_system/widget_for_custom_windows.h"

namespace desk {
namespace {

// A tool tip that displays the complete text of a line that is cut off, exactly over this line. Qt's own tool
// tips can't be displayed under the mouse pointer: they would receive the mouse events instead of the window,
// and close immediately. This one passes mouse events on to the window. While a mouse button is pressed, it
// remains visible, because the window would not receive the release if it were hidden.
class LineTip : public QLabel {
 public:
  LineTip(ClientWidget& owner, const Tip& tip) : QLabel(&owner, Qt::ToolTip), area_(ToQt(tip.area)) {
    setMouseTracking(true);
    setTextFormat(Qt::PlainText);
    setText(ToQt(tip.text));
    setFont(ToQt(Wnd_GetFont(owner.Handle())));
    setPalette(QToolTip::palette());
    setForegroundRole(QPalette::ToolTipText);
    setBackgroundRole(QPalette::ToolTipBase);
    setAutoFillBackground(true);
    setFrameStyle(QFrame::StyledPanel);
    setIndent(0);
    setMargin(2);

    const QRect screen = owner.screen()->availableGeometry();
    setWordWrap(sizeHint().width() > screen.width());
    adjustSize();
    const QPoint corner =
        owner.mapToGlobal(ToQt(*tip.textPosition)) - QPoint(1, 1) * (margin() + frameWidth());
    move(std::max(screen.left(), std::min(corner.x(), screen.right() - width())), corner.y());
  }

  bool IsValidAt(QPoint onScreen) const { return area_.contains(parentWidget()->mapFromGlobal(onScreen)); }

 protected:
  bool event(QEvent* event) override {
    QWidget* owner = parentWidget();
    if (const auto* mouse = dynamic_cast<QMouseEvent*>(event)) {
      QMouseEvent copy(mouse->type(), owner->mapFromGlobal(mouse->globalPosition()), mouse->globalPosition(),
                       mouse->button(), mouse->buttons(), mouse->modifiers());
      QCoreApplication::sendEvent(owner, &copy);
      return true;
    }
    if (event->type() == QEvent::ContextMenu) return QCoreApplication::sendEvent(owner, event);
    return QLabel::event(event);
  }

 private:
  QRect area_;
};

QPointer<LineTip>& ShownTip() {
  static auto* tip = new QPointer<LineTip>;
  return *tip;
}

void HideLineTip() {
  if (LineTip* tip = std::exchange(ShownTip(), nullptr)) Wnd_Destroy(Wnd_FromWidget(tip));
}

}  // namespace

void ShowTipAt(ClientWidget& widget, QPoint point) {
  std::optional<Tip> tip;
  RunCatchingExceptions([&, tipAt = widget.getTipAt] { tip = tipAt(FromQt(point)); });
  if (!tip || tip->text.empty()) return Wnd_HideTip();
  if (!tip->textPosition)
    return QToolTip::showText(widget.mapToGlobal(point), EscapeTipText(ToQt(tip->text)), &widget,
                              ToQt(tip->area));
  if (ShownTip()) return;
  ShownTip() = new LineTip(widget, *tip);
  ShownTip()->show();
}

void HideTipIfNeeded(const QWidget* receiver, const QEvent& event) {
  const LineTip* tip = ShownTip();
  if (!tip) return;
  switch (event.type()) {
    case QEvent::MouseMove:
    case QEvent::Leave:
      if (!Key_IsDown(VK_LBUTTON) && !tip->IsValidAt(ToQt(Desk_PointerPosition()))) HideLineTip();
      break;
    case QEvent::MouseButtonPress:
      if (event.spontaneous() && receiver != tip) HideLineTip();
      break;
    case QEvent::Hide:
      if (receiver == tip->parentWidget()) HideLineTip();
      break;
    case QEvent::MouseButtonRelease:
    case QEvent::ContextMenu:
    case QEvent::Wheel:
    case QEvent::KeyPress:
    case QEvent::WindowDeactivate:
      HideLineTip();
      break;
    default:
      break;
  }
}

void Wnd_SetTipProvider(ZWND window, std::function<std::optional<Tip>(ZPOINT)> tipAt) {
  if (ClientWidget* own = ClientWidget::FromWindow(window)) own->getTipAt = std::move(tipAt);
}

void Wnd_HideTip() {
  HideLineTip();
  if (QToolTip::isVisible()) QToolTip::hideText();
}

}  // namespace desk
