// Sends mouse and keyboard events in the same form as the window system.
#include <QAbstractButton>
#include <QApplication>
#include <QLabel>
#include <QMimeData>
#include <QPointer>
#include <QStyleOptionButton>
#include <QTest>
#include <QTextDocumentFragment>
#include <QTimer>
#include <QToolTip>
#include <QWindow>
#include <deque>

#include "platform/desk/loop.h"
#include "platform/desk/qt_interop.h"
#include "platform/desk/testing/driver_internals.h"
#include "platform/desk/testing/ui_driver.h"
#include "platform/desk/window_system/key_code_tables.h"
#include "platform/desk/window_system/qt_application.h"

namespace desk::test {
namespace {

// Handling an event can post more events, so one round isn't enough. The fixed number also ends
// the loop when a widget posts events endlessly.
constexpr int kProcessingRounds = 8;
constexpr int kTimeout = 30'000;  // milliseconds

// The buttons held now and the last pointer position on the screen. Both persist between calls, so
// a later release needs no window or point.
Qt::MouseButtons buttons;
QPointF pointer;
// Returns the window in which a mouse button was pressed. As on a real system, it receives all mouse events
// until the button is released, even if the test's own window has been destroyed in the meantime.
QPointer<QWindow>& PressedWindow() {
  static auto* window = new QPointer<QWindow>;
  return *window;
}

// Returns the time for the next mouse event. Unless `soon` is true, the time is late enough that Qt doesn't
// interpret two clicks as a double click.
int GetNextTimestamp(bool soon) {
  // With a double click interval of 400 ms, an ordinary event comes 800 ms after the previous one,
  // and a soon one 1 ms after it.
  return QTest::lastMouseTimestamp += soon ? 1 : 2 * QApplication::doubleClickInterval();
}

// A child widget yields the native window of its top-level window. The result is null for a
// missing or hidden widget.
QWindow* FindNativeWindow(const QWidget* widget) {
  return widget && widget->isVisible() ? widget->window()->windowHandle() : nullptr;
}

// Returns a window that receives the release of a mouse button if no other window is left. Without the
// release, Qt would continue to consider the button pressed.
QWindow* GetFallbackWindow() {
  static auto* window = new QWindow;
  return window;
}

void SendMouse(QEvent::Type type, ZWND window, ZPOINT point, uint32_t modifiers, Button button,
               bool soon = false) {
  constexpr Qt::MouseButton kButtons[] = {Qt::LeftButton, Qt::RightButton, Qt::MiddleButton};
  const Qt::MouseButton changed =
      type == QEvent::MouseMove ? Qt::NoButton : kButtons[static_cast<int>(button)];
  QWindow* target = FindNativeWindow(Wnd_Widget(window));
  // Without a visible window the pointer stays where it was, which is how a release with a null
  // window happens at the last position.
  if (target) pointer = ToQt(Wnd_ToScreen(window, point));
  // This must come before `buttons` is updated: the first press still goes to its own window, and
  // the last release still goes to the pressed one.
  if (buttons && PressedWindow()) target = PressedWindow();
  // Qt expects the state after the event, so a released button is already cleared here. Moves
  // change nothing, because `changed` is then `NoButton`.
  if (changed) buttons.setFlag(changed, type == QEvent::MouseButtonPress);
  if (!target && type == QEvent::MouseButtonRelease) target = GetFallbackWindow();
  // Undoes the flag set above for a press that can't be delivered. The second press of a double
  // click may find its window closed by the first click, so it doesn't fail the test. Moves are
  // dropped silently.
  if (!target) {
    buttons.setFlag(changed, false);
    if (type == QEvent::MouseButtonPress && !soon)
      ADD_FAILURE() << "the window to click is hidden or no longer exists";
    return;
  }

  if (type == QEvent::MouseButtonPress) PressedWindow() = target;
  // The local position is relative to the receiving window, which may not be the one passed in.
  qt_handleMouseEvent(target, target->mapFromGlobal(pointer), pointer, buttons, changed, type,
                      ToQtModifiers(modifiers), GetNextTimestamp(soon));
  ProcessPendingEvents();
}

QWindow* KeyWindow() {
  ProcessPendingEvents();
  // An open popup takes the keys although the window below it still has the focus.
  QWindow* window = FindNativeWindow(QApplication::activePopupWidget());
  if (!window) window = QApplication::focusWindow();
  if (!window) ADD_FAILURE() << "no window is active, so keys have no effect";
  return window;
}

void SendKey(QKeyCombination key, const QString& text) {
  // The key press may destroy the window, and then there is nothing to send the release to.
  const QPointer<QWindow> window = KeyWindow();
  if (!window) return;
  qt_handleKeyEvent(window, QEvent::KeyPress, key.key(), key.keyboardModifiers(), text);
  if (window) qt_handleKeyEvent(window, QEvent::KeyRelease, key.key(), key.keyboardModifiers(), text);
  ProcessPendingEvents();
}

QString GetKeyText(QKeyCombination key) {
  static const std::map<int, char> kControls = {
      {Qt::Key_Backspace, '\b'}, {Qt::Key_Tab, '\t'}, {Qt::Key_Return, '\r'}, {Qt::Key_Escape, '\x1B'}};
  // These keys have codes above 0xFF, so they must be looked up before the next check, which
  // returns no text for keys without a character.
  if (kControls.contains(key.key())) return QChar(kControls.at(key.key()));
  if (key.key() > 0xFF || key.keyboardModifiers() & Qt::ControlModifier) return {};
  // Letter keys have the codes of capitals: `Key_A` gives "a", with Shift "A", and with Ctrl no
  // text.
  const QChar character(static_cast<char16_t>(key.key()));
  return key.keyboardModifiers() & Qt::ShiftModifier ? character : character.toLower();
}

// Fails the test and returns null if the control can't be used, so callers must check the result.
ZWND FindUsableControl(ZWND dialog, int32_t id) {
  ProcessPendingEvents();
  const ZWND item = Wnd_FindById(dialog, id);
  if (Wnd_IsVisible(item) && Wnd_IsEnabled(item)) return item;
  ADD_FAILURE() << "control " << id << " is "
                << (!item                 ? "missing"
                    : Wnd_IsVisible(item) ? "disabled"
                                          : "hidden");
  return nullptr;
}

// Returns the point at which to click a control. A check box or radio button may be wider than its text, and
// doesn't react to clicks on the empty part.
ZPOINT GetClickPosition(ZWND item) {
  const ZRECT rect = Wnd_GetClientRect(item);
  const QWidget* widget = Wnd_Widget(item);
  if (!widget->inherits("QCheckBox") && !widget->inherits("QRadioButton")) return rect.Center();
  QStyleOptionButton option;
  option.initFrom(widget);
  return FromQt(widget->style()->subElementRect(QStyle::SE_CheckBoxIndicator, &option, widget).center());
}

// The remaining steps of `RunSteps`. While one step is waiting for input, the timer starts the next one.
struct Script {
  std::deque<std::function<void()>> steps;
  // The result of `GetDispatchDepth` when the innermost call to `ProcessPendingEvents` started. Shows whether
  // a step is running an event loop of its own.
  int processingDepth = -1;
  // Set only while `RunSteps` is active, which is also how a nested call recognizes that it isn't
  // the outermost.
  QTimer* watch = nullptr;
  QDeadlineTimer deadline;
};

Script& TheScript() {
  static auto* script = new Script;
  return *script;
}

void RunNextStep() {
  Script& script = TheScript();
  // The step is taken out of the queue before it runs, because it may not return until
  // `WatchScript` has run the steps after it.
  const std::function<void()> step = std::move(script.steps.front());
  script.steps.pop_front();
  script.deadline.setRemainingTime(kTimeout);
  step();
}

void WatchScript() {
  Script& script = TheScript();
  // Started again first, because the step run below may block in a loop of its own, which needs
  // further ticks.
  script.watch->start(1);
  // A timer handled directly by `ProcessPendingEvents` is one level deeper than the recorded
  // depth. With 0 recorded, a depth of 1 is ordinary, and any other depth means that another loop
  // is running.
  const bool inOtherLoop = GetDispatchDepth() != script.processingDepth + 1;
  // Only a loop that holds the mouse or shows a popup is given the next step. In other loops, such
  // as that of a modal dialog, the steps wait.
  if (!inOtherLoop || !(Wnd_GetCapture() || QApplication::activePopupWidget())) return;
  if (!script.steps.empty()) return RunNextStep();
  if (!script.deadline.hasExpired()) return;
  ADD_FAILURE() << "a drag or a menu is waiting for input that the test does not send";
  // Ends the drag or closes the menu, so that the blocked step can return and the test can finish.
  ReleaseMouseButtons();
  if (QWidget* popup = QApplication::activePopupWidget()) popup->close();
}

}  // namespace

void ReleaseMouseButtons() {
  // With a null window, the release goes to the window that was pressed, or to the fallback
  // window.
  for (const Button button : {Button::kLeft, Button::kRight, Button::kMiddle})
    if (buttons) SendMouse(QEvent::MouseButtonRelease, nullptr, {}, 0, button);
}

void ProcessPendingEvents() {
  // Calls can be nested, so the depth of the outer call is restored at the end.
  const int outer = std::exchange(TheScript().processingDepth, GetDispatchDepth());
  for (int round = 0; round < kProcessingRounds; ++round) {
    QApplication::processEvents();
    // `processEvents` doesn't carry out `deleteLater`, so this does. In a nested call it is left
    // out, because callers further up may still use those objects.
    if (GetDispatchDepth() == 0) QApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
  }
  TheScript().processingDepth = outer;
}

// Checks the condition only after handling events. A timeout doesn't fail the test by itself, so
// the caller must check the result.
bool WaitUntil(const std::function<bool()>& isDone) {
  for (const QDeadlineTimer deadline(kTimeout); !deadline.hasExpired(); QTest::qSleep(1)) {
    ProcessPendingEvents();
    if (isDone()) return true;
  }
  return false;
}

void RunSteps(std::vector<std::function<void()>> steps) {
  Script& script = TheScript();
  const bool isOutermost = !script.watch;
  if (isOutermost) {
    script.watch = new QTimer;
    script.watch->setSingleShot(true);
    QObject::connect(script.watch, &QTimer::timeout, WatchScript);
    script.watch->start(1);
  }
  // A nested call puts its steps in front of those still waiting. If 2 are waiting and 3 are
  // added, it runs until 2 are left. The size is compared because `WatchScript` may have taken
  // some of the steps.
  const size_t later = script.steps.size();
  script.steps.insert(script.steps.begin(), steps.begin(), steps.end());
  while (script.steps.size() > later) RunNextStep();
  if (isOutermost) delete std::exchange(script.watch, nullptr);
}

void MoveMouse(ZWND window, ZPOINT point, uint32_t modifiers) {
  SendMouse(QEvent::MouseMove, window, point, modifiers, Button::kLeft);
}

void PressMouse(ZWND window, ZPOINT point, uint32_t modifiers, Button button) {
  SendMouse(QEvent::MouseButtonPress, window, point, modifiers, button);
}

void ReleaseMouse(ZWND window, ZPOINT point, uint32_t modifiers, Button button) {
  SendMouse(QEvent::MouseButtonRelease, window, point, modifiers, button);
}

// Written as steps because the press may start a drag or open a menu and not return. The release
// then runs inside that loop.
void Click(ZWND window, ZPOINT point, uint32_t modifiers, Button button) {
  ProcessPendingEvents();
  // The window may move when the button is pressed, but the mouse pointer doesn't. So the button is released
  // without specifying a position.
  RunSteps({[=] { PressMouse(window, point, modifiers, button); },
            [=] { ReleaseMouse(nullptr, {}, modifiers, button); }});
}

void DoubleClick(ZWND window, ZPOINT point, uint32_t modifiers) {
  // Releases pass a null window and so happen at the pointer. The first press isn't sent this way,
  // so it can't form a double click with an earlier click.
  const auto soon = [=](QEvent::Type type) {
    return [=] {
      SendMouse(type, type == QEvent::MouseButtonPress ? window : nullptr, point, modifiers, Button::kLeft,
                true);
    };
  };
  ProcessPendingEvents();
  RunSteps({[=] { PressMouse(window, point, modifiers); }, soon(QEvent::MouseButtonRelease),
            soon(QEvent::MouseButtonPress), soon(QEvent::MouseButtonRelease)});
}

void Drag(ZWND window, ZPOINT from, ZPOINT to, uint32_t modifiers) {
  ProcessPendingEvents();
  // Calculate the points in screen coordinates, because the window may move during the drag.
  const auto moveTo = [=, origin = Wnd_ToScreen(window, ZPOINT{})](ZPOINT point) {
    // Converted back when the step runs. If the window has moved 5 to the right, client point 20
    // becomes 15, and the pointer still reaches the intended place on the screen.
    return [=] { MoveMouse(window, Wnd_FromScreen(window, origin + point), modifiers); };
  };
  // The pointer passes the middle first: a drag from (10, 10) to (50, 30) goes through (30, 20).
  RunSteps({[=] { PressMouse(window, from, modifiers); }, moveTo({(from.x + to.x) / 2, (from.y + to.y) / 2}),
            moveTo(to), [=] { ReleaseMouse(nullptr, {}, modifiers); }});
}

void TurnWheel(ZWND window, ZPOINT point, int32_t delta, uint32_t modifiers) {
  ProcessPendingEvents();
  QWindow* target = FindNativeWindow(Wnd_Widget(window));
  ASSERT_TRUE(target) << "the window is hidden or no longer exists";
  pointer = ToQt(Wnd_ToScreen(window, point));
  QWheelEvent event(target->mapFromGlobal(pointer), pointer, {}, {0, delta}, buttons,
                    ToQtModifiers(modifiers), Qt::NoScrollPhase, false);
  // Marks the event as coming from the window system. `sendEvent` would clear the mark, so
  // `notify` is called directly.
  QSpontaneKeyEvent::setSpontaneous(&event);
  qApp->notify(target, &event);
  ProcessPendingEvents();
}

void ClickControl(ZWND dialog, int32_t id) {
  if (const ZWND item = FindUsableControl(dialog, id)) Click(item, GetClickPosition(item));
}

std::string GetTipAt(ZWND window, ZPOINT point) {
  MoveMouse(window, point);
  const QPoint onScreen = ToQt(Wnd_ToScreen(window, point));
  QWidget* top = Wnd_Widget(Wnd_GetTopLevel(window));
  QWidget* under = top ? top->childAt(top->mapFromGlobal(onScreen)) : nullptr;
  // `childAt` finds nothing if the point is on the top-level window itself.
  if (!under) under = top;
  if (!under) return {};
  // Sent directly, so there is no need to wait until the pointer has rested.
  QHelpEvent event(QEvent::ToolTip, under->mapFromGlobal(onScreen), onScreen);
  QApplication::sendEvent(under, &event);

  QString text;
  for (QWidget* tip : QApplication::topLevelWidgets()) {
    auto* label = qobject_cast<QLabel*>(tip);
    if (!label || !label->isVisible() || label->windowType() != Qt::ToolTip) continue;
    // Markup is reduced to what the user reads: "<b>Save</b>" gives "Save".
    const bool isRich = label->textFormat() != Qt::PlainText && Qt::mightBeRichText(label->text());
    text = isRich ? QTextDocumentFragment::fromHtml(label->text()).toPlainText() : label->text();
    // Hidden so that the next call doesn't find this tip again.
    label->hide();
  }
  Wnd_HideTip();
  return FromQt(text);
}

void DropFiles(ZWND window, const std::vector<std::string>& paths) {
  QWidget* widget = Wnd_ClientWidget(window);
  ASSERT_TRUE(widget) << "the window no longer exists";
  QByteArray list;
  for (const std::string& path : paths)
    list += "file://" + QByteArray::fromStdString(path).toPercentEncoding("/") + "\r\n";
  QMimeData data;
  data.setData("text/uri-list", list);
  // Only the drop itself is sent, without the enter and move events of a real drag.
  QDropEvent event(widget->rect().center(), Qt::CopyAction, &data, Qt::NoButton, Qt::NoModifier);
  QApplication::sendEvent(widget, &event);
  ProcessPendingEvents();
}

void PressAndReleaseKey(uint32_t key, uint32_t modifiers) {
  QKeyCombination stroke = ToQtKey({key, modifiers});
  // Qt reports Shift+Tab as a key of its own.
  if (key == VK_TAB && modifiers & kShiftModifier)
    stroke = QKeyCombination(stroke.keyboardModifiers(), Qt::Key_Backtab);
  SendKey(stroke, GetKeyText(stroke));
}

void TypeCharacters(std::string_view utf8) {
  // Goes by code points, so a character outside the basic plane is one key press, not two
  // surrogates.
  for (const char32_t code : QString::fromUtf8(utf8.data(), std::ssize(utf8)).toUcs4()) {
    // A newline becomes the Return key, and other control characters serve as key codes
    // themselves. Everything else carries its own text, so "A" is sent as Shift with `Key_A` and
    // the text "A".
    if (code < ' ')
      PressAndReleaseKey(code == '\n' ? VK_RETURN : code);
    else
      SendKey(QKeyCombination(QChar::isUpper(code) ? Qt::ShiftModifier : Qt::NoModifier,
                              Qt::Key(QChar::toUpper(code))),
              QString::fromUcs4(&code, 1));
  }
}

void ComposeText(std::string_view utf8) {
  // `KeyWindow` has already failed the test if no window is active.
  if (!KeyWindow()) return;
  QInputMethodEvent event;
  event.setCommitString(QString::fromUtf8(utf8.data(), std::ssize(utf8)));
  QApplication::sendEvent(QApplication::focusObject(), &event);
  ProcessPendingEvents();
}

void TypeInto(ZWND dialog, int32_t id, std::string_view utf8) {
  const ZWND item = FindUsableControl(dialog, id);
  if (!item) return;
  Wnd_SetFocus(item);
  ProcessPendingEvents();
  // Called by name, because the widget with the focus can be of various classes and may not be the
  // control itself.
  QMetaObject::invokeMethod(Wnd_Widget(Wnd_GetFocus()), "selectAll");
  // Typing replaces the selected text, but with nothing to type it must be deleted explicitly.
  if (utf8.empty()) PressAndReleaseKey(VK_BACK);
  TypeCharacters(utf8);
}

}  // namespace desk::test
