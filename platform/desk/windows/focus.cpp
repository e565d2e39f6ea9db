// The focus as windows know it. It follows the toolkit's, but stays where it is while a menu is open, and
// does not wait for the desktop to activate a window.
#include "platform/desk/windows/focus.h"

#include <QApplication>
#include <QComboBox>
#include <QLineEdit>
#include <QMenuBar>
#include <QPointer>
#include <QTimer>
#include <QWindow>

#include "platform/desk/loop.h"
#include "platform/desk/windows/application.h"
#include "platform/desk/windows/client_widget.h"
#include "platform/desk/windows/handles.h"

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

// A menu, or the open list of a combo box.
bool IsPassing(QWidget* widget) {
  const WindowEntry* top = FindEntry(widget->window());
  return qobject_cast<QMenuBar*>(widget) ||
         (widget->window()->windowType() == Qt::Popup && !(top && top->procedure));
}

void FollowToolkit(QWidget* widget) {
  if (widget && IsPassing(widget)) return;
  if (auto* combo = qobject_cast<QComboBox*>(widget); combo && combo->lineEdit()) widget = combo->lineEdit();
  ChangeFocus(Wnd_FromWidget(widget));
}

bool IsBehindModalDialog(const QWidget* widget) {
  const QWidget* modal = QApplication::activeModalWidget();
  while (widget && widget != modal) widget = widget->parentWidget();
  return modal && !widget;
}

// What was minimized must come back in the same step: the window manager might carry out one of two after the
// other, and leave the window out of sight.
void HideForNewPlace(QWidget* window) {
  window->hide();
  window->setWindowState(window->windowState() & ~Qt::WindowMinimized);
}

// Some window managers forget a window that is hidden and shown at once, also after they have shown it.
// Others keep it on another workspace, by a rule of the user's, and there it is left in the end.
void ShowUntilItAppears(QWidget* window, int tries = 10) {
  constexpr int kPatience = 500;
  window->show();
  QTimer::singleShot(kPatience, window, [window, tries] {
    if (tries == 0 || !window->isVisible() || window->windowHandle()->isExposed()) return;
    if (HasAppeared(window) && window->isMinimized()) return;  // by the user
    const bool mayHide = !QApplication::activeModalWidget();
    if (mayHide) HideForNewPlace(window);
    ShowUntilItAppears(window, tries - mayHide);
  });
}

// With the windows that it owns, or those would stay where they are.
void ShowAnew(QWidget* window) {
  QWidgetList all = window->findChildren<QWidget*>();
  all.prepend(window);
  all.removeIf([](const QWidget* one) { return !one->isWindow() || !one->isVisible(); });
  for (QWidget* one : all) HideForNewPlace(one);
  for (QWidget* one : all) ShowUntilItAppears(one);
}

}  // namespace

void StartFocus() {
  QObject::connect(qApp, &QApplication::focusChanged, [](QWidget*, QWidget* now) { FollowToolkit(now); });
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
  // Never away from another program, in which the user may be typing.
  const bool mayActivate = QApplication::activeWindow() || QApplication::platformName() == "offscreen";
  if (top != QApplication::activeWindow() && mayActivate) top->activateWindow();
  FollowToolkit(top->focusWidget());
}

ZWND Wnd_GetFocus() {
  return Wnd_Exists(focus) ? focus : nullptr;
}

void Wnd_Activate(ZWND window) {
  const QWidget* widget = Wnd_Widget(window);
  if (!widget) return;
  QWidget* top = widget->window();
  // Some window managers leave a window on the workspace where nobody sees it, and show a new one on this.
  // One that was shown just now only waits for its place; and what a dialog covers is of no use without that.
  if (QApplication::platformName() == "xcb" && top->isVisible() && !QApplication::activeModalWidget() &&
      HasAppeared(top) && !top->windowHandle()->isExposed()) {
    ShowAnew(top);
  } else if (top->isMinimized()) {
    top->setWindowState(top->windowState() & ~Qt::WindowMinimized);
  }
  top->raise();
  top->activateWindow();
}

// Some desktops refuse a request that is older than the user's last key, and the toolkit dates it by what
// this program saw last. A title that is set anew tells it the present time: then a second request is
// granted, unless the user has pressed a key since.
void Wnd_ActivateForOtherProgram(ZWND window) {
  constexpr int32_t kLongestPauseBetweenLetters = 300;
  const QWidget* widget = Wnd_Widget(window);
  if (!widget) return;
  Wnd_Activate(window);
  if (QWindow* native = widget->window()->windowHandle()) native->setTitle(native->title());
  Loop_PumpWindow(nullptr, kLongestPauseBetweenLetters);
  Wnd_Activate(window);
}

ZWND Wnd_GetActive() {
  return Wnd_FromWidget(QApplication::activeWindow());
}

}  // namespace desk
