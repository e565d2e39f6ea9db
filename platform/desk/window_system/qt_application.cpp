// Starts Qt, and converts events of widgets to messages for their windows.
#include "platform/desk/window_system/qt_application.h"

#include <QAbstractScrollArea>
#include <QAbstractSpinBox>
#include <QApplication>
#include <QCheckBox>
#include <QComboBox>
#include <QDialog>
#include <QDropEvent>
#include <QGroupBox>
#include <QKeyEvent>
#include <QLineEdit>
#include <QMimeData>
#include <QPointer>
#include <QRadioButton>
#include <QThread>
#include <QUrl>
#include <QWindow>
#include <clocale>
#include <cstdio>

#include "platform/desk/clipboard.h"
#include "platform/desk/desktop.h"
#include "platform/desk/keys.h"
#include "platform/desk/loop.h"
#include "platform/desk/window_system/keyboard_and_mouse_input.h"
#include "platform/desk/window_system/qt_widget_style.h"
#include "platform/desk/window_system/tool_tips.h"
#include "platform/desk/window_system/window_handles.h"
#include "platform/mixed_text.h"

namespace desk {
namespace {

constexpr char kHasAppeared[] = "hasAppeared";

int paintDepth = 0;
bool offscreenByChoice = false;

// Returns the paths of the dragged files. Reads the raw list of URLs, because a `QString` can't hold file
// names that aren't valid UTF-8.
std::vector<std::string> GetPaths(const QMimeData& data) {
  std::vector<std::string> paths;
  for (const QByteArray& line : data.data("text/uri-list").split('\n')) {
    const QUrl url = QUrl::fromEncoded(line.trimmed());
    if (url.isLocalFile())
      paths.push_back(QByteArray::fromPercentEncoding(url.path(QUrl::FullyEncoded).toLatin1()).toStdString());
  }
  return paths;
}

// Accepts files that are dragged over a window or dropped on it, if `Wnd_AcceptDroppedFiles` was called for
// the window. Returns true if the event has been handled.
bool HandleFileDrag(QWidget* widget, QEvent* event) {
  const QEvent::Type type = event->type();
  if (type != QEvent::DragEnter && type != QEvent::DragMove && type != QEvent::Drop) return false;
  auto* drop = static_cast<QDropEvent*>(event);
  const std::vector<std::string> paths = GetPaths(*drop->mimeData());
  if (paths.empty()) return false;
  const WindowEntry* entry = nullptr;
  for (; widget && !entry; widget = widget->isWindow() ? nullptr : widget->parentWidget()) {
    entry = FindEntry(widget);
    if (entry && !(entry->procedure && entry->widget->acceptDrops())) entry = nullptr;
  }
  if (!entry) return false;

  drop->setDropAction(Qt::CopyAction);
  drop->accept();
  // Send the message later. Otherwise, if the window opens a dialog in response, the program from which the
  // files were dragged would be blocked until the dialog is closed.
  if (type == QEvent::Drop)
    Loop_PostCallback([window = entry->handle, paths] {
      Wnd_Send(window, WM_DROPFILES, reinterpret_cast<uintptr_t>(&paths));
    });
  return true;
}

// Reports whether Enter was pressed in a drop-down list, check box, radio button or group box of a dialog.
// Enter must then press the dialog's default button, but on GNOME and similar desktops, Qt would let these
// controls handle the key themselves.
bool BelongsToDefaultButton(QObject* receiver, const QEvent& event) {
  if (event.type() != QEvent::KeyPress) return false;
  const int key = static_cast<const QKeyEvent&>(event).key();
  if (key != Qt::Key_Return && key != Qt::Key_Enter) return false;
  const auto* box = qobject_cast<QComboBox*>(receiver);
  return ((box && !box->isEditable()) || qobject_cast<QCheckBox*>(receiver) ||
          qobject_cast<QRadioButton*>(receiver) || qobject_cast<QGroupBox*>(receiver)) &&
         qobject_cast<QDialog*>(static_cast<QWidget*>(receiver)->window());
}

// Reports whether the user pressed Alt and a letter in a field or list, but there is no such shortcut at the
// moment, for example because its button is disabled. In this case, Qt would enter the letter. AltGr isn't
// affected: it has a modifier of its own or, on some systems, is reported as Ctrl+Alt.
bool IsUnusedShortcut(QObject* receiver, const QEvent& event) {
  if (event.type() != QEvent::KeyPress) return false;
  const auto& key = static_cast<const QKeyEvent&>(event);
  const bool withAlt = (key.modifiers() & (Qt::AltModifier | Qt::ControlModifier)) == Qt::AltModifier;
  if (!withAlt || key.text().isEmpty() || key.text()[0].category() == QChar::Other_Control) return false;
  // `QAbstractScrollArea` stands for multi-line text fields, and also for lists of suggestions, which pass
  // keys on to their text field.
  const bool isFieldOrList =
      qobject_cast<QLineEdit*>(receiver) || qobject_cast<QAbstractSpinBox*>(receiver) ||
      qobject_cast<QComboBox*>(receiver) || qobject_cast<QAbstractScrollArea*>(receiver);
  return isFieldOrList && !Wnd_IsClass(Wnd_FromWidget(static_cast<QWidget*>(receiver)), kKeyFieldClass);
}

// Reports whether the user turned the mouse wheel over a drop-down list that isn't open. Qt would then select
// another entry, which nobody expects while scrolling.
bool IsWheelOverClosedList(QObject* receiver, const QEvent& event) {
  return event.type() == QEvent::Wheel && qobject_cast<QComboBox*>(receiver);
}

void SendChangeMessage(ZWND window, QEvent::Type type) {
  const QWidget* widget = Wnd_Widget(window);
  if (!widget) return;
  switch (type) {
    case QEvent::Resize:
      SendSizeIfChanged(window);
      break;
    case QEvent::Move:
      Wnd_Send(window, WM_MOVE, 0, MakePointParam(Wnd_GetRect(window).TopLeft()));
      break;
    case QEvent::ShowToParent:
    case QEvent::HideToParent:
      Wnd_Send(window, WM_SHOWWINDOW, type == QEvent::ShowToParent);
      break;
    case QEvent::EnabledChange:
      Wnd_Send(window, WM_ENABLE, widget->isEnabled());
      break;
    case QEvent::WindowActivate:
    case QEvent::WindowDeactivate:
      if (widget->isWindow())
        Wnd_Send(window, WM_ACTIVATE, type == QEvent::WindowActivate,
                 reinterpret_cast<intptr_t>(Wnd_GetActive()));
      break;
    case QEvent::PaletteChange:
    case QEvent::StyleChange:
      Wnd_Send(window, WM_SYSCOLORCHANGE);
      break;
    default:
      break;
  }
}

class Application : public QApplication {
 public:
  Application(int& count, char** arguments) : QApplication(count, arguments) { installEventFilter(this); }

