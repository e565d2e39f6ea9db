// Registers window classes by name, and creates windows of these classes.
#include <QAbstractSpinBox>
#include <QComboBox>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QPointer>
#include <QTextEdit>

#include "platform/desk/desktop.h"
#include "platform/desk/window_system/qt_application.h"
#include "platform/desk/window_system/widget_for_custom_windows.h"
#include "platform/desk/window_system/window_handles.h"

namespace desk {
namespace {

struct Registration {
  WindowClass windowClass;
  WidgetMaker make;  // only for classes of Qt widgets: creates the widget. Such a class has no window
                     // procedure
};

QString NormalizeName(std::string_view name) {
  return ToQt(name).toLower();
}

std::map<QString, Registration>& Classes() {
  static auto* classes = new std::map<QString, Registration>;
  return *classes;
}

Qt::WindowFlags GetWindowFlags(WindowKind kind) {
  switch (kind) {
    case WindowKind::kTool:
      return Qt::Tool;
    case WindowKind::kFramelessTool:
      return Qt::Tool | Qt::FramelessWindowHint;
    case WindowKind::kPopup:
      return Qt::Popup;
    case WindowKind::kSplash:
      return Qt::SplashScreen;
    default:
      return Qt::Window;
  }
}

ZWND MakeCustomWindow(const WindowClass& windowClass, QWidget* parent, uint32_t style) {
  auto* framed =
      style & (WS_BORDER | WS_HSCROLL | WS_VSCROLL) ? new FramedWidget(parent, windowClass, style) : nullptr;
  QWidget* client = framed ? framed->Client() : new ClientWidget(parent, windowClass);
  QWidget* widget = framed ? framed : client;
  widget->setFocusPolicy(style & WS_TABSTOP ? Qt::TabFocus : Qt::NoFocus);
  const ZWND window = Wnd_FromWidget(widget);
  SetClientWidget(*FindEntry(window), client);
  if (windowClass.cursor != Cursor::kArrow) Wnd_SetCursor(window, windowClass.cursor);
  return window;
}

void ApplySpec(ZWND window, const WindowSpec& spec) {
  QWidget* widget = Wnd_Widget(window);
  if (spec.kind != WindowKind::kChild) widget->setWindowFlags(GetWindowFlags(spec.kind));
  widget->setAttribute(Qt::WA_ShowWithoutActivating,
                       spec.kind == WindowKind::kFramelessTool || spec.kind == WindowKind::kSplash);
  widget->hide();
  if (!widget->isWindow() || !spec.rect.IsEmpty()) widget->setGeometry(ToQt(spec.rect));
  if (spec.kind == WindowKind::kTool) {
    // When a dialog that belongs to a tool window closes, some desktops activate the window below the tool
    // window. To prevent this, mark the tool window as a dialog. Qt only applies this attribute to a native
    // window, so `winId` has to create the native window first.
    widget->winId();
    widget->setAttribute(Qt::WA_X11NetWmWindowTypeDialog);
  }
  if (auto* framed = dynamic_cast<FramedWidget*>(widget)) framed->ArrangeScrollBars();
  if (spec.style & WS_DISABLED) widget->setEnabled(false);
  if (spec.id != 0) Wnd_SetId(window, spec.id);
  if (!spec.text.empty()) Wnd_SetText(window, spec.text);
}

}  // namespace

void Wnd_RegisterClass(const WindowClass& windowClass) {
  Classes()[NormalizeName(windowClass.name)] = {windowClass};
}

void Wnd_RegisterWidgetClass(std::string_view name, WidgetMaker make) {
  Classes()[NormalizeName(name)] = {{.name = std::string(name)}, std::move(make)};
}

void Wnd_UnregisterClass(std::string_view name) {
  Classes().erase(NormalizeName(name));
}

bool Wnd_IsClassRegistered(std::string_view name) {
  return Classes().contains(NormalizeName(name));
}

ZWND Wnd_Create(const WindowSpec& spec) {
  Desk_InitializeToolkit();
  const auto found = Classes().find(NormalizeName(spec.className));
  QWidget* parent = Wnd_ClientWidget(spec.parent);
  if (found == Classes().end() || (spec.parent && !parent)) return nullptr;

  const DispatchScope dispatching;
  const Registration registration = found->second;
  const ZWND window = registration.make ? Wnd_FromWidget(registration.make(parent, spec.style))
                                        : MakeCustomWindow(registration.windowClass, parent, spec.style);
  WindowEntry* entry = FindEntry(window);
  if (!entry) return nullptr;
  entry->className = registration.windowClass.name;
  entry->style = spec.style;
  ApplySpec(window, spec);

  // The procedure is set only now, so that WM_CREATE is the first message that it receives.
  if (!registration.make) entry->procedure = registration.windowClass.procedure;
  if (Wnd_Send(window, WM_CREATE, 0, reinterpret_cast<intptr_t>(&spec)) == -1) Wnd_Destroy(window);
  SendSizeIfChanged(window);
  if (spec.style & WS_VISIBLE) Wnd_Show(window);
  return Wnd_Exists(window) ? window : nullptr;
}

std::string Wnd_GetClass(ZWND window) {
  const WindowEntry* entry = FindEntry(window);
  if (!entry) return {};
  if (!entry->className.empty()) return entry->className;
  const QWidget* widget = entry->widget;
  if (qobject_cast<const QLineEdit*>(widget) || qobject_cast<const QPlainTextEdit*>(widget) ||
      qobject_cast<const QTextEdit*>(widget) || qobject_cast<const QAbstractSpinBox*>(widget))
    return "Edit";
  return qobject_cast<const QComboBox*>(widget) ? "ComboBox" : widget->metaObject()->className();
}

bool Wnd_IsClass(ZWND window, std::string_view name) {
  return Wnd_Exists(window) && NormalizeName(Wnd_GetClass(window)) == NormalizeName(name);
}

}  // namespace desk
