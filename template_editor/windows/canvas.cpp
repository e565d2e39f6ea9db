/*
 * Shows the template being edited as inert widgets on a painted background, with a transparent
 * overlay on top for selection handles, tab numbers and drag frames. The canvas and the overlay
 * only read the editor and the mouse handler, and hold references to them, so both must outlive
 * the canvas. After a change in the editor, Update matches the widgets to the controls and
 * repaints; UpdateOverlay is enough when only the marks have changed.
 */
#include "template_editor/windows/canvas.h"

#include <QPaintEvent>
#include <QPainter>
#include <QRadioButton>
#include <ranges>

#include "platform/desk/qt_interop.h"
#include "template_editor/dialogs/template_preview.h"

namespace template_editor {
namespace {

using desk::ToQt;

// Draws a line with a width of one pixel just inside the rectangle. The line is sharp at every display scale.
void Outline(QPainter& painter, const QRect& rect, const QColor& color, Qt::PenStyle style = Qt::SolidLine) {
  // The pen is centered on its path, so moving the path in by half its width makes it cover whole
  // pixels: a rectangle from 10 to 15 gets a path from 10.5 to 14.5.
  constexpr double kHalf = 0.5;
  painter.setPen(QPen(color, 1, style, Qt::FlatCap, Qt::MiterJoin));
  painter.drawRect(QRectF(rect).adjusted(kHalf, kHalf, -kHalf, -kHalf));
}

void DrawGrid(QPainter& painter, const Grid& grid, const QRect& area, QColor color) {
  constexpr int kOpacity = 90;
  color.setAlpha(kOpacity);
  // Finds a grid point near the edge: from 47 with origin 20 and step 8 gives 47 - 27 % 8 = 44.
  // The step must not be zero.
  const auto first = [](int from, int origin, int step) { return from - (from - origin) % step; };
  for (int y = first(area.top(), grid.origin.y, grid.step.height); y <= area.bottom();
       y += grid.step.height) {
    for (int x = first(area.left(), grid.origin.x, grid.step.width); x <= area.right(); x += grid.step.width)
      painter.fillRect(x, y, 1, 1, color);
  }
}

// The marks need a widget of their own, because child widgets cover whatever the canvas itself
// paints.
class Marks : public QWidget {
 public:
  Marks(QWidget* parent, const TemplateEditor& editor, const MouseHandler& mouse)
      : QWidget(parent), editor_(editor), mouse_(mouse) {
    setAttribute(Qt::WA_TransparentForMouseEvents);
  }

 protected:
  void paintEvent(QPaintEvent*) override {
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    // Runs backwards so that the marks of the first control end up on top, like the control
    // itself.
    for (size_t position = editor_.GetControls().size(); position-- > 0;) {
      const CControl& control = editor_.GetControls()[position];
      if (control.IsSelected()) DrawTracker(painter, editor_.GetControlRect(position), control.selection);
      if (editor_.IsSettingTabOrder()) DrawTabNumber(painter, position);
    }
    if (editor_.IsDocumentSelected()) DrawTracker(painter, editor_.GetFrameRect(), Selection::kPrimary);
    for (const ZRECT& frame : mouse_.GetDragFrames())
      Outline(painter, ToQt(frame), palette().color(QPalette::WindowText), Qt::DashLine);
  }

 private:
  QColor Active(QPalette::ColorRole role) const { return palette().color(QPalette::Active, role); }

  void DrawTracker(QPainter& painter, const ZRECT& rect, Selection selection) const {
    constexpr int kBorderOpacity = 60;
    const CTracker tracker(rect);
    QColor border = Active(QPalette::Highlight);
    border.setAlpha(kBorderOpacity);
    // The rectangles of a region don't overlap, so no pixel of the translucent border is blended
    // twice.
    for (const QRect& strip : QRegion(ToQt(tracker.GetTrueRect())) - ToQt(Normalized(rect)))
      painter.fillRect(strip, border);
    for (const HitPart handle : tracker.GetHandles()) {
      const QRect square = ToQt(tracker.GetHandleRect(handle));
      painter.fillRect(square, Active(QPalette::Highlight));
      if (selection != Selection::kPrimary)
        painter.fillRect(square.adjusted(1, 1, -1, -1), Active(QPalette::Base));
    }
  }

  void DrawTabNumber(QPainter& painter, size_t position) const {
    const QRect box(ToQt(editor_.GetControlRect(position).TopLeft()), QSize(30, 20));
    painter.fillRect(box, Active(QPalette::Highlight));
    Outline(painter, box, Active(QPalette::Base));
    painter.setPen(Active(QPalette::HighlightedText));
    painter.drawText(box, Qt::AlignCenter, QString::number(position + 1));
  }

