// Handles input on its way to a widget: drops it if the window ignores input, calls filters, and redirects it
// if a drag is being tracked or the mouse is captured.
#include "platform/desk/window_system/keyboard_and_mouse_input.h"

#include <QApplication>
#include <QMenu>
#include <QMenuBar>
#include <QWindow>
#include <map>

#include "platform/desk/desktop.h"
#include "platform/desk/loop.h"
#include "platform/desk/window_system/keyboard_focus.h"
#include "platform/desk/window_system/qt_application.h"
#include "platform/desk/window_system/widget_for_custom_windows.h"
#include "platform/desk/window_system/window_handles.h"

namespace desk {
namespace {

// A list of input filters. Filters can be added and removed even while they are being called.
template <class... Arguments>
class Filters {
 public:
  using Filter = std::function<bool(Arguments...)>;

  Subscription Add(Filter filter) {
    filters_[++last_] = std::move(filter);
    return Subscription([this, number = last_] { filters_.erase(number); });
  }

  bool Empty() const { return filters_.empty(); }

  bool Run(Arguments... arguments) {
    bool taken = false;
    for (auto next = filters_.end(); !taken && next != filters_.begin();) {
      const auto [number, filter] = *--next;
      RunCatchingExceptions([&, &filter = filter] { taken = filter(arguments...); });
      next = filters_.lower_bound(number);
    }
    return taken;
  }

