// The keyboard focus that `Wnd_GetFocus` returns. It usually follows Qt's focus, with two differences: it
// stays in its window while a menu is open, and it changes immediately, even if the desktop hasn't activated
// the new window yet.
#include "platform/desk/window_system/keyboard_focus.h"

#include <QApplication>
#include <QComboBox>
#include <QLineEdit>
#include <QMenuBar>
#include <QPointer>
#include <QTimer>
#include <QWindow>

#include "platform/desk/loop.h"
#include "platform/desk/window_system/qt_application.h"
#include "platform/desk/window_system/widget_for_custom_windows.h"
#include "platform/desk/window_system/window_handles.h"

namespace desk {
namespace {

ZWND focus = nullptr;

void ChangeFocus(ZWND window) {
  const ZWND before = std::exchange(focus, window);
  if (before == window) return;
  if (ClientWidget* own = ClientWidget::FromWindow(before)) own->RestartCaret();
  Wnd_Send(before, WM_KILLFOCUS, reinterpret_cast<uintptr_t>(window));
  if (focus != window) return;
  if (ClientWidget* own = ClientWidget::FromWindow(window)) own->RestartCaret();
  if (QWidget* widget = Wnd_ClientWidget(window)) AnnounceFocus(widget);
  Wnd_Send(window, WM_SETFOCUS, reinterpret_cast<uintptr_t>(before));
}

// Reports whether the widget is part of a menu or of the open list of a combo box. These take Qt's focus only
// for a moment.
bool IsMenuOrDropDownList(QWidget* widget) {
  const WindowEntry* top = FindEntry(widget->window());
  return qobject_cast<QMenuBar*>(widget) ||
         (widget->window()->windowType() == Qt::Popup && !(top && top->procedure));
}

void OnQtFocusChanged(QWidget* widget) {
  if (widget && IsMenuOrDropDownList(widget)) return;
  if (auto* combo = qobject_cast<QComboBox*>(widget); combo && combo->lineEdit()) widget = combo->lineEdit();
  ChangeFocus(Wnd_FromWidget(widget));
}

bool IsBehindModalDialog(const QWidget* widget) {
  const QWidget* modal = QApplication::activeModalWidget();
  while (widget && widget != modal) widget = widget->parentWidget();
  return modal && !widget;
}

// Hides a window so that the desktop can place it again. If the window is minimized, also resets this state,
// so that a single request shows and restores the window. If there were two separate requests, some window
// managers might leave the window invisible.
void HideAndRestore(QWidget* window) {
  window->hide();
  window->setWindowState(window->windowState() & ~Qt::WindowMinimized);
}

// Shows a window. If the window hasn't appeared on the screen after half a second, hides it and shows it
// again. This is necessary because some window managers lose a window that is shown again immediately after
// it was hidden. They may even display it first and lose it afterward. Other window managers always keep the
// window on another workspace because of a rule that the user has set. In that case, the function gives up
// after several tries.
void ShowUntilItAppears(QWidget* window, int tries = 10) {
  constexpr int kRetryMilliseconds = 500;
  window->show();
  QTimer::singleShot(kRetryMilliseconds, window, [window, tries] {
    if (tries == 0 || !window->isVisible() || window->windowHandle()->isExposed()) return;
    if (HasAppeared(window) && window->isMinimized()) return;  // the user has minimized it in the meantime
    const bool mayHide = !QApplication::activeModalWidget();
    if (mayHide) HideAndRestore(window);
    ShowUntilItAppears(window, tries - mayHide);
  });
}

// Hides a window and shows it again, so that it appears on the current workspace. Does the same with the
// windows that it owns, because they would otherwise stay on the other workspace.
void HideAndShowAgain(QWidget* window) {
  QWidgetList all = window->findChildren<QWidget*>();
  all.prepend(window);
  all.removeIf([](const QWidget* one) { return !one->isWindow() || !one->isVisible(); });
  for (QWidget* one : all) HideAndRestore(one);
  for (QWidget* one : all) ShowUntilItAppears(one);
}

}  // namespace

void StartFocusTracking() {
  QObject::connect(qApp, &QApplication::focusChanged, [](QWidget*, QWidget* now) { OnQtFocusChanged(now); });
}

void RemoveFocusFrom(ZWND window) {
  if (Wnd_IsWithin(focus, window)) ChangeFocus(nullptr);
}

void Wnd_SetFocus(ZWND window) {
  const QPointer<QWidget> widget = Wnd_ClientWidget(window);
  if (!widget || !widget->isEnabled()) return;
  widget->setFocus(Qt::OtherFocusReason);
  if (!widget) return;

  QWidget* top = widget->window();
  if (!top->isVisible() || IsBehindModalDialog(top)) return;
  // If no window of this program is active, the user may be typing in another program, so don't take the
  // focus away from there.
  const bool mayActivate = QApplication::activeWindow() || QApplication::platformName() == "offscreen";
  if (top != QApplication::activeWindow() && mayActivate) top->activateWindow();
  OnQtFocusChanged(top->focusWidget());
}

ZWND Wnd_GetFocus() {
  return Wnd_Exists(focus) ? focus : nullptr;
}

void Wnd_Activate(ZWND window) {
  const QWidget* widget = Wnd_Widget(window);
  if (!widget) return;
  QWidget* top = widget->window();
  // Some window managers leave an activated window on a workspace that the user doesn't see, but they place a
  // newly shown window on the current workspace. So hide the window and show it again, with two exceptions. A
  // window that has only just been shown is still waiting to be placed. And if a modal dialog is open, hiding
  // the windows could close it.
  if (QApplication::platformName() == "xcb" && top->isVisible() && !QApplication::activeModalWidget() &&
      HasAppeared(top) && !top->windowHandle()->isExposed()) {
    HideAndShowAgain(top);
  } else if (top->isMinimized()) {
    top->setWindowState(top->windowState() & ~Qt::WindowMinimized);
  }
  top->raise();
  top->activateWindow();
}

// Some desktops reject a request to activate a window if the request is older than the user's last key press.
// Qt sends the time of the last event that this program has received, which may be too old. Setting the
// window's title again informs Qt of the current time. A second request then succeeds, unless the user has
// pressed another key in the meantime.
void Wnd_ActivateForOtherProgram(ZWND window) {
  constexpr int32_t kMaxPauseBetweenLetters = 300;
  const QWidget* widget = Wnd_Widget(window);
  if (!widget) return;
  Wnd_Activate(window);
  if (QWindow* native = widget->window()->windowHandle()) native->setTitle(native->title());
  Loop_ProcessWindowEvents(nullptr, kMaxPauseBetweenLetters);
  Wnd_Activate(window);
}

ZWND Wnd_GetActive() {
  return Wnd_FromWidget(QApplication::activeWindow());
}

}  // namespace desk
