// What the layer keeps for each window that has a handle.
#pragma once

#include <QTimer>
#include <map>
#include <optional>

#include "platform/desk/font.h"
#include "platform/desk/toolkit.h"
#include "platform/desk/window.h"

namespace desk {

// It may be gone after any message or callback: look it up again.
struct WindowEntry {
  ZWND handle = nullptr;
  QWidget* widget = nullptr;
  QWidget* client = nullptr;  // the same, unless a frame or scroll bars lie around it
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
  ZWND inputTarget = nullptr;  // to it, meanwhile
  bool isBeingDestroyed = false;
};

WindowEntry* FindEntry(ZWND window);
WindowEntry* FindEntry(const QObject* widget);  // makes no handle
void SetClientWidget(WindowEntry& entry, QWidget* client);

// Sends the last messages to a widget and all below it, and ends their handles.
void DestroyHandles(QWidget* widget);
// The widgets of destroyed windows wait until no call that could use them is on the stack.
bool HasWidgetsToDelete();
void DeletePendingWidgets();

// Sends WM_SIZE when the client area is not what the window was last told.
void SendSizeIfChanged(ZWND window);
// Sends a message, and says whether the procedure dealt with it rather than handing it to the default.
bool SendAndCheckHandled(ZWND window, uint32_t message, uintptr_t wparam, intptr_t lparam);

}  // namespace desk