 private:
  std::map<uint64_t, Filter> filters_;
  uint64_t last_ = 0;
};

struct Drag {
  ZWND window;
  const std::function<bool(const TrackStep&)>& onStep;
  TrackOptions options;
  std::optional<TrackEnd> end;
  bool isStepping = false;
};

struct Input {
  uint32_t modifiers = 0;
  Qt::MouseButtons buttons;
  std::optional<ZPOINT> pointer;
  ZWND capture = nullptr;
  Drag* drag = nullptr;
  Filters<ZWND, Keystroke> keyFilters;
  Filters<ZWND, uint32_t, ZPOINT> mouseFilters;
  // Qt sends a key twice: first to find out whether it is a shortcut, and then as a normal key press. The
  // filters are only called the first time. Their result is stored here together with the key, and is used
  // again for the key press.
  std::optional<std::pair<int, bool>> filteredKey;
  // Whether a popup was open when the user last pressed Alt.
  bool wasPopupOpenAtAlt = true;
};

Input& GetInput() {
  static auto* input = new Input;
  return *input;
}

bool IsMouse(QEvent::Type type) {
  return type == QEvent::MouseMove || type == QEvent::MouseButtonPress ||
         type == QEvent::MouseButtonRelease || type == QEvent::MouseButtonDblClick;
}

bool IsKey(QEvent::Type type) {
  return type == QEvent::KeyPress || type == QEvent::KeyRelease || type == QEvent::ShortcutOverride;
}

bool IsInput(const QEvent& event) {
  const QEvent::Type type = event.type();
  if (type == QEvent::Close) return event.spontaneous();
  return IsMouse(type) || IsKey(type) || type == QEvent::Wheel || type == QEvent::ContextMenu ||
         type == QEvent::InputMethod || type == QEvent::ToolTip || type == QEvent::DragEnter ||
         type == QEvent::DragMove || type == QEvent::Drop;
}

void RecordState(const QEvent& event) {
  Input& input = GetInput();
  if (IsKey(event.type())) {
    input.modifiers = Key_ModifiersFromEvent(static_cast<const QKeyEvent&>(event));
  } else if (event.isSinglePointEvent()) {
    const auto& mouse = static_cast<const QSinglePointEvent&>(event);
    input.modifiers = Key_ModifiersFromEvent(QKeyEvent(QEvent::KeyPress, 0, mouse.modifiers()));
    input.buttons = mouse.buttons();
    input.pointer = FromQt(mouse.globalPosition().toPoint());
  }
}

bool IsIgnored(const QWidget* widget) {
  if (IsInputBlocked(widget)) return true;
  for (; widget; widget = widget->isWindow() ? nullptr : widget->parentWidget())
    if (const WindowEntry* entry = FindEntry(widget); entry && entry->ignoresInput) return true;
  return false;
}

// If the input for this widget is redirected (see `Wnd_RedirectInput`), returns the window to activate
// instead. If the input for that window is redirected too, follows the chain to its last window. Returns null
// if the input isn't redirected.
ZWND GetInputTarget(const QWidget* widget) {
  for (; widget; widget = widget->isWindow() ? nullptr : widget->parentWidget()) {
    const WindowEntry* entry = FindEntry(widget);
    if (!entry || !entry->inputTarget) continue;
    const ZWND further = GetInputTarget(Wnd_Widget(entry->inputTarget));
    return further ? further : entry->inputTarget;
  }
  return nullptr;
}

bool DropInput(QWidget* widget, QEvent* event) {
  if (event->type() == QEvent::MouseButtonRelease) {
    if (const ZWND preferred = GetInputTarget(widget)) Wnd_Activate(preferred);
    // The widget may have received the button press before its input was blocked, so it must learn that the
    // button has been released. Standard widgets therefore still receive this event, and custom windows lose
    // the mouse capture.
    if (!dynamic_cast<ClientWidget*>(widget)) return false;
    CancelMouseModes(nullptr);
  }
  // Accept input events, so that they aren't passed on to the parent. Don't accept other events: accepting a
  // close event would close the window, and accepting a drag would allow the user to drop the files.
  event->setAccepted(event->isInputEvent());
  return true;
}

void CallStep(Drag& drag) {
  if (drag.end || std::exchange(drag.isStepping, true)) return;
  const ZPOINT onScreen = Desk_PointerPosition();
  bool shouldContinue = false;
  RunCatchingExceptions([&] {
    shouldContinue = drag.onStep({Wnd_FromScreen(drag.window, onScreen), onScreen, Key_Modifiers()});
  });
  drag.isStepping = false;
  if (!shouldContinue) drag.end = TrackEnd::kCancelled;
}

void TrackEvent(Drag& drag, QEvent* event) {
  const QEvent::Type type = event->type();
  event->setAccepted(event->isInputEvent());
  if (IsMouse(type)) {
    const bool up = GetInput().buttons == Qt::NoButton;
    if (!up || type == QEvent::MouseButtonRelease) CallStep(drag);
    if (up && !drag.end)
      drag.end = type == QEvent::MouseButtonRelease ? TrackEnd::kReleased : TrackEnd::kLost;
  } else if (type == QEvent::KeyPress || type == QEvent::KeyRelease) {
    const uint32_t key = Key_FromEvent(*static_cast<QKeyEvent*>(event));
    if (key == VK_ESCAPE && type == QEvent::KeyPress && drag.options.escapeCancels)
      drag.end = TrackEnd::kCancelled;
    if (key == VK_SHIFT || key == VK_CONTROL || key == VK_MENU) CallStep(drag);
  }
}

// Reports whether a key is meant for a menu. Filters must not handle such a key. While the menu bar is active
// but no menu is open, shortcuts with Ctrl still work.
bool IsForMenu(QWidget* widget) {
  if (qobject_cast<QMenu*>(QApplication::activePopupWidget())) return true;
  auto* bar = qobject_cast<QMenuBar*>(widget);
  // When the user leaves the menu bar, Qt returns the focus to the previous widget. If there was none, the
  // menu bar would keep the focus, so remove the focus here.
  if (bar && !bar->activeAction()) bar->clearFocus();
  return bar && bar->activeAction() && !(GetInput().modifiers & kCtrlModifier);
}

// Reports whether this is an Alt key press that arrives too late. While a screen reader is running, Qt delays
// every key and sends it again later. When the user presses Alt+F, the Alt key then arrives after F has
// already opened the menu, and would close the menu again.
bool IsLateAlt(const QEvent& event) {
  return event.type() == QEvent::KeyPress && !event.spontaneous() &&
         static_cast<const QKeyEvent&>(event).key() == Qt::Key_Alt && !GetInput().wasPopupOpenAtAlt &&
         QApplication::activePopupWidget();
}

bool FilterKey(QWidget* widget, QKeyEvent* event) {
  Input& input = GetInput();
  const auto filtered = std::exchange(input.filteredKey, std::nullopt);
  if (event->type() == QEvent::KeyRelease) return false;
  if (event->type() == QEvent::KeyPress && filtered && filtered->first == event->key())
    return filtered->second;

  const uint32_t key = Key_FromEvent(*event);
  if (key == 0 || input.keyFilters.Empty() || IsForMenu(widget)) return false;
  const bool taken = input.keyFilters.Run(Wnd_FromWidget(widget), {key, input.modifiers});
  if (event->type() == QEvent::ShortcutOverride) input.filteredKey = {event->key(), taken};
  if (taken) event->accept();
  return taken;
}

// If the input for this widget is redirected, activates the target window and passes the key press on to it.
// This happens if the user closes a menu and types before the desktop has activated that window.
bool RedirectKey(const QWidget* widget, const QEvent& event) {
  const ZWND target = event.type() == QEvent::KeyPress ? GetInputTarget(widget) : nullptr;
  if (!target) return false;
  Wnd_Activate(target);
  QWidget* receiver = Wnd_Widget(target)->window()->focusWidget();
  const std::unique_ptr<QEvent> key(event.clone());
  if (receiver && !FilterKey(receiver, static_cast<QKeyEvent*>(key.get())))
    QApplication::sendEvent(receiver, key.get());
  return true;
}

// Opens the context menu if the user pressed Shift+F10. Qt itself only supports the menu key, which many
// keyboards don't have.
bool OpenContextMenu(const QWidget* widget, const QKeyEvent& event) {
  if (event.type() != QEvent::KeyPress || event.key() != Qt::Key_F10 ||
      event.modifiers() != Qt::ShiftModifier)
    return false;
  QContextMenuEvent request(QContextMenuEvent::Keyboard, {}, {});
  return QApplication::sendEvent(widget->window()->windowHandle(), &request);
}

// Opens the first menu if the user pressed F10. In a tool window, F10 opens the first menu of the owner, just
// as shortcuts such as Alt+F open the owner's menus.
bool OpenFirstMenu(const QWidget* widget, const QKeyEvent& event) {
  if (event.type() != QEvent::KeyPress || event.key() != Qt::Key_F10 || event.modifiers() != Qt::NoModifier)
    return false;
  const QWidget* top = widget->window();
  while (top->windowType() == Qt::Tool && top->parentWidget()) top = top->parentWidget()->window();
  auto* bar = top->findChild<QMenuBar*>({}, Qt::FindDirectChildrenOnly);
  if (!bar || bar->actions().empty()) return false;
  bar->setActiveAction(bar->actions().front());
  return true;
}

bool FilterMouse(QWidget* widget, QEvent* event) {
  Input& input = GetInput();
  const bool wheel = event->type() == QEvent::Wheel;
  const uint32_t message = wheel ? WM_MOUSEWHEEL : GetMouseMessage(*static_cast<QMouseEvent*>(event));
  if (message != 0 && !input.mouseFilters.Empty() &&
      input.mouseFilters.Run(Wnd_FromWidget(widget), message, *input.pointer)) {
    event->accept();
    return true;
  }
  if (wheel || !input.capture || widget == Wnd_ClientWidget(input.capture)) return false;
  event->accept();
  SendMouseMessage(input.capture, *static_cast<QMouseEvent*>(event));
  return true;
}

void ChangeCapture(ZWND window) {
  const ZWND before = std::exchange(GetInput().capture, window);
  if (before != window) Wnd_Send(before, WM_CAPTURECHANGED, 0, reinterpret_cast<intptr_t>(window));
}

}  // namespace

void TrackAltKey(const QEvent& event) {
  if (event.type() == QEvent::KeyPress && event.spontaneous() &&
      static_cast<const QKeyEvent&>(event).key() == Qt::Key_Alt)
    GetInput().wasPopupOpenAtAlt = QApplication::activePopupWidget();
}

bool InterceptInput(QWidget* widget, QEvent* event) {
  if (!IsInput(*event)) return false;
  if (IsLateAlt(*event)) return true;
  Input& input = GetInput();
  // An event that doesn't come directly from the user was forwarded by another widget. This function has
  // already recorded and filtered the event when that widget received it.
  const bool fromUser = event->spontaneous();
  if (fromUser) RecordState(*event);
  Loop_RequestIdleCall();

  if (input.drag && !input.drag->end) {
    TrackEvent(*input.drag, event);
    return true;
  }
  if (IsIgnored(widget)) return RedirectKey(widget, *event) || DropInput(widget, event);
  if (!fromUser) return false;
  if (IsKey(event->type())) {
    auto* key = static_cast<QKeyEvent*>(event);
    return FilterKey(widget, key) || OpenContextMenu(widget, *key) || OpenFirstMenu(widget, *key);
  }
  return (IsMouse(event->type()) || event->type() == QEvent::Wheel) && FilterMouse(widget, event);
}

QString ConvertTypedText(QString text) {
  return text.replace(u'\u1E9E', "SS");
}

void CancelMouseModes(const QWidget* newOwner) {
  Input& input = GetInput();
  const auto isLost = [newOwner](ZWND window) {
    const QWidget* widget = Wnd_Widget(window);
    return widget && widget->window() != newOwner;
  };
  if (input.drag && !input.drag->end && isLost(input.drag->window)) input.drag->end = TrackEnd::kLost;
  if (!isLost(input.capture)) return;
  Wnd_Send(input.capture, WM_CANCELMODE);
  ChangeCapture(nullptr);
}

void ReleaseFocusAndCapture(ZWND window) {
  if (GetInput().capture == window) GetInput().capture = nullptr;
  RemoveFocusFrom(window);
}

uint32_t GetMouseMessage(const QMouseEvent& event) {
  if (event.type() == QEvent::MouseMove) return WM_MOUSEMOVE;
  const uint32_t down = event.button() == Qt::LeftButton     ? WM_LBUTTONDOWN
                        : event.button() == Qt::RightButton  ? WM_RBUTTONDOWN
                        : event.button() == Qt::MiddleButton ? WM_MBUTTONDOWN
                                                             : 0;
  if (down == 0 || event.type() == QEvent::MouseButtonPress) return down;
  return down + (event.type() == QEvent::MouseButtonRelease ? WM_LBUTTONUP : WM_LBUTTONDBLCLK) -
         WM_LBUTTONDOWN;
}

uintptr_t GetMouseFlags(const QSinglePointEvent& event) {
  return (event.buttons() & Qt::LeftButton ? MK_LBUTTON : 0) |
         (event.buttons() & Qt::RightButton ? MK_RBUTTON : 0) |
         (event.buttons() & Qt::MiddleButton ? MK_MBUTTON : 0) |
         (event.modifiers() & Qt::ShiftModifier ? MK_SHIFT : 0) |
         (event.modifiers() & Qt::ControlModifier ? MK_CONTROL : 0);
}

void SendMouseMessage(ZWND window, const QMouseEvent& event) {
  const ZPOINT point = Wnd_FromScreen(window, FromQt(event.globalPosition().toPoint()));
  if (const uint32_t message = GetMouseMessage(event))
    Wnd_Send(window, message, GetMouseFlags(event), MakePointParam(point));
}

uint32_t Key_Modifiers() {
  return GetInput().modifiers;
}

bool Key_IsDown(uint32_t key) {
  const Input& input = GetInput();
  switch (key) {
    case VK_SHIFT:
      return input.modifiers & kShiftModifier;
    case VK_CONTROL:
      return input.modifiers & kCtrlModifier;
    case VK_MENU:
      return input.modifiers & kAltModifier;
    case VK_LBUTTON:
      return input.buttons & Qt::LeftButton;
    case VK_RBUTTON:
      return input.buttons & Qt::RightButton;
    case VK_MBUTTON:
      return input.buttons & Qt::MiddleButton;
    default:
      return false;
  }
}

ZPOINT Desk_PointerPosition() {
  Desk_InitializeToolkit();
  const Input& input = GetInput();
  // While a mouse button is pressed, use the position that belongs to the current event. The pointer may have
  // moved since then.
  const bool fromEvents = input.drag || input.buttons || QApplication::platformName() == "offscreen";
  return fromEvents && input.pointer ? *input.pointer : FromQt(QCursor::pos());
}

void Desk_SetPointerPosition(ZPOINT point) {
  Desk_InitializeToolkit();
  GetInput().pointer = point;
  QCursor::setPos(point.x, point.y);
}

Subscription Loop_FilterKeys(std::function<bool(ZWND, Keystroke)> filter) {
  return GetInput().keyFilters.Add(std::move(filter));
}

Subscription Loop_FilterMouse(std::function<bool(ZWND, uint32_t, ZPOINT)> filter) {
  return GetInput().mouseFilters.Add(std::move(filter));
}

void Wnd_SetCapture(ZWND window) {
  if (!Wnd_Exists(window)) return;
  if (Drag* drag = GetInput().drag; drag && !drag->end && drag->window != window) drag->end = TrackEnd::kLost;
  ChangeCapture(window);
}

void Wnd_ReleaseCapture() {
  ChangeCapture(nullptr);
}

ZWND Wnd_GetCapture() {
  const Input& input = GetInput();
  return input.drag ? input.drag->window : input.capture;
}

TrackEnd Wnd_TrackDrag(ZWND window, const std::function<bool(const TrackStep&)>& onStep,
                       const TrackOptions& options) {
  Input& input = GetInput();
  if (!Wnd_Exists(window) || input.drag) return TrackEnd::kCancelled;
  Drag drag{window, onStep, options};
  input.drag = &drag;
  if (input.buttons == Qt::NoButton) {
    CallStep(drag);
    if (!drag.end) drag.end = TrackEnd::kReleased;
  }

  QTimer repeat;
  QObject::connect(&repeat, &QTimer::timeout, [&] { CallStep(drag); });
  if (options.repeatMilliseconds > 0) repeat.start(options.repeatMilliseconds);
  Loop_RunUntil([&] { return drag.end || !Wnd_Exists(window); });
  input.drag = nullptr;
  if (input.capture == window) ChangeCapture(nullptr);
  return Wnd_Exists(window) ? drag.end.value_or(TrackEnd::kCancelled) : TrackEnd::kCancelled;
}

}  // namespace desk
