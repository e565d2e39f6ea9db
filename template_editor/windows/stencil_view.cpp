/*
 * Turns mouse and keyboard input into calls to the mouse handler and the editor, then refreshes
 * whatever shows their state. Mouse events of the canvas are caught in `eventFilter`, while keys
 * arrive at the scroll area itself. Most input ends in `Update`, but mere mouse movement takes a
 * shorter path. During a drag, shortcuts are held back and Escape is the one key that has an
 * effect.
 */
#include "template_editor/windows/stencil_view.h"

#include <QCoreApplication>
#include <QKeyEvent>

#include "app_framework/program_texts_and_help.h"
#include "platform/desk/accessibility.h"
#include "platform/desk/clipboard.h"
#include "platform/desk/common_dialogs.h"
#include "platform/desk/qt_interop.h"
#include "template_editor/dialogs/control_properties_dialog.h"
#include "template_editor/editing/control_clipboard.h"
#include "template_editor/editing/control_layout.h"
#include "template_editor/editing/template_control_insertion.h"
#include "template_editor/resources/texts.enu.h"
#include "template_editor/windows/canvas.h"
#include "template_editor/windows/command_ids.h"
#include "uikit/base/locale_resources.h"

namespace template_editor {
namespace {

uint32_t ClipboardFormat() {
  return desk::Clip_RegisterFormat(kClipboardFormat);
}

// Opposite handles share a shape, because they resize along the same line.
Qt::CursorShape CursorFor(HitPart hit) {
  switch (hit) {
    case HitPart::kTopLeft:
    case HitPart::kBottomRight:
      return Qt::SizeFDiagCursor;
    case HitPart::kTopRight:
    case HitPart::kBottomLeft:
      return Qt::SizeBDiagCursor;
    case HitPart::kTop:
    case HitPart::kBottom:
      return Qt::SizeVerCursor;
    case HitPart::kLeft:
    case HitPart::kRight:
      return Qt::SizeHorCursor;
    case HitPart::kMiddle:
      return Qt::SizeAllCursor;
    default:
      return Qt::ArrowCursor;
  }
}

// Right gives (1, 0) and Up gives (0, -1). Any other key gives (0, 0), which `keyPressEvent` takes
// to mean that it isn't an arrow key.
UnitSize GetStep(int key) {
  return {(key == Qt::Key_Right) - (key == Qt::Key_Left), (key == Qt::Key_Down) - (key == Qt::Key_Up)};
}

}  // namespace

// The canvas keeps a reference to `mouse_`, so `mouse_` must stay declared before `canvas_` in the
// class.
CStencilView::CStencilView(CStencilDoc& document, std::function<void()> onStatusChanged)
    : document_(document),
      onStatusChanged_(std::move(onStatusChanged)),
      mouse_(document.GetEditor()),
      canvas_(new Canvas(document.GetEditor(), mouse_)) {
  setWidgetResizable(true);
  setWidget(canvas_);  // from now on, the events of the canvas are passed to `eventFilter`
  setFocusPolicy(Qt::StrongFocus);
  // Without tracking, Qt reports movement only while a button is down, and the cursor wouldn't
  // change over the handles.
  canvas_->setMouseTracking(true);
  canvas_->Update();
  UpdateAccessibleText();
}

void CStencilView::Update() {
  canvas_->Update();
  UpdateAccessibleText();
  UpdateCursor();
  onStatusChanged_();
}

// Updates the texts for screen readers, and announces a new selection or the new position of a control.
void CStencilView::UpdateAccessibleText() {
  // The text of a command has parts separated by line breaks, and the second is the name: "a\nb"
  // gives "b".
  const auto nameOf = [](Kind kind) { return app_framework::Text(GetToolCommand(kind)).section('\n', 1, 1); };
  const std::vector<CControl>& controls = GetEditor().GetControls();
  const auto primary = GetEditor().GetPrimaryControl();
  // The name is the dialog's caption, unless a tool is chosen or, failing that, a control is
  // selected.
  QString name = desk::DisplayedTextToQt(GetEditor().GetHeader().caption);
  if (mouse_.tool) {
    name = nameOf(*mouse_.tool) + ". " + app_framework::Text(msg::kSpaceInserts);
  } else if (primary) {
    const CControl& control = controls[*primary];
    name = nameOf(control.kind) + ' ' + desk::DisplayedTextToQt(control.item.text).remove('&');
  }
  const ZRECT rect = mouse_.GetStatusRect();
  const QString place =
      QString("%1, %2; %3 x %4").arg(rect.left).arg(rect.top).arg(rect.Width()).arg(rect.Height());
  // The accessible name and description double as the memory of what was last announced. A new
  // name wins over a new place, so selecting a control announces its name and moving it announces
  // just the numbers.
  const QString news = name != accessibleName() ? name : place != accessibleDescription() ? place : QString();
  if (news.isEmpty()) return;
  setAccessibleName(name);
  setAccessibleDescription(place);
  if (hasFocus()) desk::Access_Announce(desk::Wnd_FromWidget(this), desk::FromQt(news));
}

void CStencilView::UpdateCursor() {
  // During a drag the cursor keeps its shape, even when the pointer is no longer over the handle.
  if (!mouse_.IsDragging())
    canvas_->setCursor(mouse_.tool ? Qt::CrossCursor : CursorFor(mouse_.GetDragPart(pointer_)));
}

void CStencilView::ScrollToPrimaryControl() {
  const auto primary = GetEditor().GetPrimaryControl();
  if (!primary) return;
  canvas_->Update();
  // The canvas may have grown. Update the scroll area now, so that it can scroll to the control.
  QCoreApplication::sendPostedEvents(this, QEvent::LayoutRequest);
  // Only the center is sure to come into view, so a control larger than the visible area may still
  // be cut off.
  const ZPOINT center = GetEditor().GetControlRect(*primary).Center();
  ensureVisible(center.x, center.y);
}

// Updates first, because the message box blocks and the view behind it should already show the
// present state. `keyPressEvent` also relies on this when it returns early.
void CStencilView::ShowPasteError() {
  Update();
  desk::Dlg_MessageBox(desk::Wnd_FromWidget(window()), uikit::FastString(msg::kCannotPasteControl), {},
                       desk::kIconWarning);
}

// --- Clipboard ---

void CStencilView::Copy() const {
  desk::ClipOffer offer;
  offer.Add(ClipboardFormat(), CopyControls(GetEditor(), document_.GetTitle()));
  offer.Commit();
}

// Checks only that the format is there. The contents can still be refused in `Paste`.
bool CStencilView::CanPaste() const {
  return !GetEditor().IsSettingTabOrder() && desk::Clip_HasFormat(ClipboardFormat());
}

void CStencilView::Paste() {
  const std::optional<std::string> bytes = desk::Clip_GetData(ClipboardFormat());
  if (bytes && !PasteControls(GetEditor(), *bytes, document_.GetTitle())) ShowPasteError();
  ScrollToPrimaryControl();
}

// --- Input ---

bool CStencilView::event(QEvent* event) {
  // Qt sends an accepted override again as a key press, and `keyPressEvent` ignores that during a
  // drag unless it is Escape.
  if (event->type() != QEvent::ShortcutOverride || !mouse_.IsDragging()) return QScrollArea::event(event);
  // Treat the shortcut as a normal key press, so that no command can change the controls while the user is
  // dragging them.
  event->accept();
  return true;
}

bool CStencilView::eventFilter(QObject* watched, QEvent* event) {
  // Qt numbers press, release, double click and move in a row, so the range covers these four.
  const bool isMouse = event->type() >= QEvent::MouseButtonPress && event->type() <= QEvent::MouseMove;
  if (watched != canvas_ || !isMouse) return QScrollArea::eventFilter(watched, event);
  OnMouse(*static_cast<QMouseEvent*>(event));
  return true;
}

void CStencilView::OnMouse(const QMouseEvent& event) {
  // The position is relative to the canvas, so scrolling needs no correction. It is kept because
  // `UpdateCursor` also runs after commands, when there is no mouse event to ask.
  pointer_ = desk::FromQt(event.position().toPoint());
  const Modifiers keys{event.modifiers().testFlag(Qt::ShiftModifier),
                       event.modifiers().testFlag(Qt::ControlModifier)};
  if (event.type() == QEvent::MouseMove) {
    if (!mouse_.IsDragging()) return UpdateCursor();
    mouse_.MoveTo(pointer_);
    canvas_->UpdateOverlay();
    return onStatusChanged_();
  }
  if (event.button() != Qt::LeftButton) {
    if (event.button() == Qt::RightButton) mouse_.Cancel();
  } else if (event.type() == QEvent::MouseButtonRelease) {
    if (!mouse_.Release(pointer_)) ShowPasteError();
    // A double click arrives as press, release, double click, release, so the dialog waits for the
    // last one. The flag is cleared before the dialog opens, so that it can't open a second time.
    if (std::exchange(showPropertiesOnRelease_, false)) OnEditProperties(window(), GetEditor());
  } else if (event.type() == QEvent::MouseButtonPress || keys.shift || keys.control) {
    // Qt sends a double click in place of the second press. With Shift or Ctrl it counts as a
    // press, so that quick clicks with these keys each take effect.
    mouse_.PressButton(pointer_, keys);
  } else {
    showPropertiesOnRelease_ = mouse_.DoubleClick(pointer_);
  }
  Update();
}

void CStencilView::keyPressEvent(QKeyEvent* event) {
  const int key = event->key();
  if (mouse_.IsDragging()) {
    if (key == Qt::Key_Escape) mouse_.Cancel();
  } else if (key == Qt::Key_Tab || key == Qt::Key_Backtab) {
    // Shift+Tab usually arrives as `Key_Backtab`, but Tab with Shift is accepted too.
    GetEditor().SelectNextControl(key == Qt::Key_Backtab || event->modifiers() & Qt::ShiftModifier ? -1 : 1);
    ScrollToPrimaryControl();
  } else if (key == Qt::Key_Space && mouse_.tool) {
    // The tool is given up even if the insertion fails.
    if (!InsertControl(GetEditor(), *std::exchange(mouse_.tool, {}))) return ShowPasteError();
    ScrollToPrimaryControl();
  } else if (const UnitSize by = GetStep(key); by != UnitSize() && GetEditor().GetPrimaryControl()) {
    (event->modifiers() & Qt::ShiftModifier ? ResizeSelected : MoveSelected)(GetEditor(), by);
  } else {
    // Arrow keys also end up here when no control is selected, and then scroll the canvas.
    return QScrollArea::keyPressEvent(event);
  }
  Update();
}

// Cancels dragging, because the mouse button may be released in another window.
void CStencilView::focusOutEvent(QFocusEvent* event) {
  mouse_.Cancel();
  canvas_->UpdateOverlay();
  QScrollArea::focusOutEvent(event);
}

}  // namespace template_editor
