// Signals and the end of the desktop's session, as requests to close the main window.
#include <fcntl.h>
#include <signal.h>
#include <unistd.h>

#include <QApplication>
#include <QLineEdit>
#include <QMessageBox>
#include <QPlainTextEdit>
#include <QPointer>
#include <QSessionManager>
#include <QTextEdit>
#include <QTimer>

#include "platform/desk/desktop.h"
#include "platform/desk/loop.h"
#include "platform/desk/toolkit.h"
#include "platform/desk/window.h"
#include "platform/desk/windows/application.h"

namespace desk {
namespace {

constexpr int kRetryMilliseconds = 200;

ZWND main_window = nullptr;
int signal_pipe[2] = {-1, -1};
bool close_pending = false;
bool session_is_ending = false;

void OnSignal(int) {
  const int error = errno;
  [[maybe_unused]] const ssize_t written = write(signal_pipe[1], "", 1);  // a full pipe has been told enough
  errno = error;
}

void BringQuestionToFront() {
  QWidget* question = QApplication::activeModalWidget();
  if (!question) return;
  Wnd_Activate(main_window);
  Wnd_Activate(Wnd_FromWidget(question));
}

// A question is the user's to answer, and what he has typed is his to keep.
bool MayCancel(const QWidget& dialog) {
  if (const auto* box = qobject_cast<const QMessageBox*>(&dialog)) return box->buttons().size() == 1;
  const auto is_changed = [](const auto* edit) { return edit->document()->isModified(); };
  return std::ranges::none_of(dialog.findChildren<QLineEdit*>(), &QLineEdit::isModified) &&
         std::ranges::none_of(dialog.findChildren<QTextEdit*>(), is_changed) &&
         std::ranges::none_of(dialog.findChildren<QPlainTextEdit*>(), is_changed);
}

// Each dialog is asked once.
void CancelDialog() {
  static QPointer<QWidget> asked;
  if (IsShutOut(nullptr)) return;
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
  if (Dispatching::Depth() > 1 || Loop_IsBusy() || Wnd_IgnoresInput(main_window)) {
    QTimer::singleShot(kRetryMilliseconds, qApp, CloseWhenFree);
    return CancelDialog();
  }
  close_pending = false;
  QTimer::singleShot(kRetryMilliseconds, qApp, BringQuestionToFront);  // whether to save, for one
  Wnd_Send(main_window, WM_CLOSE);
}

void TakeSignals() {
  for (char bytes[16]; read(signal_pipe[0], bytes, sizeof bytes) > 0;) {
  }
  if (!std::exchange(close_pending, true)) CloseWhenFree();
}

void AskForSessionEnd(QSessionManager& session) {
  if (!Wnd_Exists(main_window)) return;
  session.allowsInteraction();
  session_is_ending = !Loop_IsBusy() && Wnd_Send(main_window, WM_QUERYENDSESSION) != 0;
  if (session_is_ending)
    session.release();
  else
    session.cancel();
}

}  // namespace

bool SessionIsEnding() {
  return session_is_ending;
}

void Loop_SetMainWindow(ZWND window) {
  Desk_Start();
  main_window = window;
  if (signal_pipe[0] >= 0 || pipe2(signal_pipe, O_CLOEXEC | O_NONBLOCK) != 0) return;

  [[maybe_unused]] static auto* volatile watch = new Subscription(Loop_Watch(signal_pipe[0], TakeSignals));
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
}

}  // namespace desk
