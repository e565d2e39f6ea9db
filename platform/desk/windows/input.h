// Who gets keys and mouse before the widget that they are meant for.
#pragma once

#include <QMouseEvent>
#include <QWidget>

#include "platform/desk/types.h"

namespace desk {

// True when the event has been dealt with: dropped, filtered, tracked or given to the window with the
// capture.
bool InterceptInput(QWidget* widget, QEvent* event);

// To be called for a key when it reaches the toolkit's window, before a widget gets it.
void RecordKey(const QEvent& event);

// What a key or an input method types. With Caps Lock the key "ß" gives its capital, which the code page
// lacks: that becomes "SS", as it does when pasted.
QString ConvertTypedText(QString text);

// Ends drag and capture, unless they belong to the window that is taking over.
void CancelMouseModes(const QWidget* newOwner);
// Takes focus and capture from a window that is about to go.
void ReleaseFocusAndCapture(ZWND window);

// 0 for a button that has no message.
uint32_t GetMouseMessage(const QMouseEvent& event);
uintptr_t GetMouseFlags(const QSinglePointEvent& event);
void SendMouseMessage(ZWND window, const QMouseEvent& event);

}  // namespace desk
