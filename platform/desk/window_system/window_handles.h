// The data that the window layer keeps for each window that has a handle.
#pragma once

#include <QTimer>
#include <map>
#include <optional>

#include "platform/desk/font.h"
#include "platform/desk/qt_interop.h"
#include "platform/desk/window.h"

namespace desk {

// Any message or callback may destroy the window, and this entry with it. So call `FindEntry` again after
// each one.
struct WindowEntry {
  ZWND handle = nullptr;
  QWidget* widget = nullptr;
  // The widget of the client area. This is `widget` itself unless the window has a frame or scroll bars.
  QWidget* client = nullptr;
  ZWNDPROC procedure = nullptr;
  std::string className;
  uint32_t style = 0;
  void* data = nullptr;
  std::map<std::string, uintptr_t, std::less<>> properties;
  std::map<uintptr_t, QTimer*> timers;
  std::optional<Font> font;
  std::optional<ZSIZE> reportedSize;
  Cursor cursor = Cursor::kArrow;
  bool ignoresInput = false;
  // The window to activate when the user clicks or presses a key while `ignoresInput` is set; see
  // `Wnd_RedirectInput`.
  ZWND inputTarget = nullptr;
  bool isBeingDestroyed = false;
};

WindowEntry* FindEntry(ZWND window);
WindowEntry* FindEntry(const QObject* widget);  // null if the widget has no handle; doesn't create one
void SetClientWidget(WindowEntry& entry, QWidget* client);

// Sends WM_DESTROY and WM_NCDESTROY to a widget and everything inside it, and removes their handles.
void DestroyWindowHandles(QWidget* widget);
// `Wnd_Destroy` only hides the widget. `DeletePendingWidgets` deletes it later, when no function that might
// still use the widget is running.
bool HasWidgetsToDelete();
void DeletePendingWidgets();

// Sends WM_SIZE if the size of the client area has changed since the last WM_SIZE.
void SendSizeIfChanged(ZWND window);
// Sends a message. Returns true if the window's procedure handled it, and false if the procedure passed it on
// to `Wnd_CallDefault`.
bool SendAndCheckHandled(ZWND window, uint32_t message, uintptr_t wparam, intptr_t lparam);

}  // namespace desk
