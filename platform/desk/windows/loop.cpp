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
#include "platform/desk/windows/application.h"
#include "platform/desk/windows/handles.h"
#include "platform/desk/windows/input.h"

namespace desk {
namespace {

struct Posted {
  ZWND window;  // null for a callback from `Loop_Post`
  std::function<void()> deliver;
};

struct Loops {
  std::mutex mutex;  // protects the next three members, which other threads use too
  std::deque<Posted> posted;
  bool woken = false;
  QObject* context = nullptr;

  QTimer* quietTimer = nullptr;
  std::function<bool()> idlePass;
  bool idleDue = false;
  int pumps = 0;
  // Set while `Loop_PumpWindow` is running: the only window that receives input and messages, or null if no
  // window does. If calls are nested, this is the window of the innermost call.
  std::optional<ZWND> only;
  const QWidget* modalAtPump = nullptr;
  std::vector<QPointer<QSocketNotifier>> waitingDescriptors;
  std::optional<int> quitCode;
  bool running = false;
};

Loops& TheLoops() {
  static auto* loops = new Loops;
  return *loops;
}

void DeliverPosted();

void Wake() {
  Loops& loops = TheLoops();
  const std::lock_guard lock(loops.mutex);
  if (!loops.context || loops.posted.empty() || std::exchange(loops.woken, true)) return;
  QMetaObject::invokeMethod(loops.context, DeliverPosted, Qt::QueuedConnection);
}

void Post(Posted posted) {
  {
    const std::lock_guard lock(TheLoops().mutex);
    TheLoops().posted.push_back(std::move(posted));
  }
  Wake();
}

std::optional<Posted> TakePosted() {
  Loops& loops = TheLoops();
  const std::lock_guard lock(loops.mutex);
  const auto next = std::ranges::find_if(
      loops.posted, [](const Posted& one) { return !IsInputBlocked(Wnd_Widget(one.window)); });
  if (next == loops.posted.end()) return std::nullopt;
  Posted taken = std::move(*next);
  loops.posted.erase(next);
  return taken;
}

// Delivers only the messages that are in the queue at the beginning. Otherwise, a window that keeps posting
// messages to itself would prevent input from being handled.
void DeliverPosted() {
  Loops& loops = TheLoops();
  size_t count = 0;
  {
    const std::lock_guard lock(loops.mutex);
    loops.woken = false;
    count = loops.posted.size();
  }
  for (; count > 0; --count) {
    const std::optional<Posted> next = TakePosted();
    if (!next) return;
    // If this message starts an inner loop, that loop delivers the rest of the queue.
    Wake();
    RunCatchingExceptions(next->deliver);
    Loop_RequestIdle();
  }
}

void DoQuietWork() {
  Loops& loops = TheLoops();
  if (DispatchScope::GetDepth() > 1 || Loop_IsBusy()) return;
  DeletePendingWidgets();
  if (!std::exchange(loops.idleDue, false) || !loops.idlePass) return;
  RunCatchingExceptions([&, pass = loops.idlePass] {
    if (pass()) loops.idleDue = true;
  });
}

// Exists for as long as one of the event loops in this file is running inside another loop.
class InnerLoop {
 public:
  explicit InnerLoop(std::optional<ZWND> only) {
    Desk_Start();
    ++TheLoops().pumps;
    outer_ = std::exchange(TheLoops().only, only);
  }
  ~InnerLoop() {
    Loops& loops = TheLoops();
    --loops.pumps;
    if (std::exchange(loops.only, outer_) == outer_) return;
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

void StartLoops() {
  Loops& loops = TheLoops();
  loops.quietTimer = new QTimer(qApp);
  loops.quietTimer->setSingleShot(true);
  QObject::connect(loops.quietTimer, &QTimer::timeout, DoQuietWork);
  {
    const std::lock_guard lock(loops.mutex);
    loops.context = qApp;
  }
  Wake();
}

void StopLoops() {
  Loops& loops = TheLoops();
  const std::lock_guard lock(loops.mutex);
  loops.context = nullptr;
  loops.quietTimer = nullptr;
}

void ScheduleIdleWork() {
  const Loops& loops = TheLoops();
  if (!loops.quietTimer || loops.quietTimer->isActive()) return;
  if (((loops.idleDue && loops.idlePass) || HasWidgetsToDelete()) && !Loop_IsBusy())
    loops.quietTimer->start(0);
}

bool IsInputBlocked(const QWidget* widget) {
  const std::optional<ZWND>& only = TheLoops().only;
  if (!only) return false;
  const QWidget* allowed = Wnd_Widget(*only);
  // A modal dialog that has opened since `Loop_PumpWindow` was called must be answered, so it receives input
  // even if another window owns it.
  const QWidget* modal = QApplication::activeModalWidget();
  const bool isNewer = modal != TheLoops().modalAtPump;
  for (; widget; widget = widget->parentWidget())
    if (widget == allowed || (isNewer && widget == modal)) return false;
  return true;
}

int Loop_Run() {
  Desk_Start();
  Loops& loops = TheLoops();
  if (!loops.quitCode) {
    Loop_RequestIdle();
    loops.running = true;
    const int code = QApplication::exec();
    loops.running = false;
    if (!loops.quitCode) loops.quitCode = code;
  }
  Clip_RenderAll();
  return *std::exchange(loops.quitCode, std::nullopt);
}

void Loop_Quit(int code) {
  TheLoops().quitCode = code;
  if (TheLoops().running) QApplication::exit(code);
}

void ResetQuit() {
  TheLoops().quitCode.reset();
}

void Loop_SetIdleHandler(std::function<bool()> handler) {
  TheLoops().idlePass = std::move(handler);
  Loop_RequestIdle();
}

void Loop_RequestIdle() {
  TheLoops().idleDue = true;
  if (DispatchScope::GetDepth() == 0) ScheduleIdleWork();
}

bool Loop_RunUntil(const std::function<bool()>& isDone) {
  const InnerLoop inner(TheLoops().only);
  while (!isDone()) {
    if (TheLoops().quitCode) return false;
    QApplication::processEvents(QEventLoop::WaitForMoreEvents);
  }
  return true;
}

void Loop_RunModal(ZWND window) {
  QWidget* widget = Wnd_Widget(window);
  if (!widget) return;
  widget->hide();  // Qt applies a new modality only when the window is shown
  widget->setWindowModality(Qt::ApplicationModal);
  widget->show();
  Loop_RunUntil([window] { return !Wnd_IsVisible(window); });
}

void Loop_Pump(int32_t milliseconds) {
  const InnerLoop inner(TheLoops().only);
  Pump(milliseconds, QEventLoop::AllEvents);
}

void Loop_PumpWindow(ZWND window, int32_t milliseconds) {
  const InnerLoop inner(window);
  const QWidget* outer = std::exchange(TheLoops().modalAtPump, QApplication::activeModalWidget());
  Pump(milliseconds, window ? QEventLoop::AllEvents : QEventLoop::ExcludeUserInputEvents);
  TheLoops().modalAtPump = outer;
  // Without this call, Qt would not handle the input that had to wait until another event arrives.
  if (!window) QAbstractEventDispatcher::instance()->wakeUp();
}

bool Loop_IsBusy() {
  if (!QCoreApplication::instance()) return false;
  return TheLoops().pumps > 0 || QApplication::activeModalWidget() || QApplication::activePopupWidget();
}

void Loop_Post(std::function<void()> callback) {
  Post({nullptr, std::move(callback)});
}

void Wnd_Post(ZWND window, uint32_t message, uintptr_t wparam, intptr_t lparam) {
  if (window) Post({window, [=] { Wnd_Send(window, message, wparam, lparam); }});
}

Subscription Loop_WatchDescriptor(int descriptor, std::function<void()> onReadable) {
  Desk_Start();
  const QPointer<QSocketNotifier> notifier = new QSocketNotifier(descriptor, QSocketNotifier::Read, qApp);
  const auto watching = std::make_shared<bool>(true);
  const auto serve = [notifier, watching, onReadable = std::move(onReadable)] {
    notifier->setEnabled(false);
    if (IsInputBlocked(nullptr)) return TheLoops().waitingDescriptors.push_back(notifier);
    RunCatchingExceptions(onReadable);
    if (*watching) notifier->setEnabled(true);
    Loop_RequestIdle();
  };
  QObject::connect(notifier, &QSocketNotifier::activated, serve);
  return Subscription([notifier, watching] {
    *watching = false;
    if (!notifier) return;
    std::erase(TheLoops().waitingDescriptors, notifier);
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
      Loop_RequestIdle();
    });
  }
  timer->start(std::max(milliseconds, 0));
}

void Wnd_KillTimer(ZWND window, uintptr_t id) {
  if (const WindowEntry* entry = FindEntry(window); entry && entry->timers.contains(id))
    entry->timers.at(id)->stop();
}

}  // namespace desk
