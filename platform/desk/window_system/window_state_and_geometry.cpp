// Gets and sets the properties, position and state of windows.
#include "platform/desk/window.h"

#include <QApplication>

#include "platform/desk/desktop.h"
#include "platform/desk/main_window.h"
#include "platform/desk/window_system/qt_application.h"
#include "platform/desk/window_system/widget_for_custom_windows.h"
#include "platform/desk/window_system/window_handles.h"

namespace desk {
namespace {

Qt::CursorShape ToQtCursor(Cursor cursor) {
  // In the same order as the values of `Cursor`.
  constexpr Qt::CursorShape kShapes[] = {
      Qt::ArrowCursor,     Qt::IBeamCursor,      Qt::PointingHandCursor, Qt::WaitCursor,
      Qt::CrossCursor,     Qt::ForbiddenCursor,  Qt::WhatsThisCursor,    Qt::SizeAllCursor,
      Qt::OpenHandCursor,  Qt::ClosedHandCursor, Qt::SizeHorCursor,      Qt::SizeVerCursor,
      Qt::SizeFDiagCursor, Qt::SizeBDiagCursor,  Qt::SplitHCursor,       Qt::SplitVCursor};
  return kShapes[static_cast<size_t>(cursor)];
}

void CollectDescendants(ZWND parent, std::vector<ZWND>& all) {
  for (ZWND child : Wnd_Children(parent)) {
    all.push_back(child);
    CollectDescendants(child, all);
  }
}

std::vector<ZWND> GetDescendants(ZWND parent) {
  std::vector<ZWND> all;
  CollectDescendants(parent, all);
  return all;
}

}  // namespace

void Wnd_SetData(ZWND window, void* data) {
  if (WindowEntry* entry = FindEntry(window)) entry->data = data;
}

void* Wnd_GetData(ZWND window) {
  const WindowEntry* entry = FindEntry(window);
  return entry ? entry->data : nullptr;
}

void Wnd_SetProperty(ZWND window, std::string_view name, uintptr_t value) {
  if (WindowEntry* entry = FindEntry(window)) entry->properties[std::string(name)] = value;
}

uintptr_t Wnd_GetProperty(ZWND window, std::string_view name) {
  const WindowEntry* entry = FindEntry(window);
  if (!entry) return 0;
  const auto found = entry->properties.find(name);
  return found == entry->properties.end() ? 0 : found->second;
}

uint32_t Wnd_GetStyle(ZWND window) {
  const WindowEntry* entry = FindEntry(window);
  return entry ? entry->style : 0;
}

int32_t Wnd_GetId(ZWND window) {
  const QWidget* widget = Wnd_Widget(window);
  return widget ? widget->objectName().toInt() : 0;
}

void Wnd_SetId(ZWND window, int32_t id) {
  if (QWidget* widget = Wnd_Widget(window)) widget->setObjectName(QString::number(id));
}

void Wnd_SetIcon(ZWND window, const Picture& icon) {
  if (QWidget* widget = Wnd_Widget(window)) widget->setWindowIcon(ToIcon(icon));
}

ZWND Wnd_GetParent(ZWND window) {
  const QWidget* widget = Wnd_Widget(window);
  for (QWidget* above = widget ? widget->parentWidget() : nullptr; above; above = above->parentWidget()) {
    const WindowEntry* entry = FindEntry(above);
    if ((entry && entry->procedure) || above->isWindow()) return Wnd_FromWidget(above);
  }
  return nullptr;
}

ZWND Wnd_GetTopLevel(ZWND window) {
  const QWidget* widget = Wnd_Widget(window);
  return widget ? Wnd_FromWidget(widget->window()) : nullptr;
}

void Wnd_SetParent(ZWND window, ZWND parent) {
  QWidget* widget = Wnd_Widget(window);
  QWidget* above = Wnd_ClientWidget(parent);
  if (!widget || (parent && !above) || widget->parentWidget() == above || Wnd_IsWithin(parent, window))
    return;
  const bool shown = !widget->isHidden();
  const QRect place = widget->geometry();
  const bool isOwned = widget->isWindow() && widget->parentWidget();
  widget->setParent(above, isOwned ? widget->windowFlags() : Qt::WindowFlags());
  widget->setGeometry(place);
  widget->setVisible(shown);
}

bool Wnd_IsWithin(ZWND window, ZWND ancestor) {
  const QWidget* inner = Wnd_Widget(window);
  const QWidget* outer = Wnd_Widget(ancestor);
  return inner && outer && outer->isAncestorOf(inner);
}

std::vector<ZWND> Wnd_Children(ZWND parent) {
  const QWidget* widget = Wnd_ClientWidget(parent);
  if ((parent && !widget) || !QCoreApplication::instance()) return {};
  std::vector<ZWND> children;
  for (QWidget* child :
       widget ? widget->findChildren<QWidget*>(Qt::FindDirectChildrenOnly) : QApplication::topLevelWidgets())
    if (const ZWND window = child->isWindow() == !widget ? Wnd_FromWidget(child) : nullptr)
      children.push_back(window);
  return children;
}

ZWND Wnd_FindById(ZWND parent, int32_t id) {
  const QWidget* widget = Wnd_ClientWidget(parent);
  if (!widget) return nullptr;
  // Search one level at a time to find the nearest match, because a control may contain parts that have their
  // own IDs.
  for (std::vector<ZWND> level{parent}; !level.empty();) {
    std::vector<ZWND> below;
    for (ZWND one : level)
      for (ZWND child : Wnd_Children(one)) {
        if (Wnd_Widget(child)->objectName() == QString::number(id)) return child;
        below.push_back(child);
      }
    level = std::move(below);
  }
  return nullptr;
}

std::vector<ZWND> Wnd_FindByClass(ZWND parent, std::string_view className) {
  std::vector<ZWND> all = GetDescendants(parent);
  std::erase_if(all, [&](ZWND window) { return !Wnd_IsClass(window, className); });
  return all;
}

ZWND Wnd_FindAt(ZPOINT screenPoint) {
  Desk_InitializeToolkit();
  return Wnd_FromWidget(QApplication::widgetAt(ToQt(screenPoint)));
}

void Wnd_Move(ZWND window, const ZRECT& rect) {
  if (QWidget* widget = Wnd_Widget(window))
    widget->setGeometry(rect.left, rect.top, std::max(rect.Width(), 0), std::max(rect.Height(), 0));
  SendSizeIfChanged(window);
}

ZRECT Wnd_GetRect(ZWND window) {
  const QWidget* widget = Wnd_Widget(window);
  return widget ? FromQt(widget->geometry()) : ZRECT{};
}

ZRECT Wnd_GetScreenRect(ZWND window) {
  const QWidget* widget = Wnd_Widget(window);
  return widget ? FromQt(QRect(widget->mapToGlobal(QPoint()), widget->size())) : ZRECT{};
}

ZRECT Wnd_GetClientRect(ZWND window) {
  const QWidget* client = Wnd_ClientWidget(window);
  return client ? FromQt(client->rect()) : ZRECT{};
}

ZPOINT Wnd_ToScreen(ZWND window, ZPOINT clientPoint) {
  const QWidget* client = Wnd_ClientWidget(window);
  return client ? FromQt(client->mapToGlobal(ToQt(clientPoint))) : clientPoint;
}

ZPOINT Wnd_FromScreen(ZWND window, ZPOINT screenPoint) {
  return screenPoint - Wnd_ToScreen(window, ZPOINT{});
}

ZRECT Wnd_ToScreen(ZWND window, const ZRECT& clientRect) {
  return ZRECT::FromPositionAndSize(Wnd_ToScreen(window, clientRect.TopLeft()), clientRect.Size());
}

void Wnd_SetPreferredSize(ZWND window, ZSIZE preferred, ZSIZE minimum) {
  if (ClientWidget* own = ClientWidget::FromWindow(window)) own->SetSizeHints(ToQt(preferred), ToQt(minimum));
}

ZSIZE Wnd_GetPreferredSize(ZWND window) {
  const QWidget* widget = Wnd_Widget(window);
  return widget ? FromQt(widget->sizeHint().expandedTo({0, 0})) : ZSIZE{};
}

void Wnd_Show(ZWND window, bool show) {
  if (QWidget* widget = Wnd_Widget(window)) widget->setVisible(show);
}

bool Wnd_IsVisible(ZWND window) {
  const QWidget* widget = Wnd_Widget(window);
  return widget && widget->isVisible();
}

void Wnd_Raise(ZWND window) {
  if (QWidget* widget = Wnd_Widget(window)) widget->raise();
}

void Wnd_Enable(ZWND window, bool enable) {
  if (QWidget* widget = Wnd_Widget(window)) widget->setEnabled(enable);
}

bool Wnd_IsEnabled(ZWND window) {
  const QWidget* widget = Wnd_Widget(window);
  return widget && widget->isEnabled();
}

void Wnd_IgnoreInput(ZWND window, bool ignore) {
  WindowEntry* entry = FindEntry(window);
  if (!entry) return;
  entry->ignoresInput = ignore;
  entry->inputTarget = nullptr;
}

void Wnd_RedirectInput(ZWND window, ZWND target) {
  Wnd_IgnoreInput(window, true);
  if (WindowEntry* entry = FindEntry(window)) entry->inputTarget = target;
}

bool Wnd_IgnoresInput(ZWND window) {
  const WindowEntry* entry = FindEntry(window);
  return entry && entry->ignoresInput;
}

void Wnd_AcceptDroppedFiles(ZWND window, bool accept) {
  if (QWidget* widget = Wnd_Widget(window)) widget->setAcceptDrops(accept);
}

void Wnd_SetCursor(ZWND window, Cursor cursor) {
  WindowEntry* entry = FindEntry(window);
  if (entry && std::exchange(entry->cursor, cursor) != cursor) entry->client->setCursor(ToQtCursor(cursor));
}

Cursor Wnd_GetCursor(ZWND window) {
  const WindowEntry* entry = FindEntry(window);
  return entry ? entry->cursor : Cursor::kArrow;
}

void Wnd_Invalidate(ZWND window) {
  Wnd_Invalidate(window, Wnd_GetClientRect(window));
}

void Wnd_Invalidate(ZWND window, const ZRECT& rect) {
  if (QWidget* client = Wnd_ClientWidget(window))
    client->update(ToQt(rect.Intersected(FromQt(client->rect()))));
}

void Wnd_PaintNow(ZWND window) {
  const QWidget* widget = Wnd_Widget(window);
  if (!widget || !widget->isVisible() || IsPainting()) return;
  QEvent request(QEvent::UpdateRequest);
  QApplication::sendEvent(widget->window(), &request);
}

void Wnd_Scroll(ZWND window, int32_t dx, int32_t dy) {
  Wnd_Scroll(window, dx, dy, Wnd_GetClientRect(window));
}

void Wnd_Scroll(ZWND window, int32_t dx, int32_t dy, const ZRECT& area) {
  ClientWidget* own = ClientWidget::FromWindow(window);
  if (!own || (dx == 0 && dy == 0)) return;
  const ZRECT part = area.Intersected(FromQt(own->rect()));
  if (std::abs(int64_t{dx}) >= part.Width() || std::abs(int64_t{dy}) >= part.Height())
    return Wnd_Invalidate(window, part);
  own->Scroll(dx, dy, ToQt(part));
}

void Wnd_SuspendPainting(ZWND window, bool suspend) {
  if (QWidget* widget = Wnd_Widget(window)) widget->setUpdatesEnabled(!suspend);
}

void Wnd_PaintInto(ZWND window, ZDC surface) {
  if (ClientWidget* own = ClientWidget::FromWindow(window); own && surface)
    own->Paint(surface, FromQt(own->rect()));
}

void Wnd_SetCaret(ZWND window, const ZRECT& rect) {
  if (ClientWidget* own = ClientWidget::FromWindow(window)) own->SetCaret(ToQt(rect));
}

ZRECT Wnd_GetCaret(ZWND window) {
  const ClientWidget* own = ClientWidget::FromWindow(window);
  return own ? FromQt(own->CaretRect()) : ZRECT{};
}

}  // namespace desk
