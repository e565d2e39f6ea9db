#include <QApplication>
#include <QCloseEvent>
#include <QFile>
#include <QMdiSubWindow>
#include <QMenu>
#include <QScrollBar>
#include <QStyle>
#include <QWindow>
#include <algorithm>

#include "platform/desk/desktop.h"
#include "platform/desk/loop.h"
#include "platform/desk/main_window/main_window.h"
#include "platform/desk/qt_interop.h"
#include "platform/desk/window.h"

namespace desk {
namespace {

class ChildFrame : public QMdiSubWindow {
 public:
  ChildFrame() {
    setFocusPolicy(Qt::NoFocus);
    // Remove Qt's shortcuts, such as Ctrl+W, so that the program can use these keys for its own commands.
    for (QAction* action : systemMenu()->actions()) action->setShortcuts(QList<QKeySequence>());
    // When the user minimizes this window, activate the next one. Otherwise, commands and searches would
    // still apply to this window, although its content is no longer visible.
    connect(this, &QMdiSubWindow::windowStateChanged, this,
            [this](Qt::WindowStates old, Qt::WindowStates now) {
              if (now & ~old & Qt::WindowMinimized)
                Loop_PostCallback([self = Wnd_FromWidget(this)] { LeaveMinimizedChild(self); });
            });
  }

  ZWND Child() const { return Wnd_Exists(child_) ? child_ : nullptr; }
  QRect NormalRect() const { return normalRect_; }
  void SetNormalRect(const QRect& place) {
    normalRect_ = place;
    if (IsNormal()) setGeometry(place);
  }

  void SetChild(ZWND child) {
    child_ = child;
    setWidget(Wnd_Widget(child));
    setFocusProxy(widget());
    widget()->show();
    // Destroying a child window also hides it, and `eventFilter` then removes this frame. But a minimized
    // child window is already hidden, so this signal is needed too.
    connect(widget(), &QObject::destroyed, [self = Wnd_FromWidget(this)] { RemoveSoonIfEmpty(self); });
  }

  // Destroys this frame. If its child window was active, activates another child window, and maximizes that
  // one if this frame was maximized.
  void Remove() {
    auto* frame = dynamic_cast<MainWindow*>(window());
    if (!frame || std::exchange(removed_, true)) return;
    const bool wasMaximized = isMaximized();
    const ZWND frameWindow = Wnd_FromWidget(frame);
    child_ = nullptr;
    const std::vector<ZWND> others = Mdi_Children(frameWindow);
    if (!Wnd_Exists(frame->ActiveChild())) {
      frame->SetActiveChild(nullptr);
      if (!others.empty()) Mdi_Activate(others.front());
      if (!others.empty() && wasMaximized) Mdi_SetState(others.front(), WindowState::kMaximized);
    }
    if (isMaximized()) showNormal();  // this removes the frame's buttons from the menu bar
    hide();
    Wnd_Destroy(Wnd_FromWidget(this));
  }

 protected:
  void closeEvent(QCloseEvent* event) override {
    event->ignore();
    Wnd_Post(child_, WM_CLOSE);
  }

  void moveEvent(QMoveEvent* event) override {
    QMdiSubWindow::moveEvent(event);
    if (IsNormal()) normalRect_ = geometry();
    // Keep minimized windows inside the visible area. Otherwise, the user could not reach them.
    if (!isMinimized() || !mdiArea() || mdiArea()->horizontalScrollBar()->isVisible()) return;
    const int lowest = std::max(0, mdiArea()->viewport()->height() - height());
    if (y() > lowest) move(x(), lowest);
  }

  void resizeEvent(QResizeEvent* event) override {
    QMdiSubWindow::resizeEvent(event);
    if (IsNormal()) normalRect_ = geometry();
  }

  bool eventFilter(QObject* watched, QEvent* event) override {
    if (watched == widget() && event->type() == QEvent::HideToParent) RemoveSoonIfEmpty(Wnd_FromWidget(this));
    return QMdiSubWindow::eventFilter(watched, event);
  }

