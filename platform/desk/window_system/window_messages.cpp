// Sends messages to windows, and contains the default behavior for messages that a window's procedure doesn't
// handle.
#include <QAbstractButton>
#include <QAbstractItemView>
#include <QAbstractSpinBox>
#include <QComboBox>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QTextEdit>

#include "platform/desk/window_system/qt_application.h"
#include "platform/desk/window_system/widget_for_custom_windows.h"
#include "platform/desk/window_system/window_handles.h"

namespace desk {
namespace {

struct Delivery {
  ZWND window;
  uint32_t message;
  bool wasPassedOn = false;
};

Delivery* currentDelivery = nullptr;

QLineEdit* FindLineEdit(QWidget* widget) {
  if (auto* combo = qobject_cast<QComboBox*>(widget)) return combo->lineEdit();
  if (qobject_cast<QAbstractSpinBox*>(widget)) return widget->findChild<QLineEdit*>();
  return qobject_cast<QLineEdit*>(widget);
}

QString GetWidgetText(QWidget* widget) {
  if (const QLineEdit* line = FindLineEdit(widget)) return line->text();
  if (auto* combo = qobject_cast<QComboBox*>(widget)) return combo->currentText();
  if (auto* edit = qobject_cast<QPlainTextEdit*>(widget)) return edit->toPlainText();
  if (auto* edit = qobject_cast<QTextEdit*>(widget)) return edit->toPlainText();
  if (auto* label = qobject_cast<QLabel*>(widget)) return label->text();
  if (auto* button = qobject_cast<QAbstractButton*>(widget)) return button->text();
  if (auto* group = qobject_cast<QGroupBox*>(widget)) return group->title();
  return widget->windowTitle();
}

void SetWidgetText(QWidget* widget, const QString& text) {
  if (QLineEdit* line = FindLineEdit(widget)) return line->setText(text);
  if (auto* combo = qobject_cast<QComboBox*>(widget)) return combo->setCurrentText(text);
  if (auto* edit = qobject_cast<QPlainTextEdit*>(widget)) return edit->setPlainText(text);
  if (auto* edit = qobject_cast<QTextEdit*>(widget)) return edit->setPlainText(text);
  if (auto* button = qobject_cast<QAbstractButton*>(widget)) return button->setText(text);
  if (auto* group = qobject_cast<QGroupBox*>(widget)) return group->setTitle(text);
  if (auto* label = qobject_cast<QLabel*>(widget)) {
    label->setTextFormat(Qt::PlainText);
    label->setText(text);
    return Wnd_LinkLabel(label, label->buddy());
  }
  widget->setWindowTitle(text);
}

intptr_t CopyText(QWidget* widget, size_t size, char* buffer) {
  if (size == 0 || !buffer) return 0;
  const size_t length = FromQt(GetWidgetText(widget)).copy(buffer, size - 1);
  buffer[length] = 0;
  return static_cast<intptr_t>(length);
}

bool IsChanged(QWidget* widget) {
  if (const QLineEdit* line = FindLineEdit(widget)) return line->isModified();
  if (auto* edit = qobject_cast<QPlainTextEdit*>(widget)) return edit->document()->isModified();
  auto* edit = qobject_cast<QTextEdit*>(widget);
  return edit && edit->document()->isModified();
}

template <class Field>
void Edit(Field* field, uint32_t message) {
  if (!field) return;
  if (message == WM_COPY) return field->copy();
  if (field->isReadOnly()) return;
  if (message == WM_CUT) return field->cut();
  if (message == WM_PASTE) return field->paste();
  if (message == WM_UNDO) return field->undo();
  if constexpr (std::is_same_v<Field, QLineEdit>)
    field->insert({});
  else
    field->textCursor().removeSelectedText();
}

ZWND GetParentInWindow(const WindowEntry& entry) {
  return entry.widget->isWindow() ? nullptr : Wnd_GetParent(entry.handle);
}

}  // namespace

intptr_t Wnd_Send(ZWND window, uint32_t message, uintptr_t wparam, intptr_t lparam) {
  const WindowEntry* entry = FindEntry(window);
  if (!entry) return 0;
  const DispatchScope dispatching;
  const ZWNDPROC procedure = entry->procedure ? entry->procedure : Wnd_CallDefault;
  intptr_t result = message == WM_CREATE ? -1 : 0;
  RunCatchingExceptions([&] { result = procedure(window, message, wparam, lparam); });
  return result;
}

bool SendAndCheckHandled(ZWND window, uint32_t message, uintptr_t wparam, intptr_t lparam) {
  Delivery mine{window, message};
  Delivery* outer = std::exchange(currentDelivery, &mine);
  Wnd_Send(window, message, wparam, lparam);
  currentDelivery = outer;
  return !mine.wasPassedOn;
}

intptr_t Wnd_CallDefault(ZWND window, uint32_t message, uintptr_t wparam, intptr_t lparam) {
  WindowEntry* entry = FindEntry(window);
  if (!entry) return 0;
  if (currentDelivery && currentDelivery->window == window && currentDelivery->message == message)
    currentDelivery->wasPassedOn = true;
  QWidget* widget = entry->widget;
  switch (message) {
    case WM_CLOSE:
      if (ClientWidget::FromWindow(window))
        Wnd_Destroy(window);
      else
        widget->close();
      return 0;
    case WM_QUERYENDSESSION:
      return 1;
    case WM_SETTEXT:
      SetWidgetText(widget, lparam ? ToQt(reinterpret_cast<const char*>(lparam)) : QString());
      return 1;
    case WM_GETTEXT:
      return CopyText(widget, wparam, reinterpret_cast<char*>(lparam));
    case WM_GETTEXTLENGTH:
      return static_cast<intptr_t>(FromQt(GetWidgetText(widget)).size());
    case WM_SETFONT:
      entry->font = wparam ? *reinterpret_cast<const Font*>(wparam) : Font();
      widget->setFont(ToQt(*entry->font));
      return 0;
    case WM_CUT:
    case WM_COPY:
    case WM_PASTE:
    case WM_CLEAR:
    case WM_UNDO:
      Edit(FindLineEdit(widget), message);
      Edit(qobject_cast<QPlainTextEdit*>(widget), message);
      Edit(qobject_cast<QTextEdit*>(widget), message);
      return 0;
    case EM_CANUNDO:
      return IsChanged(widget);
    case WM_MOUSEWHEEL:
    case WM_MOUSEHWHEEL: {
      const ZWND parent = GetParentInWindow(*entry);
      return Wnd_Send(parent, message, wparam,
                      MakePointParam(Wnd_FromScreen(parent, Wnd_ToScreen(window, GetPointParam(lparam)))));
    }
    case WM_CONTEXTMENU:
      return Wnd_Send(GetParentInWindow(*entry), message, wparam, lparam);
    default:
      return 0;
  }
}

intptr_t Wnd_NotifyParent(ZWND control, uint32_t code) {
  return Wnd_Send(Wnd_GetParent(control), WM_COMMAND, CombineWords(Wnd_GetId(control), code),
                  reinterpret_cast<intptr_t>(control));
}

void SendSizeIfChanged(ZWND window) {
  if (auto* framed = Wnd_GetWidgetAs<FramedWidget>(window)) framed->ArrangeScrollBars();
  WindowEntry* entry = FindEntry(window);
  if (!entry || !entry->procedure) return;
  const ZSIZE size = FromQt(entry->client->size());
  if (std::exchange(entry->reportedSize, size) != size)
    Wnd_Send(window, WM_SIZE, 0, static_cast<intptr_t>(CombineWords(size.width, size.height)));
}

// Qt reports the label of a control to screen readers, but not if the control is a list. So this function
// also sets the label's text as the accessible name of a list.
void Wnd_LinkLabel(QLabel* label, QWidget* control) {
  label->setBuddy(control);
  if (auto* list = qobject_cast<QAbstractItemView*>(control))
    list->setAccessibleName(label->text().remove('&'));
}

void Wnd_SetText(ZWND window, std::string_view text) {
  Wnd_Send(window, WM_SETTEXT, 0, reinterpret_cast<intptr_t>(std::string(text).c_str()));
}

std::string Wnd_GetText(ZWND window) {
  // The minimum size of the buffer. If a procedure handles WM_GETTEXT but not WM_GETTEXTLENGTH, the length
  // comes from the default handler and may be too small for the procedure's text.
  constexpr intptr_t kMinBufferSize = 1024;
  std::string text(std::max(Wnd_Send(window, WM_GETTEXTLENGTH), kMinBufferSize) + 1, '\0');
  Wnd_Send(window, WM_GETTEXT, text.size(), reinterpret_cast<intptr_t>(text.data()));
  return text.substr(0, text.find('\0'));
}

void Wnd_SetFont(ZWND window, const Font& font) {
  if (WindowEntry* entry = FindEntry(window)) entry->font = font;
  Wnd_Send(window, WM_SETFONT, reinterpret_cast<uintptr_t>(&font), 1);
}

Font Wnd_GetFont(ZWND window) {
  const WindowEntry* entry = FindEntry(window);
  return entry && entry->font ? *entry->font : Font();
}

}  // namespace desk
