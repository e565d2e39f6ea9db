// Signals and the end of the desktop's session, as requests to close the main window.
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
#include "platform/desk/toolkit.h"
#include "platform/desk/window.h"
#include "platform/desk/windows/application.h"

namespace desk {
namespace {

constexpr int kRetryMilliseconds = 200;

ZWND mainWindow = nullptr;
int signalPipe[2] = {-1, -1};
bool closePending = false;
bool sessionIsEnding = false;

void OnSignal(int) {
  const int error = errno;
  [[maybe_unused]] const ssize_t written = write(signalPipe[1], "", 1);  // a full pipe has been told enough
  errno = error;
}

void BringQuestionToFront() {
  QWidget* question = QApplication::activeModalWidget();
  if (!question) return;
  Wnd_Activate(mainWindow);
  Wnd_Activate(Wnd_FromWidget(question));
}

// A question is the user's to answer, and what he has typed is his to keep.
bool MayCancel(const QWidget& dialog) {
  if (const auto* box = qobject_cast<const QMessageBox*>(&dialog)) return box->buttons().size() == 1;
  return std::ranges::none_of(dialog.findChildren<QWidget*>(), [](QWidget* control) {
    return Wnd_Send(Wnd_FromWidget(control), EM_CANUNDO) != 0;
  });
}

// Each dialog is asked once.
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

void CloseWhenFree() {
  // Whoever showed a dialog that has just been answered goes on first.
  if (DispatchScope::GetDepth() > 1 || Loop_IsBusy() || Wnd_IgnoresInput(mainWindow)) {
    QTimer::singleShot(kRetryMilliseconds, qApp, CloseWhenFree);
    return CancelDialog();
  }
  closePending = false;
  Wnd_ActivateForOtherProgram(mainWindow);  // one that comes only behind its question takes no input
  QTimer::singleShot(kRetryMilliseconds, qApp, BringQuestionToFront);  // whether to save, for one
  Wnd_Send(mainWindow, WM_CLOSE);
}

void TakeSignals() {
  for (char bytes[16]; read(signalPipe[0], bytes, sizeof bytes) > 0;) {
  }
  if (!std::exchange(closePending, true)) CloseWhenFree();
}

void AskForSessionEnd(QSessionManager& session) {
  sessionIsEnding = false;
  // When no question is allowed, another program has already kept the session.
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

void ResetSessionEnd() {
  sessionIsEnding = false;
}

void Loop_SetMainWindow(ZWND window) {
  Desk_Start();
  mainWindow = window;
  if (signalPipe[0] >= 0 || pipe2(signalPipe, O_CLOEXEC | O_NONBLOCK) != 0) return;

  [[maybe_unused]] static auto* volatile watch =
      new Subscription(Loop_WatchDescriptor(signalPipe[0], TakeSignals));
  for (int number : {SIGTERM, SIGINT, SIGHUP}) {
    struct sigaction action {};
    sigaction(number, nullptr, &action);
    if (action.sa_handler == SIG_IGN) continue;  // as under nohup
    action = {};
    action.sa_handler = OnSignal;
    action.sa_flags = SA_RESTART;
    sigaction(number, &action, nullptr);
  }
  QObject::connect(qApp, &QApplication::commitDataRequest, AskForSessionEnd);
  // Else the next session would start the program with the toolkit's name for this session, as if that were a
  // file.
  QObject::connect(qApp, &QApplication::saveStateRequest,
                   [](QSessionManager& session) { session.setRestartHint(QSessionManager::RestartNever); });
}

}  // namespace desk
