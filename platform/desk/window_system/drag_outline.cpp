// The outline that is displayed above all windows while the user drags something.
#include <QPainter>
#include <QPointer>

#include "platform/desk/qt_interop.h"
#include "platform/desk/window.h"

namespace desk {
namespace {

// A widget that consists only of the outline. The area inside is removed with a mask, because transparent
// pixels would require a compositing desktop.
class Outline : public QWidget {
 public:
  Outline(QWidget* parent, Qt::WindowFlags flags) : QWidget(parent, flags) {
    setAttribute(Qt::WA_TransparentForMouseEvents);
    setAttribute(Qt::WA_ShowWithoutActivating);
  }

  void ShowAt(const QRegion& onScreen) {
    const QRect bounds = onScreen.boundingRect();
    setGeometry(
        {isWindow() ? bounds.topLeft() : parentWidget()->mapFromGlobal(bounds.topLeft()), bounds.size()});
    setMask(onScreen.translated(-bounds.topLeft()));
    raise();
    show();
  }

 protected:
  void paintEvent(QPaintEvent*) override {
    QColor color = palette().color(QPalette::Active, QPalette::Highlight);
    if (!isWindow()) color.setAlphaF(0.7f);
    QPainter(this).fillRect(rect(), color);
  }
};

}  // namespace

// If the outline fits into the owner's top-level window, it is displayed as a child widget, which every
// desktop can position. Otherwise, it is displayed as a separate window.
struct Overlay::Widgets {
  QPointer<Outline> inside;
  QPointer<Outline> outside;

  void Show(const QRegion& region) {
    if (!inside) return;
    const bool fits = inside->parentWidget()->geometry().contains(region.boundingRect());
    if (region.isEmpty() || !fits) inside->hide();
    if (region.isEmpty() || fits) outside->hide();
    if (!region.isEmpty()) (fits ? inside : outside)->ShowAt(region);
  }
};

Overlay::Overlay(ZWND owner) : widgets_(std::make_unique<Widgets>()) {
  QWidget* top = Wnd_Widget(Wnd_GetTopLevel(owner));
  if (!top) return;
  widgets_->inside = new Outline(top, {});
  widgets_->outside =
      new Outline(top, Qt::ToolTip | Qt::WindowTransparentForInput | Qt::NoDropShadowWindowHint);
  Hide();
}

Overlay::~Overlay() {
  delete widgets_->inside;
  delete widgets_->outside;
}

void Overlay::ShowFrame(const ZRECT& rect, int32_t thickness) {
  widgets_->Show(QRegion(ToQt(rect)) - ToQt(rect.Inflated(-thickness, -thickness)));
}

void Overlay::ShowBars(std::span<const ZRECT> bars) {
  QRegion region;
  for (const ZRECT& bar : bars) region += ToQt(bar);
  widgets_->Show(region);
}

void Overlay::Hide() {
  widgets_->Show({});
}

}  // namespace desk
