// Handles keyboard and mouse input before it reaches the widget that it is meant for.
#pragma once

#include <QMouseEvent>
#include <QWidget>

#include "platform/desk/types.h"

namespace desk {

// Returns true if the event has been handled and must not reach the widget. This is the case if the widget
// ignores input, if a filter or a drag has handled the event, or if another window has captured the mouse.
bool InterceptInput(QWidget* widget, QEvent* event);

// Must be called for every event that Qt sends to a `QWindow`, which happens before a widget receives the
// event. Remembers whether a popup was open when Alt was pressed.
void TrackAltKey(const QEvent& event);

// Converts text that the user enters with a key or an input method. If Caps Lock is on, the key "ß" produces
// a capital letter that Windows-1252 doesn't contain. This function replaces it with "SS", just as pasting
// does.
QString ConvertTypedText(QString text);

// Ends a tracked drag and releases the mouse capture, unless they belong to `newOwner`, the top-level window
// that takes over the mouse. `newOwner` can be null.
void CancelMouseModes(const QWidget* newOwner);
// Must be called before a window is destroyed. Removes the keyboard focus and the mouse capture from it.
void ReleaseFocusAndCapture(ZWND window);

// Returns the message for a mouse event, such as WM_LBUTTONDOWN. Returns 0 if there is no message for this
// mouse button.
uint32_t GetMouseMessage(const QMouseEvent& event);
uintptr_t GetMouseFlags(const QSinglePointEvent& event);
void SendMouseMessage(ZWND window, const QMouseEvent& event);

}  // namespace desk
