// Functions that the source files of the window layer share with each other. They start each part of the
// layer, or return state that the `QApplication` object records while it dispatches events.
#pragma once

#include <QEvent>
#include <QWidget>
#include <functional>

#include "platform/desk/types.h"

namespace desk {

// Counts how many events and messages are being handled at the moment, one nested inside another. When the
// outermost one is done, starts any pending idle work.
class DispatchScope {
 public:
  DispatchScope() { ++depth_; }
  ~DispatchScope();
  DispatchScope(const DispatchScope&) = delete;
  DispatchScope& operator=(const DispatchScope&) = delete;

  static int GetDepth() { return depth_; }

 private:
  static inline int depth_ = 0;
};

// Calls `callback` and catches all exceptions, because none may reach Qt. If `callback` throws an exception,
// writes it to standard error and returns false.
bool RunCatchingExceptions(const std::function<void()>& callback);

// Reports whether the window has appeared on the screen since the program last showed it. A window doesn't
// appear immediately, because the desktop has to place it first.
bool HasAppeared(const QWidget* window);

bool IsPainting();

// Each of these functions is defined in the source file for its part of the layer, such as
// keyboard_focus.cpp.
void StartMessageDelivery();
void StopMessageDelivery();
void StartFocusTracking();
void StartAccessibility();
void AnnounceFocus(QWidget* widget);  // to screen readers
void RegisterScrollBarClass();
void RegisterKeyFieldClass();
// Schedules a call to the idle handler and the deletion of widgets whose windows have been destroyed, if
// either is pending.
void ScheduleIdleWork();
// Reports whether a running `Loop_ProcessWindowEvents` keeps input and messages away from this widget.
bool IsInputBlocked(const QWidget* widget);
bool IsSessionEnding();
// Withdraws the main window's consent to ending the desktop session. Called whenever the user presses a key
// or clicks, because a user who continues to work must be asked again.
void WithdrawSessionEndConsent();
// Must be called when a modal dialog opens or closes, because the wait cursor is suspended while the dialog
// is open.
void UpdateWaitCursorForDialog(QWidget* dialog, bool shown);

// For tests. `ResetQuitRequest` discards an earlier call to `Loop_Quit`, which would otherwise end the next
// test. `UseTestFont` replaces all fonts with one in which every character has the same width.
DESK_EXPORT int GetDispatchDepth();
DESK_EXPORT void ResetQuitRequest();
DESK_EXPORT int32_t GetBeepCount();
DESK_EXPORT void UseTestFont(bool enable);

// The name of the program as users see it. It isn't stored as Qt's application display name, because Qt would
// append that to the title of every window.
QString& GetProgramTitle();

}  // namespace desk
