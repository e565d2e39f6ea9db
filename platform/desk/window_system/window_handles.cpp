// The table of window handles, and the destruction of windows.
#include "platform/desk/window_system/window_handles.h"

#include <QPointer>
#include <unordered_map>

#include "platform/desk/window_system/keyboard_and_mouse_input.h"
#include "platform/desk/window_system/qt_application.h"

namespace desk {
namespace {

// Marks a widget whose window is gone, so that neither it nor anything inside it is given a new
// handle.
constexpr char kDestroyedProperty[] = "desk_retired";

// `handles` leads from a widget to its handle, and `entries` from there to the data. A framed
// window has two keys in `handles`, the outer widget and the client area. The widgets to delete
// are held by `QPointer`, because Qt may delete them earlier, together with a parent.
struct Table {
  std::unordered_map<ZWND, WindowEntry> entries;
  std::unordered_map<const QObject*, ZWND> handles;
  std::vector<QPointer<QWidget>> widgetsToDelete;
  // The most recently assigned handle. No handle is ever used twice, and all of them are greater than any
  // control ID, so that the two can't be confused.
  uintptr_t lastHandle = 0x10000;
};

Table& GetTable() {
  static auto* table = new Table;
  return *table;
}

bool IsDestroyed(const QWidget* widget) {
  for (; widget; widget = widget->parentWidget())
    if (widget->property(kDestroyedProperty).toBool()) return true;
  return false;
}

void DestroyChildHandles(QWidget* widget) {
  // Work on a copy: the messages sent to one child may delete its siblings or change the list of
  // children.
  std::vector<QPointer<QWidget>> children;
  for (QObject* child : widget->children())
    if (child && child->isWidgetType()) children.emplace_back(static_cast<QWidget*>(child));
  for (const auto& child : children)
    if (child) DestroyWindowHandles(child);
}

void RemoveEntry(ZWND window) {
  Table& table = GetTable();
  // Take the entry out first, so that lookups no longer find it during the cleanup. The widget
  // pointers serve only as keys here, so the widgets may already be gone.
  const auto node = table.entries.extract(window);
  if (!node) return;
  table.handles.erase(node.mapped().widget);
  table.handles.erase(node.mapped().client);
  for (const auto& [id, timer] : node.mapped().timers) timer->stop();
}

}  // namespace

WindowEntry* FindEntry(ZWND window) {
  const auto found = GetTable().entries.find(window);
  return found == GetTable().entries.end() ? nullptr : &found->second;
}

WindowEntry* FindEntry(const QObject* widget) {
  const auto found = GetTable().handles.find(widget);
  return found == GetTable().handles.end() ? nullptr : FindEntry(found->second);
}

void SetClientWidget(WindowEntry& entry, QWidget* client) {
  entry.client = client;
  GetTable().handles[client] = entry.handle;
}

void DestroyWindowHandles(QWidget* widget) {
  WindowEntry* entry = FindEntry(widget);
  // A widget without a handle, or the client area of a framed window, has no window of its own to
  // destroy. Only the windows inside it are affected.
  if (!entry || entry->widget != widget) return DestroyChildHandles(widget);
  // The procedure may ask for destruction again while it handles the messages below. The flag
  // ensures that they are sent only once.
  if (std::exchange(entry->isBeingDestroyed, true)) return;

  const ZWND window = entry->handle;
  const QPointer<QWidget> alive = widget;
  // If the pointer is null before any message has been sent, the widget is already being
  // destroyed, and its children still need their messages. If it becomes null later, a message
  // deleted the widget, which must not be touched anymore.
  const bool inDestructor = alive.isNull();
  ReleaseFocusAndCapture(window);
  Wnd_Send(window, WM_DESTROY);
  if (alive || inDestructor) DestroyChildHandles(widget);
  // The children are gone by now, but the window's entry still exists, so the procedure can
  // release its data in this last message.
  Wnd_Send(window, WM_NCDESTROY);
  RemoveEntry(window);
}

bool HasWidgetsToDelete() {
  return !GetTable().widgetsToDelete.empty();
}

void DeletePendingWidgets() {
  // Empty the list first, since deleting a widget may add others. If one deletion also deletes a
  // later widget in the list, that pointer becomes null, and deleting null does nothing.
  for (const auto& widget : std::exchange(GetTable().widgetsToDelete, {})) delete widget.data();
}

ZWND Wnd_FromWidget(QWidget* widget) {
  if (!widget) return nullptr;
  if (const WindowEntry* entry = FindEntry(widget)) return entry->handle;
  // A destroyed widget exists until it is deleted, but must not come back as a new window.
  if (IsDestroyed(widget)) return nullptr;

  Table& table = GetTable();
  const auto window = reinterpret_cast<ZWND>(++table.lastHandle);
  table.entries.emplace(window, WindowEntry{.handle = window, .widget = widget, .client = widget});
  table.handles[widget] = window;
  // Covers widgets that Qt deletes directly, such as standard controls, whose destructors don't
  // call `DestroyWindowHandles`. The function captures the handle, so it does nothing if the entry
  // was already removed.
  QObject::connect(widget, &QObject::destroyed, [window] {
    if (const WindowEntry* entry = FindEntry(window)) {
      entry->widget->setProperty(kDestroyedProperty, true);
      DestroyWindowHandles(entry->widget);
      // `DestroyWindowHandles` returns early if destruction had already begun, so remove the entry
      // here in any case.
      RemoveEntry(window);
    }
  });
  return window;
}

QWidget* Wnd_Widget(ZWND window) {
  const WindowEntry* entry = FindEntry(window);
  return entry ? entry->widget : nullptr;
}

QWidget* Wnd_ClientWidget(ZWND window) {
  const WindowEntry* entry = FindEntry(window);
  return entry ? entry->client : nullptr;
}

ZWND Wnd_AttachProcedure(QWidget* widget, ZWNDPROC procedure, std::string_view className) {
  WindowEntry* entry = FindEntry(Wnd_FromWidget(widget));
  if (!entry) return nullptr;
  entry->procedure = procedure;
  // An empty name keeps the current one. `Wnd_GetClass` derives a name from the type of the widget
  // if none is set.
  if (!className.empty()) entry->className = className;
  return entry->handle;
}

bool Wnd_Exists(ZWND window) {
  return FindEntry(window) != nullptr;
}

void Wnd_Destroy(ZWND window) {
  const WindowEntry* entry = FindEntry(window);
  if (!entry || entry->isBeingDestroyed) return;
  const DispatchScope dispatching;
  const QPointer<QWidget> widget = entry->widget;
  DestroyWindowHandles(widget);
  // A message may have deleted the widget, so nothing is left to hide.
  if (!widget) return;

  widget->setProperty(kDestroyedProperty, true);
  // Until it is deleted, the widget must not be found by its name in place of a new one.
  widget->setObjectName(QString());
  // Windows owned by this widget, at any depth, are hidden one by one, so that none stays on the
  // screen until the deletion.
  for (QWidget* owned : widget->findChildren<QWidget*>())
    if (owned->isWindow()) owned->hide();
  widget->hide();
  GetTable().widgetsToDelete.push_back(widget);
}

}  // namespace desk
