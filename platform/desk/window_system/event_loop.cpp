// The event loops, and everything that they handle apart from input: posted messages, timers, file
// descriptors and idle work.
#include "platform/desk/loop.h"

#include <QAbstractEventDispatcher>
#include <QApplication>
#include <QDeadlineTimer>
#include <QPointer>
#include <QSocketNotifier>
#include <deque>
#include <mutex>

#include "platform/desk/clipboard.h"
#include "platform/desk/desktop.h"
#include "platform/desk/window_system/keyboard_and_mouse_input.h"
#include "platform/desk/window_system/qt_application.h"
#include "platform/desk/window_system/window_handles.h"

namespace desk {
namespace {

struct Posted {
  ZWND window;  // null for a callback from `Loop_PostCallback`
  std::function<void()> deliver;
};

struct Loops {
  std::mutex mutex;  // protects the next three members, which other threads use too
  std::deque<Posted> posted;
  bool isWakeUpPending = false;
  QObject* context = nullptr;

  QTimer* idleTimer = nullptr;
  std::function<bool()> idleHandler;
  bool isIdleRequested = false;
  int innerLoops = 0;
  // Set while `Loop_ProcessWindowEvents` is running: the only window that receives input and messages, or
  // null if no window does. If calls are nested, this is the window of the innermost call.
  std::optional<ZWND> onlyWindow;
  const QWidget* modalBeforePump = nullptr;
  std::vector<QPointer<QSocketNotifier>> waitingDescriptors;
  std::optional<int> quitCode;
  bool running = false;
};

Loops& GetLoops() {
  static auto* loops = new Loops;
  return *loops;
}

void DeliverPosted();

void Wake() {
  Loops& loops = GetLoops();
  const std::lock_guard lock(loops.mutex);
  if (!loops.context || loops.posted.empty() || std::exchange(loops.isWakeUpPending, true)) return;
  QMetaObject::invokeMethod(loops.context, DeliverPosted, Qt::QueuedConnection);
}

void Post(Posted posted) {
  {
    const std::lock_guard lock(GetLoops().mutex);
    GetLoops().posted.push_back(std::move(posted));
  }
  Wake();
}

std::optional<Posted> TakePosted() {
  Loops& loops = GetLoops();
  const std::lock_guard lock(loops.mutex);
  const auto next = std::ranges::find_if(
      loops.posted, [](const Posted& one) { return !IsInputBlocked(Wnd_Widget(one.window)); });
  if (next == loops.posted.end()) return std::nullopt;
  Posted taken = std::move(*next);
  loops.posted.erase(next);
  return taken;
}

// Only delivers the messages that are in the queue at the beginning. Otherwise, a window that keeps posting
// messages to itself would prevent input from being handled.
void DeliverPosted() {
  Loops& loops = GetLoops();
  size_t count = 0;
  {
    const std::lock_guard lock(loops.mutex);
    loops.isWakeUpPending = false;
    count = loops.posted.size();
  }
  for (; count > 0; --count) {
    const std::optional<Posted> next = TakePosted();
    if (!next) return;
    // Schedule the next delivery before this one. If this message starts an inner loop, that loop can then
    // deliver the rest of the queue.
    Wake();
    RunCatchingExceptions(next->deliver);
    Loop_RequestIdleCall();
  }
}

void DoIdleWork() {
  Loops& loops = GetLoops();
  if (DispatchScope::GetDepth() > 1 || Loop_IsBusy()) return;
  DeletePendingWidgets();
  if (!std::exchange(loops.isIdleRequested, false) || !loops.idleHandler) return;
  RunCatchingExceptions([&, handler = loops.idleHandler] {
    if (handler()) loops.isIdleRequested = true;
  });
}

// Exists for as long as one of the event loops in this file is running inside another loop.
class InnerLoop {
 public:
  explicit InnerLoop(std::optional<ZWND> onlyWindow) {
    Desk_InitializeToolkit();
    ++GetLoops().innerLoops;
    outer_ = std::exchange(GetLoops().onlyWindow, onlyWindow);
  }
  ~InnerLoop() {
    Loops& loops = GetLoops();
    --loops.innerLoops;
    if (std::exchange(loops.onlyWindow, outer_) == outer_) return;
    for (const auto& notifier : std::exchange(loops.waitingDescriptors, {}))
      if (notifier) notifier->setEnabled(true);
    Wake();
  }

