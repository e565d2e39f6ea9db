// Tool tips of own windows.
#include "platform/desk/windows/tips.h"

#include <QLabel>
#include <QMouseEvent>
#include <QPointer>
#include <QScreen>
#include <QToolTip>

#include "platform/desk/font.h"
#include "platform/desk/toolkit.h"
#include "platform/desk/windows/application.h"
#include "platform/desk/windows/own_widget.h"

namespace desk {
namespace {

// The toolkit's tip cannot lie under the pointer: it would take the mouse from the window, and so end itself.
class LineTip : public QLabel {
 public:
  LineTip(OwnWidget& owner, const Tip& tip)
      : QLabel(&owner, Qt::ToolTip | Qt::WindowTransparentForInput), area_(ToQt(tip.area)) {
    setAttribute(Qt::WA_TransparentForMouseEvents);
    setTextFormat(Qt::PlainText);
    setText(ToQt(tip.text));
    setFont(ToQt(Wnd_GetFont(owner.Handle())));
    setPalette(QToolTip::palette());
    setForegroundRole(QPalette::ToolTipText);
    setBackgroundRole(QPalette::ToolTipBase);
    setFrameStyle(QFrame::StyledPanel);
    setIndent(0);
    setMargin(2);

    const QRect screen = owner.screen()->availableGeometry();
    // Until word wrap is on, the size hint is that of the unwrapped text, so only a tip wider than
    // the screen is wrapped.
    setWordWrap(sizeHint().width() > screen.width());
    adjustSize();
    // Moves the tip up and left by its border, so that the text itself, not the frame, starts at
    // `place`.
    const QPoint corner = owner.mapToGlobal(ToQt(*tip.place)) - QPoint(1, 1) * (margin() + frameWidth());
    // On a screen from 0 to 1919, a tip 300 wide that should start at 1800 starts at 1619. The
    // left edge is applied last, so it wins if the tip is too wide.
    move(std::max(screen.left(), std::min(corner.x(), screen.right() - width())), corner.y());
  }

  bool Covers(const QMouseEvent& event) const {
    // `area_` is in the owner's coordinates, but the event may have gone to another widget, hence
    // the way over the global position.
    return area_.contains(parentWidget()->mapFromGlobal(event.globalPosition().toPoint()));
  }

 private:
  QRect area_;
};

// The owner is the label's parent and deletes it too; the pointer then becomes null by itself.
QPointer<LineTip>& ShownTip() {
  static auto* tip = new QPointer<LineTip>;
  return *tip;
}

void HideLineTip() {
  // The pointer is cleared first, so that events caused by hiding find no tip in `NoteForTip`.
  if (LineTip* tip = std::exchange(ShownTip(), nullptr)) {
    tip->hide();
    tip->deleteLater();
  }
}

}  // namespace

void ShowTipAt(OwnWidget& widget, QPoint point) {
  std::optional<Tip> tip;
  // Calls a copy, because the function may replace itself through `Wnd_SetTips` while it runs.
  Guarded([&, tip_at = widget.tip_at] { tip = tip_at(FromQt(point)); });
  if (!tip || tip->text.empty()) return Wnd_HideTip();
  if (!tip->place)
    return QToolTip::showText(widget.mapToGlobal(point), PlainTip(ToQt(tip->text)), &widget, ToQt(tip->area));
  // A line tip that is already shown stays as it is, even if the new one differs, until an event
  // or `Wnd_HideTip` ends it.
  if (ShownTip()) return;
  ShownTip() = new LineTip(widget, *tip);
  ShownTip()->show();
}

void NoteForTip(const QWidget* receiver, const QEvent& event) {
  const LineTip* tip = ShownTip();
  if (!tip) return;
  switch (event.type()) {
    case QEvent::MouseMove:
      if (!tip->Covers(static_cast<const QMouseEvent&>(event))) HideLineTip();
      break;
    case QEvent::Leave:
    case QEvent::Hide:
      // Other widgets may be left or hidden without ending the tip; only its owner counts.
      if (receiver == tip->parentWidget()) HideLineTip();
      break;
    case QEvent::MouseButtonPress:
    case QEvent::Wheel:
    case QEvent::KeyPress:
    case QEvent::WindowDeactivate:
      HideLineTip();
      break;
    default:
      break;
  }
}

void Wnd_SetTips(ZWND window, std::function<std::optional<Tip>(ZPOINT)> tip_at) {
  if (OwnWidget* own = OwnWidget::Of(window)) own->tip_at = std::move(tip_at);
}

void Wnd_HideTip() {
  HideLineTip();
  if (QToolTip::isVisible()) QToolTip::hideText();
}

}  // namespace desk