  const TemplateEditor& editor_;
  const MouseHandler& mouse_;
};

// Ignores the position, so a control that has only moved keeps its widget. The first parameter is
// a copy because it is overwritten.
bool LookAlike(CDlgItem one, const CDlgItem& other) {
  one.x = other.x;
  one.y = other.y;
  return one == other;
}

}  // namespace

Canvas::Canvas(const TemplateEditor& editor, const MouseHandler& mouse)
    : editor_(editor), mouse_(mouse), overlay_(new Marks(this, editor, mouse)) {}

void Canvas::Update() {
  UpdateControls();
  ZRECT all = editor_.GetFrameRect();
  // Relies on UpdateControls having run, which leaves one entry in shown_ for each control.
  // Controls outside the template count too, so that they can be reached.
  for (size_t position = 0; position < shown_.size(); ++position)
    all = all.United(editor_.GetControlRect(position));
  setMinimumSize(all.right + kHandleSize, all.bottom + kHandleSize);
  update();
  UpdateOverlay();  // update() doesn't repaint the overlay above opaque controls
}

void Canvas::UpdateOverlay() {
  overlay_->update();
}

// Updates the widgets on the canvas. Existing widgets are reused for controls that look the same.
void Canvas::UpdateControls() {
  const CoordinateConverter& metrics = editor_.GetCoordinateConverter();
  std::vector<ShownControl> spare = std::exchange(shown_, {});
  bool isReordered = false, followsRadio = false;
  for (const CControl& control : editor_.GetControls()) {
    const auto old = std::ranges::find_if(
        spare, [&](const ShownControl& shown) { return LookAlike(shown.item, control.item); });
    // The order is unchanged as long as each control matches the first spare widget. Going from A,
    // B, C to A, C matches C in second place and sets the flag. A new widget sets it too, even
    // when no spares are left.
    isReordered = isReordered || old != spare.begin() || spare.empty();
    QWidget* widget = nullptr;
    if (old == spare.end()) {
      widget = MakeInertControl(control.item, this);
      widget->move(widget->pos() + ToQt(metrics.GetOrigin()));
    } else {
      widget = old->widget;
      // Subtracts converted positions instead of converting the difference, so rounding errors
      // don't add up over many moves.
      widget->move(widget->pos() +
                   QPoint(metrics.ToPixelsX(control.item.x) - metrics.ToPixelsX(old->item.x),
                          metrics.ToPixelsY(control.item.y) - metrics.ToPixelsY(old->item.y)));
      spare.erase(old);
    }
    // Selects the first radio button of each unbroken run: radio, radio, text, radio selects the
    // first and the last.
    if (auto* radio = qobject_cast<QRadioButton*>(widget)) radio->setChecked(!followsRadio);
    followsRadio = control.kind == Kind::kRadioButton;
    shown_.push_back({control.item, widget});
  }
  for (const ShownControl& gone : spare) delete gone.widget;
  if (isReordered) UpdateStackingOrder();
}

// Puts the first control in tab order on top. Group boxes are below the controls that they surround.
void Canvas::UpdateStackingOrder() {
  // The last widget raised is on top, so group boxes go first and each pass runs from the last
  // control to the first.
  for (const bool groups : {true, false}) {
    for (size_t position = shown_.size(); position-- > 0;) {
      if ((editor_.GetControls()[position].kind == Kind::kGroupBox) == groups)
        shown_[position].widget->raise();
    }
  }
  // Has to come last, since each control raised above was put over the overlay.
  overlay_->raise();
}

void Canvas::paintEvent(QPaintEvent* event) {
  constexpr QColor kCaptionColor(0x80, 0x80, 0x80);
  constexpr int kCaptionIndent = 5;
  QPainter painter(this);
  const QRect client = ToQt(editor_.GetDocumentRect()), caption = ToQt(editor_.GetCaptionRect());
  painter.fillRect(event->rect(), palette().base());
  painter.fillRect(ToQt(editor_.GetFrameRect()), kCaptionColor);
  // Covers the frame color except for the caption and the edges.
  painter.fillRect(client, palette().window());
  if (const auto grid = mouse_.GetGrid())
    DrawGrid(painter, *grid, client & event->rect(), palette().color(QPalette::WindowText));
  painter.setPen(Qt::white);
  painter.drawText(caption.adjusted(kCaptionIndent, 0, 0, 0), Qt::AlignVCenter | Qt::TextSingleLine,
                   ToQt(editor_.GetHeader().caption));
}

void Canvas::resizeEvent(QResizeEvent*) {
  // The overlay is in no layout, so it has to follow the canvas size here.
  overlay_->resize(size());
}

}  // namespace template_editor