 private:
  DispatchScope dispatching_;
  std::optional<ZWND> outer_;
};

void Pump(int32_t milliseconds, QEventLoop::ProcessEventsFlags flags) {
  const QDeadlineTimer deadline(milliseconds, Qt::PreciseTimer);
  QApplication::processEvents(flags);
  QTimer alarm;
  alarm.setTimerType(Qt::PreciseTimer);
  while (!deadline.hasExpired()) {
    alarm.start(static_cast<int>(deadline.remainingTime()));
    QApplication::processEvents(flags | QEventLoop::WaitForMoreEvents);
  }
}

}  // namespace

void StartMessageDelivery() {
  Loops& loops = GetLoops();
  loops.idleTimer = new QTimer(qApp);
  loops.idleTimer->setSingleShot(true);
  QObject::connect(loops.idleTimer, &QTimer::timeout, DoIdleWork);
  {
    const std::lock_guard lock(loops.mutex);
    loops.context = qApp;
  }
  Wake();
}

void StopMessageDelivery() {
  Loops& loops = GetLoops();
  const std::lock_guard lock(loops.mutex);
  loops.context = nullptr;
  loops.idleTimer = nullptr;
}

void ScheduleIdleWork() {
  const Loops& loops = GetLoops();
  if (!loops.idleTimer || loops.idleTimer->isActive()) return;
  if (((loops.isIdleRequested && loops.idleHandler) || HasWidgetsToDelete()) && !Loop_IsBusy())
    loops.idleTimer->start(0);
}

bool IsInputBlocked(const QWidget* widget) {
  const std::optional<ZWND>& onlyWindow = GetLoops().onlyWindow;
  if (!onlyWindow) return false;
  const QWidget* allowed = Wnd_Widget(*onlyWindow);
  // A modal dialog that has opened since `Loop_ProcessWindowEvents` was called must be answered. So the
  // dialog receives input even if it is owned by another window.
  const QWidget* modal = QApplication::activeModalWidget();
  const bool isNewer = modal != GetLoops().modalBeforePump;
  for (; widget; widget = widget->parentWidget())
    if (widget == allowed || (isNewer && widget == modal)) return false;
  return true;
}

int Loop_Run() {
  Desk_InitializeToolkit();
  Loops& loops = GetLoops();
  if (!loops.quitCode) {
    Loop_RequestIdleCall();
    loops.running = true;
    const int code = QApplication::exec();
    loops.running = false;
    if (!loops.quitCode) loops.quitCode = code;
  }
  Clip_RenderOfferedFormats();
  return *std::exchange(loops.quitCode, std::nullopt);
}

void Loop_Quit(int exitCode) {
  GetLoops().quitCode = exitCode;
  if (GetLoops().running) QApplication::exit(exitCode);
}

void ResetQuitRequest() {
  GetLoops().quitCode.reset();
}

void Loop_SetIdleHandler(std::function<bool()> handler) {
  GetLoops().idleHandler = std::move(handler);
  Loop_RequestIdleCall();
}

void Loop_RequestIdleCall() {
  GetLoops().isIdleRequested = true;
  if (DispatchScope::GetDepth() == 0) ScheduleIdleWork();
}

bool Loop_RunUntil(const std::function<bool()>& isDone) {
  const InnerLoop inner(GetLoops().onlyWindow);
  while (!isDone()) {
    if (GetLoops().quitCode) return false;
    QApplication::processEvents(QEventLoop::WaitForMoreEvents);
  }
  return true;
}

void Loop_RunModal(ZWND window) {
  QWidget* widget = Wnd_Widget(window);
  if (!widget) return;
  const QPointer<QWidget> activeBefore = QApplication::activeWindow();
  widget->hide();  // Qt applies a new modality only when the window is shown
  widget->setWindowModality(Qt::ApplicationModal);
  widget->show();
  Loop_RunUntil([window] { return !Wnd_IsVisible(window); });
  // If a dialog and its message box close at the same time, some desktops don't activate any window, so
  // activate the previous one. But don't do this if the user has switched to another program.
  const bool isProgramActive = QApplication::applicationState() == Qt::ApplicationActive;
  if (activeBefore && activeBefore->isVisible() && isProgramActive && !QApplication::activeWindow())
    activeBefore->activateWindow();
}

void Loop_ProcessEvents(int32_t milliseconds) {
  const InnerLoop inner(GetLoops().onlyWindow);
  Pump(milliseconds, QEventLoop::AllEvents);
}

void Loop_ProcessWindowEvents(ZWND window, int32_t milliseconds) {
  const InnerLoop inner(window);
  const QWidget* outer = std::exchange(GetLoops().modalBeforePump, QApplication::activeModalWidget());
  Pump(milliseconds, window ? QEventLoop::AllEvents : QEventLoop::ExcludeUserInputEvents);
  GetLoops().modalBeforePump = outer;
  // Without this call, Qt would not handle the delayed input until another event arrives.
  if (!window) QAbstractEventDispatcher::instance()->wakeUp();
}

bool Loop_IsBusy() {
  if (!QCoreApplication::instance()) return false;
  return GetLoops().innerLoops > 0 || QApplication::activeModalWidget() || QApplication::activePopupWidget();
}

void Loop_PostCallback(std::function<void()> callback) {
  Post({nullptr, std::move(callback)});
}

void Wnd_Post(ZWND window, uint32_t message, uintptr_t wparam, intptr_t lparam) {
  if (window) Post({window, [=] { Wnd_Send(window, message, wparam, lparam); }});
}

Subscription Loop_WatchDescriptor(int descriptor, std::function<void()> onReadable) {
  Desk_InitializeToolkit();
  const QPointer<QSocketNotifier> notifier = new QSocketNotifier(descriptor, QSocketNotifier::Read, qApp);
  const auto watching = std::make_shared<bool>(true);
  const auto serve = [notifier, watching, onReadable = std::move(onReadable)] {
    notifier->setEnabled(false);
    if (IsInputBlocked(nullptr)) return GetLoops().waitingDescriptors.push_back(notifier);
    RunCatchingExceptions(onReadable);
    if (*watching) notifier->setEnabled(true);
    Loop_RequestIdleCall();
  };
  QObject::connect(notifier, &QSocketNotifier::activated, serve);
  return Subscription([notifier, watching] {
    *watching = false;
    if (!notifier) return;
    std::erase(GetLoops().waitingDescriptors, notifier);
    notifier->setEnabled(false);
    notifier->deleteLater();
  });
}

void Wnd_SetTimer(ZWND window, uintptr_t id, int32_t milliseconds) {
  WindowEntry* entry = FindEntry(window);
  if (!entry) return;
  QTimer*& timer = entry->timers[id];
  if (!timer) {
    timer = new QTimer(entry->widget);
    QObject::connect(timer, &QTimer::timeout, [window, id] {
      if (IsInputBlocked(Wnd_Widget(window))) return;
      Wnd_Send(window, WM_TIMER, id);
      Loop_RequestIdleCall();
    });
  }
  timer->start(std::max(milliseconds, 0));
}

void Wnd_KillTimer(ZWND window, uintptr_t id) {
  if (const WindowEntry* entry = FindEntry(window); entry && entry->timers.contains(id))
    entry->timers.at(id)->stop();
}

}  // namespace desk