  bool notify(QObject* receiver, QEvent* event) override {
    if (QThread::currentThread() != thread()) return QApplication::notify(receiver, event);
    const DispatchScope dispatching;
    if (event->type() == QEvent::KeyPress || event->type() == QEvent::MouseButtonPress)
      WithdrawSessionEndConsent();
    if (receiver->isWindowType()) {
      // Qt sends a key to the `QWindow` before any widget receives it. So check here whether a popup was
      // already open when Alt was pressed.
      TrackAltKey(*event);
      if (event->type() == QEvent::Expose && static_cast<QWindow*>(receiver)->isExposed())
        receiver->setProperty(kHasAppeared, true);
    }
    if (!receiver->isWidgetType()) return QApplication::notify(receiver, event);

    auto* widget = static_cast<QWidget*>(receiver);
    const QEvent::Type type = event->type();
    // If the user clicks outside a dialog in KDE, one of our windows receives the keyboard input, but Qt
    // doesn't notice that the window has become active. So activate it here.
    if (type == QEvent::ShortcutOverride && !activeWindow()) widget->activateWindow();
    HideTipIfNeeded(widget, *event);
    if (InterceptInput(widget, event) || HandleFileDrag(widget, event)) return true;
    if ((type == QEvent::Show || type == QEvent::Hide) && widget->isWindow() && !event->spontaneous())
      OnWindowShownOrHidden(widget, type == QEvent::Show);

    const WindowEntry* entry = FindEntry(widget);
    const ZWND window = entry && entry->procedure && entry->widget == widget ? entry->handle : nullptr;
    paintDepth += type == QEvent::Paint;
    const bool handled = QApplication::notify(receiver, event);
    paintDepth -= type == QEvent::Paint;
    if (window) SendChangeMessage(window, type);
    return handled;
  }

  // If a control doesn't handle a key or the mouse wheel, Qt passes the event on to the control's parent. For
  // the parent, Qt calls this filter again, but not `notify`.
  bool eventFilter(QObject* receiver, QEvent* event) override {
    if (!BelongsToDefaultButton(receiver, *event) && !IsUnusedShortcut(receiver, *event) &&
        !IsWheelOverClosedList(receiver, *event))
      return false;
    event->ignore();
    return true;
  }

  bool event(QEvent* event) override {
    // The main window has already agreed to end the session. By default, Qt would now close the window, and
    // the user would have to answer the same questions again.
    if (event->type() == QEvent::Quit && IsSessionEnding()) {
      Loop_Quit();
      return true;
    }
    return QApplication::event(event);
  }

