// Starting the toolkit, and turning what happens to widgets into messages.
#include "platform/desk/windows/application.h"

#include <QApplication>
#include <QCheckBox>
#include <QComboBox>
#include <QDialog>
#include <QDropEvent>
#include <QGroupBox>
#include <QKeyEvent>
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
#include "platform/desk/loop.h"
#include "platform/desk/windows/handles.h"
#include "platform/desk/windows/input.h"
#include "platform/desk/windows/themed_style.h"
#include "platform/desk/windows/tips.h"
#include "platform/mixed_text.h"

namespace desk {
namespace {

constexpr char kHasAppeared[] = "hasAppeared";

int paintDepth = 0;
bool offscreenByChoice = false;

// From the raw list, since a name that is no UTF-8 does not survive the toolkit's texts.
std::vector<std::string> PathsOf(const QMimeData& data) {
  std::vector<std::string> paths;
  for (const QByteArray& line : data.data("text/uri-list").split('\n')) {
    const QUrl url = QUrl::fromEncoded(line.trimmed());
    if (url.isLocalFile())
      paths.push_back(QByteArray::fromPercentEncoding(url.path(QUrl::FullyEncoded).toLatin1()).toStdString());
  }
  return paths;
}

// Drags of files over a window that has asked for them.
bool TakeDrop(QWidget* widget, QEvent* event) {
  const QEvent::Type type = event->type();
  if (type != QEvent::DragEnter && type != QEvent::DragMove && type != QEvent::Drop) return false;
  auto* drop = static_cast<QDropEvent*>(event);
  const std::vector<std::string> paths = PathsOf(*drop->mimeData());
  if (paths.empty()) return false;
  const WindowEntry* entry = nullptr;
  for (; widget && !entry; widget = widget->isWindow() ? nullptr : widget->parentWidget()) {
    entry = FindEntry(widget);
    if (entry && !(entry->procedure && entry->widget->acceptDrops())) entry = nullptr;
  }
  if (!entry) return false;

  drop->setDropAction(Qt::CopyAction);
  drop->accept();
  // Later, so that the other program does not wait for a dialog of ours.
  if (type == QEvent::Drop)
    Loop_Post([window = entry->handle, paths] {
      Wnd_Send(window, WM_DROPFILES, reinterpret_cast<uintptr_t>(&paths));
    });
  return true;
}

// Enter belongs to a dialog's default button. In GNOME and its kin the toolkit would let these take it.
bool MustPassOn(QObject* receiver, const QEvent& event) {
  if (event.type() != QEvent::KeyPress) return false;
  const int key = static_cast<const QKeyEvent&>(event).key();
  if (key != Qt::Key_Return && key != Qt::Key_Enter) return false;
  const auto* box = qobject_cast<QComboBox*>(receiver);
  return ((box && !box->isEditable()) || qobject_cast<QCheckBox*>(receiver) ||
          qobject_cast<QRadioButton*>(receiver) || qobject_cast<QGroupBox*>(receiver)) &&
         qobject_cast<QDialog*>(static_cast<QWidget*>(receiver)->window());
}

void ReportChange(ZWND window, QEvent::Type type) {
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
    if (event->type() == QEvent::KeyPress || event->type() == QEvent::MouseButtonPress) ResetSessionEnd();
    if (receiver->isWindowType()) {
      RecordKey(*event);  // on its way to a widget
      if (event->type() == QEvent::Expose && static_cast<QWindow*>(receiver)->isExposed())
        receiver->setProperty(kHasAppeared, true);
    }
    if (!receiver->isWidgetType()) return QApplication::notify(receiver, event);

    auto* widget = static_cast<QWidget*>(receiver);
    const QEvent::Type type = event->type();
    // After a click beside a dialog, the toolkit does not see that KDE gives the keys to a window of ours.
    if (type == QEvent::ShortcutOverride && !activeWindow()) widget->activateWindow();
    HideTipIfNeeded(widget, *event);
    if (InterceptInput(widget, event) || TakeDrop(widget, event)) return true;
    if ((type == QEvent::Show || type == QEvent::Hide) && widget->isWindow() && !event->spontaneous())
      NoteWindow(widget, type == QEvent::Show);

    const WindowEntry* entry = FindEntry(widget);
    const ZWND window = entry && entry->procedure && entry->widget == widget ? entry->handle : nullptr;
    paintDepth += type == QEvent::Paint;
    const bool handled = QApplication::notify(receiver, event);
    paintDepth -= type == QEvent::Paint;
    if (window) ReportChange(window, type);
    return handled;
  }

