/*
 * Turns the Qt events of a custom window into window messages and paints its client area.
 * `ClientWidget` looks up its handle again for each message, because the procedure may destroy the
 * window while it handles one. A key press runs from `event` through `HandleKey` to `HandleText`,
 * and what the procedure leaves unhandled goes back to Qt. Painting, scrolling, the blink timer
 * and input methods share the caret's rectangle and its toggle count. `FramedWidget` places scroll
 * bars and a frame around one `ClientWidget`, and both share a single window handle.
 */
#include "platform/desk/window_system/widget_for_custom_windows.h"

#include <QAccessible>
#include <QApplication>
#include <QDialog>
#include <QPainter>

#include "platform/code_page.h"
#include "platform/desk/desktop.h"
#include "platform/desk/drawing.h"
#include "platform/desk/keys.h"
#include "platform/desk/metafile.h"
#include "platform/desk/window_system/keyboard_and_mouse_input.h"
#include "platform/desk/window_system/qt_application.h"
#include "platform/desk/window_system/scroll_bar.h"
#include "platform/desk/window_system/tool_tips.h"
#include "platform/desk/window_system/window_handles.h"

namespace desk {
namespace {

// After the caret has appeared or disappeared this many times in total, it stops blinking and remains
// visible. An idle program therefore uses no processor time.
constexpr int kMaxToggles = 20;

// Sends WM_CLOSE, so that the window's procedure decides whether the window closes. Accepts the event if the
// window is no longer visible afterward.
void RequestClose(QWidget* widget, QCloseEvent* event) {
  const WindowEntry* entry = FindEntry(widget);
  if (!entry) return;
  // Copy the handle, because WM_CLOSE may destroy the window and `entry` with it.
  const ZWND window = entry->handle;
  Wnd_Send(window, WM_CLOSE);
  event->setAccepted(!Wnd_IsVisible(window));
}

// Returns the text that a key press enters. Keys that are pressed together with Ctrl or Alt enter no text.
QString GetTypedText(const QKeyEvent& event, Keystroke stroke) {
  if (stroke.modifiers & (kCtrlModifier | kAltModifier)) return {};
  // The codes of these keys equal the control characters 8, 9, 13 and 27, so the key code serves
  // as the text. This has to precede the last check, which drops control characters.
  if (stroke.key == VK_BACK || stroke.key == VK_TAB || stroke.key == VK_RETURN || stroke.key == VK_ESCAPE)
    return QChar(stroke.key);
  const QString text = event.text();
  return text.isEmpty() || text[0].category() == QChar::Other_Control ? QString() : text;
}

}  // namespace

ClientWidget::ClientWidget(QWidget* parent, const WindowClass& windowClass)
    : QWidget(parent), background_(windowClass.background), unicode_(windowClass.wantsUnicode) {
  // `Paint` fills each rectangle if there is a background color, so Qt needn't erase it first.
  // Without one, Qt still has to draw what is behind the widget.
  setAttribute(Qt::WA_OpaquePaintEvent, background_ != SystemColor::kNone);
  setAttribute(Qt::WA_InputMethodEnabled);
  setMouseTracking(true);

  // In newer versions of Qt, the constructor of `QWidget` has already created an accessibility object. The
  // type of this widget wasn't known at that time, so the object is of the wrong type. Delete it, so that the
  // right one is created when a screen reader needs it.
  if (QAccessible::isActive())
    QAccessible::deleteAccessibleInterface(
        QAccessible::uniqueId(QAccessible::queryAccessibleInterface(this)));
}

ClientWidget::~ClientWidget() {
  // This must happen here, while the object is still a `ClientWidget` and its children exist.
  // Inside a `FramedWidget`, the handle belongs to the frame, so this only destroys the handles of
  // the children.
  DestroyWindowHandles(this);
}

ClientWidget* ClientWidget::FromWindow(ZWND window) {
  return dynamic_cast<ClientWidget*>(Wnd_ClientWidget(window));
}

// Inside a `FramedWidget`, this is the handle of the whole framed window. It is null once the
// window's entry has been removed.
ZWND ClientWidget::Handle() const {
  const WindowEntry* entry = FindEntry(this);
  return entry ? entry->handle : nullptr;
}

bool ClientWidget::event(QEvent* event) {
  switch (event->type()) {
    case QEvent::KeyPress:
    case QEvent::KeyRelease:
      // Keys that aren't handled reach `QWidget::event`, which moves the focus on Tab or leaves
      // the key to the parent widget.
      if (!isEnabled() || !HandleKey(*static_cast<QKeyEvent*>(event))) break;
      event->accept();
      return true;
    case QEvent::MouseMove:
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonRelease:
    case QEvent::MouseButtonDblClick: {
      auto* mouse = static_cast<QMouseEvent*>(event);
      // An open popup also receives clicks outside of it. Such a click closes the popup, and its
      // procedure never sees it.
      const bool closesPopup = window()->windowType() == Qt::Popup &&
                               event->type() == QEvent::MouseButtonPress &&
                               !window()->geometry().contains(mouse->globalPosition().toPoint());
      if (closesPopup)
        window()->close();
      else if (isEnabled())
        SendMouseMessage(Handle(), *mouse);
      // Accept the event even if the widget is disabled. Otherwise Qt would offer the click to the
      // parent widget.
      event->accept();
      return true;
    }
    case QEvent::Leave:
      Wnd_Send(Handle(), WM_MOUSELEAVE);
      break;
    case QEvent::ToolTip:
      if (!getTipAt) break;
      ShowTipAt(*this, static_cast<QHelpEvent*>(event)->pos());
      return true;
    default:
      break;
  }
  return QWidget::event(event);
}

bool ClientWidget::WantsDialogKey(uint32_t key) const {
  if (!qobject_cast<QDialog*>(window())) return true;
  // For Tab, either flag is enough. Return and Escape need DLGC_WANTALLKEYS; without it, they are
  // left to the dialog.
  return Wnd_Send(Handle(), WM_GETDLGCODE, key) & (DLGC_WANTALLKEYS | (key == VK_TAB ? DLGC_WANTTAB : 0));
}

bool ClientWidget::HandleKey(const QKeyEvent& event) {
  const Keystroke stroke{Key_FromEvent(event), Key_ModifiersFromEvent(event)};
  const bool down = event.type() == QEvent::KeyPress;
  // While a key is held down, Qt may report a release before each repeated press. Dropping these
  // releases gives the procedure several WM_KEYDOWN but just one final WM_KEYUP.
  if (!down && event.isAutoRepeat()) return true;
  const bool isDialogKey = stroke.key == VK_TAB || stroke.key == VK_RETURN || stroke.key == VK_ESCAPE;
  if (isDialogKey && !WantsDialogKey(stroke.key)) return false;

  // Ctrl+Alt counts as an ordinary combination, while Alt with another key, or the Alt key itself,
  // makes a system key message.
  const bool withAlt =
      (stroke.modifiers & kAltModifier && !(stroke.modifiers & kCtrlModifier)) || stroke.key == VK_MENU;
  const uint32_t message = withAlt ? (down ? WM_SYSKEYDOWN : WM_SYSKEYUP) : (down ? WM_KEYDOWN : WM_KEYUP);
  const intptr_t lparam = 1 | (event.isAutoRepeat() ? kKeyRepeated : 0);
  // Determine this before sending, since the message may move the focus. A key that a focused
  // child left unhandled also arrives here; it may act as a key, but its text must not be entered
  // in this window.
  const bool isFromChild = focusWidget() && focusWidget() != this;
  // A key without a code sends no key message, but can still enter text below.
  const bool taken = stroke.key != 0 && SendAndCheckHandled(Handle(), message, stroke.key, lparam);
  if (!down || isFromChild || (isDialogKey && !taken)) return taken;
  // `HandleText` comes first so that the text is sent even if the key message was already handled.
  return HandleText(GetTypedText(event, stroke), lparam) || taken;
}

bool ClientWidget::HandleText(const QString& text, intptr_t lparam) {
  bool taken = false;
  // Each code point makes one message, so a character such as U+1F600 isn't split into two
  // surrogates.
  for (const char32_t code : ConvertTypedText(text).toUcs4()) {
    const char32_t character = unicode_ ? code : platform::FromUnicode(code, 0);
    // A character that converts to 0 is not sent. It beeps and counts as taken, so that the key
    // isn't passed on to Qt.
    if (character == 0) Desk_Beep();
    taken |= character == 0 || SendAndCheckHandled(Handle(), WM_CHAR, character, lparam);
  }
  return taken;
}

void ClientWidget::inputMethodEvent(QInputMethodEvent* event) {
  // Only finished text is sent. Composing it turns "e" followed by U+0301 into the single
  // character U+00E9, and thus into one WM_CHAR instead of two.
  HandleText(event->commitString().normalized(QString::NormalizationForm_C), 1);
}

QVariant ClientWidget::inputMethodQuery(Qt::InputMethodQuery query) const {
  // Input methods use this rectangle to place their windows next to the caret.
  return query == Qt::ImCursorRectangle && !caret_.isEmpty() ? caret_ : QWidget::inputMethodQuery(query);
}

void ClientWidget::wheelEvent(QWheelEvent* event) {
  const auto send = [&](uint32_t message, int delta) {
    // The distance has to fit into a signed 16-bit word: 120 stays as it is, and 40000 becomes
    // 32767.
    const uintptr_t wparam = CombineWords(GetMouseFlags(*event), std::clamp(delta, -INT16_MAX, +INT16_MAX));
    if (delta != 0) Wnd_Send(Handle(), message, wparam, MakePointParam(FromQt(event->position().toPoint())));
  };
  send(WM_MOUSEWHEEL, event->angleDelta().y());
  // Qt counts a turn to the left as positive, but WM_MOUSEHWHEEL counts a turn to the right as
  // positive.
  send(WM_MOUSEHWHEEL, -event->angleDelta().x());
}

void ClientWidget::contextMenuEvent(QContextMenuEvent* event) {
  // The position (-1, -1) tells the procedure that the menu was not requested with the mouse.
  const ZPOINT point =
      event->reason() == QContextMenuEvent::Mouse ? FromQt(event->globalPos()) : ZPOINT{-1, -1};
  Wnd_Send(Handle(), WM_CONTEXTMENU, reinterpret_cast<uintptr_t>(Handle()), MakePointParam(point));
}

void ClientWidget::closeEvent(QCloseEvent* event) {
  RequestClose(this, event);
}

void ClientWidget::Paint(ZDC surface, const ZRECT& rect) {
  QPainter& painter = *Draw_Painter(surface);
  // Undoes the clipping and whatever the procedure changes, so that the next rectangle starts from
  // a clean state.
  const SavedState saved(surface);
  Draw_Clip(surface, rect);
  if (background_ != SystemColor::kNone)
    painter.fillRect(ToQt(rect), ToQColor(Style_Color(surface, background_)));
  Wnd_Send(Handle(), WM_PAINT, reinterpret_cast<uintptr_t>(surface), reinterpret_cast<intptr_t>(&rect));
}

void ClientWidget::paintEvent(QPaintEvent* event) {
  const SharedTimeLimit ofDrawings;
  QPainter painter(this);
  for (const QRect& rect : event->region())
    Draw_WithPainter(painter, [&](ZDC surface) { Paint(surface, FromQt(rect)); });
  // Only a repaint of the whole widget that finishes in time clears the flag. Repainting a 50x50
  // part of a larger widget may leave unfinished drawings elsewhere.
  isIncomplete_ = SharedTimeLimit::IsExpired() || (isIncomplete_ && event->region() != QRegion(rect()));
  if (!HasCaret() || togglesLeft_ % 2 != 0) return;
  // The difference to white inverts each pixel: 0 becomes 255, and 200 becomes 55. The caret is
  // drawn last, over the finished content.
  painter.setCompositionMode(QPainter::CompositionMode_Difference);
  Draw_WithPainter(painter, [&](ZDC surface) { Draw_Fill(surface, FromQt(caret_), kWhite); });
}

void ClientWidget::Scroll(int dx, int dy, const QRect& area) {
  const auto children = findChildren<QWidget*>(Qt::FindDirectChildrenOnly);
  const bool isCovered = std::ranges::any_of(children, [&](const QWidget* child) {
    return child->isVisible() && !child->isWindow() && child->geometry().intersects(area);
  });
  // Moving pixels would also move the images of children over the area, or drawings that are only
  // partly done. Repaint the area in these cases.
  if (isCovered || isIncomplete_ || IsPainting()) return update(area);
  scroll(dx, dy, area);
  // Scrolling moves the image of the caret too. With the caret at x = 10 and dx = 5, erase the
  // copy at 15 and draw the caret again at 10.
  if (HasCaret()) update(QRegion(caret_) + caret_.translated(dx, dy));
}

bool ClientWidget::HasCaret() const {
  // Without the check of `Handle()`, a widget without a handle would match when no window has the
  // focus, as both would be null.
  return !caret_.isEmpty() && Handle() && Wnd_GetFocus() == Handle();
}

void ClientWidget::SetCaret(const QRect& rect) {
  if (rect == caret_) return;
  // Erases the caret at its old place, so this must precede the assignment.
  if (HasCaret()) update(caret_);
  caret_ = rect;
  if (!HasCaret()) return;
  RestartCaret();
  QApplication::inputMethod()->update(Qt::ImCursorRectangle);
}

void ClientWidget::RestartCaret() {
  // The flash time covers one appearance and one disappearance: 1000 ms gives a toggle every 500
  // ms. If it is 0 or negative, the caret doesn't blink. The initial count is even, so the caret
  // is visible at once.
  const int period = QApplication::cursorFlashTime() / 2;
  togglesLeft_ = kMaxToggles;
  if (HasCaret() && period > 0)
    blinkTimer_.start(period, this);
  else
    blinkTimer_.stop();
  update(caret_);
}

void ClientWidget::timerEvent(QTimerEvent*) {
  // Zero is even, so the caret is visible when the timer stops.
  if (--togglesLeft_ == 0) blinkTimer_.stop();
  update(caret_);
}

void ClientWidget::SetSizeHints(QSize preferred, QSize minimum) {
  preferredSize_ = preferred;
  minimumSize_ = minimum;
  // The layout deals with the outer widget, whose hints include those of the client area. Call
  // this only while the window has a handle.
  Wnd_Widget(Handle())->updateGeometry();
}

FramedWidget::FramedWidget(QWidget* parent, const WindowClass& windowClass, uint32_t style)
    : QFrame(parent),
      client_(new ClientWidget(this, windowClass)),
      horizontal_(new ScrollBar(Qt::Horizontal, this)),
      vertical_(new ScrollBar(Qt::Vertical, this)) {
  if (style & WS_BORDER) setFrameStyle(QFrame::StyledPanel | QFrame::Sunken);
  horizontal_->setHidden(!(style & WS_HSCROLL));
  vertical_->setHidden(!(style & WS_VSCROLL));
  // Focus given to the frame goes to the client area, which handles the keys.
  setFocusProxy(client_);
}

FramedWidget::~FramedWidget() {
  DestroyWindowHandles(this);
}

QSize FramedWidget::ScrollBarSizes() const {
  // `isVisibleTo` also counts the bars while the window itself is still hidden, so the layout is
  // right before it is first shown.
  return {vertical_->isVisibleTo(this) ? vertical_->sizeHint().width() : 0,
          horizontal_->isVisibleTo(this) ? horizontal_->sizeHint().height() : 0};
}

void FramedWidget::ArrangeScrollBars() {
  const QRect inside = rect().marginsRemoved(QMargins() + frameWidth());
  const QSize bars = ScrollBarSizes();
  // With a size of 300x200, a frame of 1 and bars of 15, the inside is 298x198 and the client area
  // 283x183; the vertical bar starts at x = 284. In a tiny window, the size stops at 0 instead of
  // becoming negative.
  const QRect client(inside.topLeft(), (inside.size() - bars).expandedTo({0, 0}));
  client_->setGeometry(client);
  vertical_->setGeometry(client.x() + client.width(), client.y(), bars.width(), client.height());
  horizontal_->setGeometry(client.x(), client.y() + client.height(), client.width(), bars.height());
}

void FramedWidget::closeEvent(QCloseEvent* event) {
  RequestClose(this, event);
}

}  // namespace desk
