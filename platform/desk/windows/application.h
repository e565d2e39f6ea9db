// The toolkit's application object, through which every event passes, and what it tells the rest of the
// layer.
#pragma once

#include <QEvent>
#include <QWidget>
#include <functional>

#include "platform/desk/types.h"

namespace desk {

// Counts the events and messages that are being handled inside one another.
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

// Runs code of others from which no exception may reach the toolkit. False when one came; it is reported.
bool RunCatchingExceptions(const std::function<void()>& callback);

// Whether the desktop has put this window on the screen since it was last shown, which takes a while.
bool HasAppeared(const QWidget* window);

bool IsPainting();

// In the files named for them.
void StartLoops();
void StopLoops();
void StartFocus();
void StartAccessibility();
void AnnounceFocus(QWidget* widget);  // to screen readers
void RegisterScrollBarClass();
void RegisterKeyFieldClass();
void ScheduleIdleWork();  // idle pass and deletions, if any are due
// Whether a running `Loop_PumpOnly` keeps things from this widget.
bool IsInputBlocked(const QWidget* widget);
bool IsSessionEnding();
// Whoever goes on working while other programs are asked is asked again.
void ResetSessionEnd();
void TrackModalDialog(QWidget* dialog, bool shown);  // for the wait cursor

// For the test driver: every beep is counted, fonts can be the test face, and a test's quit is not the next
// one's.
DESK_EXPORT int GetDispatchDepth();
DESK_EXPORT void ResetQuit();
DESK_EXPORT int32_t GetBeepCount();
DESK_EXPORT void UseTestFace(bool enable);

// What users call the program. The toolkit's display name would be appended to every window's title.
QString& GetProgramTitle();

}  // namespace desk