  // Unlike `notify`, it also sees a key that goes on from a field to its frame.
  bool eventFilter(QObject* receiver, QEvent* event) override {
    if (!MustPassOn(receiver, *event)) return false;
    event->ignore();
    return true;
  }

  bool event(QEvent* event) override {
    // The main window has been asked already; closing it would ask again.
    if (event->type() == QEvent::Quit && IsSessionEnding()) {
      Loop_Quit();
      return true;
    }
    return QApplication::event(event);
  }

 private:
  static void NoteWindow(QWidget* window, bool shown) {
    if (QWindow* native = window->windowHandle()) native->setProperty(kHasAppeared, false);
    if (window->isModal()) TrackModalDialog(window, shown);
    if (shown && (window->isModal() || window->windowType() == Qt::Popup)) CancelMouseModes(window);
  }
};

void ReportApplicationState(Qt::ApplicationState state) {
  const bool active = state == Qt::ApplicationActive;
  if (!active) CancelMouseModes(nullptr);
  for (ZWND window : Wnd_Children(nullptr)) Wnd_Send(window, WM_ACTIVATEAPP, active);
}

bool IsSet(const char* variable) {
  return !qEnvironmentVariableIsEmpty(variable);
}

// X goes first, because Wayland lets no program place its floating bars and popups. The last one cannot fail,
// and so keeps the toolkit from ending the process.
std::string Platforms() {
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

void Desk_Start() {
  if (QCoreApplication::instance()) return;
  offscreenByChoice = qgetenv("QT_QPA_PLATFORM").startsWith("offscreen");
  static auto* platforms = new std::string(Platforms());
  static char option[] = "-platform";
  static char* arguments[] = {program_invocation_name, option, platforms->data(), nullptr};
  static int count = 3;
  // GTK ends a process that has no display.
  if (!IsSet("DISPLAY") && !IsSet("WAYLAND_DISPLAY")) unsetenv("QT_QPA_PLATFORMTHEME");

  // The toolkit takes the user's locale for the C library, which then reads 2.54 as 2; and it complains of
  // every platform that it tries in vain.
  const std::string locale = std::setlocale(LC_ALL, nullptr);
  const QtMessageHandler handler =
      qInstallMessageHandler([](QtMsgType, const QMessageLogContext&, const QString&) {});
  auto* application = new Application(count, arguments);
  qInstallMessageHandler(handler);
  std::setlocale(LC_ALL, locale.c_str());

  QApplication::setQuitOnLastWindowClosed(false);
  QObject::connect(application, &QApplication::applicationStateChanged, ReportApplicationState);
  UseThemedStyle();
  StartLoops();
  StartFocus();
  StartAccessibility();
  RegisterScrollBarClass();
  RegisterKeyFieldClass();
}

bool Desk_HasDisplay() {
  Desk_Start();
  return offscreenByChoice || QApplication::platformName() != "offscreen";
}

QString& GetProgramTitle() {
  static auto* title = new QString;
  return *title;
}

void Desk_StartProgram(std::string_view name, std::string_view title) {
  QApplication::setApplicationName(ToQt(name));
  QApplication::setDesktopFileName(ToQt(name));
  GetProgramTitle() = ToQt(title);
  if (Desk_HasDisplay()) return;
  // No resource module has been chosen this early.
  const char* sentence = QLocale::system().language() == QLocale::German
                             ? "%s braucht eine grafische Anzeige, und es ist keine erreichbar.\n"
                             : "%s needs a graphical display, and none can be reached.\n";
  std::fprintf(stderr, sentence, ToQt(title).toUtf8().constData());
  std::exit(1);
}

void Desk_EndProgram() {
  if (!QCoreApplication::instance()) return;
  Clip_RenderAll();
  for (ZWND window : Wnd_Children(nullptr))
    if (const WindowEntry* entry = FindEntry(window); entry && entry->procedure) Wnd_Destroy(window);
  DeletePendingWidgets();
  StopLoops();
  delete QCoreApplication::instance();
}

}  // namespace desk