 private:
  static void OnWindowShownOrHidden(QWidget* window, bool shown) {
    if (QWindow* native = window->windowHandle()) native->setProperty(kHasAppeared, false);
    if (window->isModal()) UpdateWaitCursorForDialog(window, shown);
    if (shown && (window->isModal() || window->windowType() == Qt::Popup)) CancelMouseModes(window);
  }
};

void OnApplicationStateChanged(Qt::ApplicationState state) {
  const bool active = state == Qt::ApplicationActive;
  if (!active) CancelMouseModes(nullptr);
  for (ZWND window : Wnd_Children(nullptr)) Wnd_Send(window, WM_ACTIVATEAPP, active);
}

bool IsSet(const char* variable) {
  return !qEnvironmentVariableIsEmpty(variable);
}

// Returns the Qt platforms to try, in this order. X11 comes before Wayland, because Wayland programs can't
// position their floating toolbars and popups. "offscreen" comes last, because it always works. Without it,
// Qt would end the process if no other platform is available.
std::string ListPlatforms() {
  std::string list;
  if (IsSet("QT_QPA_PLATFORM")) list = qgetenv("QT_QPA_PLATFORM").toStdString() + ";";
  if (IsSet("DISPLAY")) list += "xcb;";
  if (IsSet("WAYLAND_DISPLAY")) list += "wayland;";
  return list + "offscreen";
}

}  // namespace

DispatchScope::~DispatchScope() {
  if (--depth_ == 0) ScheduleIdleWork();
}

int GetDispatchDepth() {
  return DispatchScope::GetDepth();
}

bool RunCatchingExceptions(const std::function<void()>& callback) {
  try {
    callback();
    return true;
  } catch (const std::exception& error) {
    std::fprintf(stderr, "A window's work failed: %s\n", platform::MixedToUtf8(error.what()).c_str());
  } catch (...) {
    std::fputs("A window's work failed.\n", stderr);
  }
  return false;
}

bool HasAppeared(const QWidget* window) {
  return window->windowHandle() && window->windowHandle()->property(kHasAppeared).toBool();
}

bool IsPainting() {
  return paintDepth > 0;
}

void Desk_InitializeToolkit() {
  if (QCoreApplication::instance()) return;
  offscreenByChoice = qgetenv("QT_QPA_PLATFORM").startsWith("offscreen");
  static auto* platforms = new std::string(ListPlatforms());
  static char option[] = "-platform";
  static char* arguments[] = {program_invocation_name, option, platforms->data(), nullptr};
  static int count = 3;
  // If there is no display, Qt's GTK theme would end the process.
  if (!IsSet("DISPLAY") && !IsSet("WAYLAND_DISPLAY")) unsetenv("QT_QPA_PLATFORMTHEME");

  // Qt sets the locale of the C library to that of the user. In German, for example, the C library would then
  // read "2.54" as 2, so the old locale is restored below. Qt's messages are suppressed because it prints a
  // warning for every platform that isn't available.
  const std::string locale = std::setlocale(LC_ALL, nullptr);
  const QtMessageHandler handler =
      qInstallMessageHandler([](QtMsgType, const QMessageLogContext&, const QString&) {});
  auto* application = new Application(count, arguments);
  qInstallMessageHandler(handler);
  std::setlocale(LC_ALL, locale.c_str());

  QApplication::setQuitOnLastWindowClosed(false);
  QObject::connect(application, &QApplication::applicationStateChanged, OnApplicationStateChanged);
  UseThemedStyle();
  StartMessageDelivery();
  StartFocusTracking();
  StartAccessibility();
  RegisterScrollBarClass();
  RegisterKeyFieldClass();
}

bool Desk_HasDisplay() {
  Desk_InitializeToolkit();
  return offscreenByChoice || QApplication::platformName() != "offscreen";
}

QString& GetProgramTitle() {
  static auto* title = new QString;
  return *title;
}

void Desk_InitializeProgram(std::string_view programName, std::string_view displayName) {
  QApplication::setApplicationName(ToQt(programName));
  QApplication::setDesktopFileName(ToQt(programName));
  GetProgramTitle() = ToQt(displayName);
  if (Desk_HasDisplay()) return;
  // These messages are in the code because the resource module with the program's messages has not been
  // loaded yet.
  const char* sentence = QLocale::system().language() == QLocale::German
                             ? "%s braucht eine grafische Anzeige, und es ist keine erreichbar.\n"
                             : "%s needs a graphical display, and none can be reached.\n";
  std::fprintf(stderr, sentence, ToQt(displayName).toUtf8().constData());
  std::exit(1);
}

void Desk_EndProgram() {
  if (!QCoreApplication::instance()) return;
  Clip_RenderOfferedFormats();
  for (ZWND window : Wnd_Children(nullptr))
    if (const WindowEntry* entry = FindEntry(window); entry && entry->procedure) Wnd_Destroy(window);
  DeletePendingWidgets();
  StopMessageDelivery();
  delete QCoreApplication::instance();
}

}  // namespace desk