 private:
  static void RemoveSoonIfEmpty(ZWND self) {
    Loop_PostCallback([self] {
      if (auto* childFrame = Wnd_GetWidgetAs<ChildFrame>(self); childFrame && !childFrame->Child())
        childFrame->Remove();
    });
  }

  static void LeaveMinimizedChild(ZWND self) {
    const auto* childFrame = Wnd_GetWidgetAs<ChildFrame>(self);
    if (!childFrame || !childFrame->isMinimized()) return;
    const ZWND frame = Wnd_FromWidget(childFrame->window());
    if (Mdi_ActiveChild(frame) != childFrame->Child()) return;
    for (const ZWND other : Mdi_Children(frame)) {
      if (Mdi_State(other) != WindowState::kMinimized) return Mdi_Activate(other);
    }
  }

  bool IsNormal() const { return !isMaximized() && !isMinimized(); }

  ZWND child_ = nullptr;
  QRect normalRect_;
  bool removed_ = false;
};

ChildFrame* FrameOfChild(ZWND child) {
  const QWidget* widget = Wnd_Widget(child);
  return widget ? dynamic_cast<ChildFrame*>(widget->parentWidget()) : nullptr;
}

// Returns the widget to minimize or maximize: for a child window, the frame around it; otherwise, the window
// itself.
QWidget* GetOuterWidget(ZWND window) {
  QWidget* childFrame = FrameOfChild(window);
  return childFrame ? childFrame : Wnd_Widget(window);
}

// Makes sure that Qt informs the desktop that a window was opened at the current time. Otherwise, Qt would
// report the time of the last event in this program, such as the display of the splash screen. If the user
// has clicked another window since then, some desktops would open the new window behind that one. Setting the
// title informs Qt of the current time.
void UseCurrentTime(QWidget* window) {
  constexpr int32_t kTimeToAnswer = 50;
  window->winId();  // creates the native window
  window->windowHandle()->setTitle(window->windowTitle());
  Loop_ProcessWindowEvents(nullptr, kTimeToAnswer);
}

// Must be called before a main window is shown, so that it appears in front of all others.
void PrepareToAppear(QWidget* window) {
  // KDE displays the window in front of all others even without the current time. If Qt reported this time,
  // the window would also take the keyboard focus away from another program in which the user may be typing.
  const bool isKde = qgetenv("XDG_CURRENT_DESKTOP").split(':').contains("KDE");
  if (QApplication::platformName() == "xcb" && !isKde) UseCurrentTime(window);
  // While a splash screen is displayed, the window manager Openbox opens a main window behind the window that
  // the user clicked last. So hide the splash screen first.
  for (QWidget* other : QApplication::topLevelWidgets()) {
    if (other->windowType() == Qt::SplashScreen) other->hide();
  }
}

std::vector<ChildFrame*> ChildFrames(ZWND frame, QMdiArea::WindowOrder order) {
  std::vector<ChildFrame*> frames;
  const auto* window = Wnd_GetWidgetAs<MainWindow>(frame);
  if (!window) return frames;
  for (QMdiSubWindow* childFrame : window->GetMdiArea()->subWindowList(order)) {
    if (GetChildWindow(childFrame)) frames.push_back(static_cast<ChildFrame*>(childFrame));
  }
  return frames;
}

void ActivateNeighbor(ZWND frame, int direction) {
  const std::vector<ChildFrame*> frames = ChildFrames(frame, QMdiArea::CreationOrder);
  if (frames.empty()) return;
  const auto active = std::ranges::find(frames, Mdi_ActiveChild(frame), &ChildFrame::Child) - frames.begin();
  Mdi_Activate(frames[(active + std::ssize(frames) + direction) % std::ssize(frames)]->Child());
}

// Arranges minimized child windows in rows at the bottom of the area. Returns the area above them.
QRect ArrangeIcons(const std::vector<ChildFrame*>& frames, const QRect& area) {
  QRect room = area;
  int left = area.width();
  for (ChildFrame* icon : frames) {
    if (!icon->isMinimized()) continue;
    if (left + icon->width() > area.width()) {
      left = 0;
      room.setBottom(room.bottom() - icon->height());
    }
    icon->move(left, room.bottom() + 1);
    left += icon->width();
  }
  return room;
}

QRect GetArrangedRect(Arrangement arrangement, int index, int count, const QRect& room, int step) {
  const auto share = [&](int extent, int part) { return extent * part / count; };
  if (arrangement == Arrangement::kStacked) {
    const int top = share(room.height(), index);
    return {0, top, room.width(), share(room.height(), index + 1) - top};
  }
  if (arrangement == Arrangement::kSideBySide) {
    const int left = share(room.width(), index);
    return {left, 0, share(room.width(), index + 1) - left, room.height()};
  }
  // In a cascade, the window at the back is in the top left corner. Each window in front of it is one step
  // further to the right and down. When the steps take up a third of the area, the next window starts in the
  // corner again.
  const int steps = std::clamp(std::min(room.width(), room.height()) / 3 / step + 1, 1, count);
  const int offset = (count - 1 - index) % steps * step;
  return {offset, offset, room.width() - (steps - 1) * step, room.height() - (steps - 1) * step};
}

}  // namespace

ZWND GetChildWindow(const QMdiSubWindow* childFrame) {
  const auto* own = dynamic_cast<const ChildFrame*>(childFrame);
  return own ? own->Child() : nullptr;
}

WindowState Mdi_State(ZWND window) {
  const QWidget* widget = GetOuterWidget(window);
  if (widget && widget->isMinimized()) return WindowState::kMinimized;
  return widget && widget->isMaximized() ? WindowState::kMaximized : WindowState::kNormal;
}

void Mdi_SetState(ZWND window, WindowState state) {
  QWidget* widget = GetOuterWidget(window);
  if (!widget) return;
  if (widget->isWindow() && !widget->isVisible()) PrepareToAppear(widget);
  // If the state doesn't change, only show the window. Otherwise, Qt would "restore" a child window to a size
  // that it never had.
  if (Mdi_State(window) == state) return widget->show();
  // `showNormal` and `showMaximized` aren't used, because they would take the keyboard focus away from
  // another program if the child window is active.
  switch (state) {
    case WindowState::kNormal:
      widget->setWindowState(Qt::WindowNoState);
      return widget->show();
    case WindowState::kMinimized:
      return widget->showMinimized();
    case WindowState::kMaximized:
      widget->setWindowState(Qt::WindowMaximized);
      return widget->show();
  }
}

ZRECT Mdi_NormalRect(ZWND window) {
  if (const ChildFrame* childFrame = FrameOfChild(window)) return FromQt(childFrame->NormalRect());
  const QWidget* widget = Wnd_Widget(window);
  if (!widget) return {};
  return FromQt(widget->normalGeometry().isValid() ? widget->normalGeometry() : widget->geometry());
}

void Mdi_SetNormalRect(ZWND window, const ZRECT& place) {
  if (ChildFrame* childFrame = FrameOfChild(window)) return childFrame->SetNormalRect(ToQt(place));
  auto* frame = Wnd_GetWidgetAs<MainWindow>(window);
  if (!frame || place.IsEmpty()) return;
  ZRECT screen = Desk_WorkAreaAt(place.Center());
  screen.top += frame->style()->pixelMetric(QStyle::PM_TitleBarHeight);
  const QSize size = ToQt(place.Size()).boundedTo(ToQt(screen.Size()));
  frame->setGeometry({QPoint(std::clamp(place.left, screen.left, screen.right - size.width()),
                             std::clamp(place.top, screen.top, screen.bottom - size.height())),
                      size});
}

ZWND Mdi_CreateChild(ZWND frame, std::string_view className, std::string_view title, const ZRECT& place,
                     bool maximized, void* parameter) {
  const auto* window = Wnd_GetWidgetAs<MainWindow>(frame);
  if (!window) return nullptr;
  auto* childFrame = new ChildFrame;
  window->GetMdiArea()->addSubWindow(childFrame);
  const ZWND outside = Wnd_FromWidget(childFrame);
  constexpr int kSteps = 5;
  const int offset = static_cast<int>(Mdi_Children(frame).size() % kSteps) * Mdi_CascadeStep(frame);
  const QRect wanted =
      place.IsEmpty() ? QRect(QPoint(offset, offset), window->GetMdiArea()->size() * 3 / 4) : ToQt(place);
  childFrame->SetNormalRect(wanted);
  const ZWND child = Wnd_Create({.className = className,
                                 .text = title,
                                 .style = 0,
                                 .rect = ZRECT::FromPositionAndSize({}, FromQt(wanted.size())),
                                 .parent = outside,
                                 .param = parameter});
  if (!child) {
    Wnd_Destroy(outside);
    return nullptr;
  }
  childFrame->SetChild(child);
  Mdi_SetState(child, maximized ? WindowState::kMaximized : WindowState::kNormal);
  Mdi_Activate(child);
  return Wnd_Exists(child) ? child : nullptr;
}

void Mdi_DestroyChild(ZWND child) {
  const ZWND outside = Wnd_FromWidget(FrameOfChild(child));
  auto* frame = Wnd_GetWidgetAs<MainWindow>(Wnd_GetTopLevel(child));
  if (frame && frame->ActiveChild() == child) frame->SetActiveChild(nullptr);
  Wnd_Destroy(child);
  if (auto* childFrame = Wnd_GetWidgetAs<ChildFrame>(outside)) childFrame->Remove();
}

void Mdi_SetFile(ZWND child, std::string_view path) {
  if (QWidget* widget = Wnd_Widget(child))
    widget->setProperty(kFileProperty, QFile::decodeName(std::string(path).c_str()));
}

ZWND Mdi_ActiveChild(ZWND frame) {
  const auto* window = Wnd_GetWidgetAs<MainWindow>(frame);
  return window && Wnd_Exists(window->ActiveChild()) ? window->ActiveChild() : nullptr;
}

void Mdi_Activate(ZWND child) {
  ChildFrame* childFrame = FrameOfChild(child);
  if (!childFrame) return;
  auto* frame = static_cast<MainWindow*>(childFrame->window());
  frame->GetMdiArea()->setActiveSubWindow(childFrame);
  childFrame->raise();
  if (Wnd_Exists(child)) frame->SetActiveChild(child);
  if (!Wnd_IsWithin(Wnd_FromWidget(frame->focusWidget()), child)) Wnd_SetFocus(child);
}

void Mdi_ActivateNext(ZWND frame) {
  ActivateNeighbor(frame, 1);
}

void Mdi_ActivatePrevious(ZWND frame) {
  ActivateNeighbor(frame, -1);
}

std::vector<ZWND> Mdi_Children(ZWND frame) {
  std::vector<ZWND> children;
  for (const ChildFrame* childFrame : ChildFrames(frame, QMdiArea::StackingOrder))
    children.insert(children.begin(), childFrame->Child());
  return children;
}

int Mdi_CascadeStep(ZWND frame) {
  const QWidget* widget = Wnd_Widget(frame);
  if (!widget) return 0;
  return widget->style()->pixelMetric(QStyle::PM_TitleBarHeight) +
         widget->style()->pixelMetric(QStyle::PM_MdiSubWindowFrameWidth);
}

void Mdi_Arrange(ZWND frame, Arrangement arrangement) {
  std::vector<ChildFrame*> frames = ChildFrames(frame, QMdiArea::StackingOrder);
  if (frames.empty()) return;
  const ZWND active = Mdi_ActiveChild(frame);
  const QRect room = ArrangeIcons(frames, QRect({}, frames[0]->mdiArea()->maximumViewportSize()));
  if (arrangement == Arrangement::kIcons) return;
  std::erase_if(frames, [](const ChildFrame* childFrame) { return childFrame->isMinimized(); });
  std::ranges::reverse(frames);
  for (ChildFrame* childFrame : frames) {
    if (childFrame->isMaximized()) childFrame->showNormal();
  }
  const int count = static_cast<int>(frames.size());
  for (int index = 0; index < count; ++index)
    frames[index]->setGeometry(GetArrangedRect(arrangement, index, count, room, Mdi_CascadeStep(frame)));
  Mdi_Activate(active);
}

}  // namespace desk
