// Closes the main window if the process receives a termination signal or the desktop session ends.
#include <fcntl.h>
#include <signal.h>
#include <unistd.h>

#include <QApplication>
#include <QMessageBox>
#include <QPointer>
#include <QSessionManager>
#include <QTimer>

#include "platform/desk/desktop.h"
#include "platform/desk/loop.h"
#include "platform/desk/qt_interop.h"
#include "platform/desk/window.h"
#include "platform/desk/window_system/qt_application.h"

namespace desk {
namespace {

constexpr int kRetryMilliseconds = 200;

ZWND mainWindow = nullptr;
int signalPipe[2] = {-1, -1};
bool closePending = false;
bool sessionIsEnding = false;

void OnSignal(int) {
  const int error = errno;
  // If the pipe is full, the event loop has already been notified, so this byte isn't needed.
  [[maybe_unused]] const ssize_t written = write(signalPipe[1], "", 1);
  errno = error;
}

void BringQuestionToFront() {
  QWidget* question = QApplication::activeModalWidget();
  if (!question) return;
  Wnd_Activate(mainWindow);
  Wnd_Activate(Wnd_FromWidget(question));
}

// Reports whether a dialog can be canceled without asking the user. This isn't possible if the dialog is a
// question, or if the user has changed the text of a control.
bool MayCancel(const QWidget& dialog) {
  if (const auto* box = qobject_cast<const QMessageBox*>(&dialog)) return box->buttons().size() == 1;
  return std::ranges::none_of(dialog.findChildren<QWidget*>(), [](QWidget* control) {
    return Wnd_Send(Wnd_FromWidget(control), EM_CANUNDO) != 0;
  });
}

// Closes an open menu, and cancels the open dialog. If the user has to answer the dialog, brings it to the
// front instead. If this function is called again for the same dialog, it only closes the menu.
void CancelDialog() {
  static QPointer<QWidget> asked;
  if (IsInputBlocked(nullptr)) return;
  if (QWidget* popup = QApplication::activePopupWidget()) popup->close();
  QWidget* dialog = QApplication::activeModalWidget();
  if (!dialog || dialog == asked || Wnd_IgnoresInput(Wnd_FromWidget(dialog))) return;
  asked = dialog;
  if (MayCancel(*dialog))
    dialog->close();
  else
    BringQuestionToFront();
}

void CloseWhenIdle() {
  // Try again later if anything is still running, such as the function that opened the last dialog.
  if (DispatchScope::GetDepth() > 1 || Loop_IsBusy() || Wnd_IgnoresInput(mainWindow)) {
    QTimer::singleShot(kRetryMilliseconds, qApp, CloseWhenIdle);
    return CancelDialog();
  }
  closePending = false;
  // Activate the main window before it asks a question. If it came to the front later, it would take the
  // keyboard focus away from the question, but could not accept any input itself.
  Wnd_ActivateForOtherProgram(mainWindow);
  // If the window asks whether to save changes, for example, this question must be in front of all other
  // windows.
  QTimer::singleShot(kRetryMilliseconds, qApp, BringQuestionToFront);
  Wnd_Send(mainWindow, WM_CLOSE);
}

void HandleSignals() {
  for (char bytes[16]; read(signalPipe[0], bytes, sizeof bytes) > 0;) {
  }
  if (!std::exchange(closePending, true)) CloseWhenIdle();
}

void OnSessionEnd(QSessionManager& session) {
  sessionIsEnding = false;
  // If questions aren't allowed, another program has already prevented the session from ending, so there is
  // nothing to do.
  if (!Wnd_Exists(mainWindow) || !session.allowsInteraction()) return;
  if (Loop_IsBusy())
    BringQuestionToFront();
  else
    Wnd_ActivateForOtherProgram(mainWindow);
  sessionIsEnding = !Loop_IsBusy() && Wnd_Send(mainWindow, WM_QUERYENDSESSION) != 0;
  if (sessionIsEnding)
    session.release();
  else
    session.cancel();
}

}  // namespace

bool IsSessionEnding() {
  return sessionIsEnding;
}

void WithdrawSessionEndConsent() {
  sessionIsEnding = false;
}

void Loop_SetMainWindow(ZWND window) {
  Desk_InitializeToolkit();
  mainWindow = window;
  if (signalPipe[0] >= 0 || pipe2(signalPipe, O_CLOEXEC | O_NONBLOCK) != 0) return;

  [[maybe_unused]] static auto* volatile watch =
      new Subscription(Loop_WatchDescriptor(signalPipe[0], HandleSignals));
  for (int number : {SIGTERM, SIGINT, SIGHUP}) {
    struct sigaction action {};
    sigaction(number, nullptr, &action);
    if (action.sa_handler == SIG_IGN) continue;  // for example, because the program was started with nohup
    action = {};
    action.sa_handler = OnSignal;
    action.sa_flags = SA_RESTART;
    sigaction(number, &action, nullptr);
  }
  QObject::connect(qApp, &QApplication::commitDataRequest, OnSessionEnd);
  // Prevents the desktop from restarting the program in the next session. It would pass Qt's session ID on
  // the command line, and the program would interpret this ID as a file name.
  QObject::connect(qApp, &QApplication::saveStateRequest,
                   [](QSessionManager& session) { session.setRestartHint(QSessionManager::RestartNever); });
}

}  // namespace desk
