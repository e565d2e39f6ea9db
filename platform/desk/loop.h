// Event loops, and filters for input that hasn't been handled yet.
#pragma once

#include <functional>
#include <utility>

#include "platform/desk/keys.h"
#include "platform/desk/types.h"

namespace desk {

// Represents a callback that was registered with one of the functions below. The callback remains registered
// until this object is destroyed, which may even happen inside the callback.
class [[nodiscard]] Subscription {
 public:
  Subscription() = default;
  explicit Subscription(std::function<void()> end) : end_(std::move(end)) {}
  Subscription(Subscription&& other) noexcept : end_(std::exchange(other.end_, nullptr)) {}
  Subscription& operator=(Subscription other) noexcept {
    end_.swap(other.end_);
    return *this;
  }
  ~Subscription() {
    if (end_) end_();
  }

 private:
  std::function<void()> end_;
};

// Runs the main loop until `Loop_Quit` is called, and returns the code that was passed to it. The loop
// doesn't end when the last window is closed.
DESK_EXPORT int Loop_Run();
// Ends the main loop and all loops that are running inside it. If this is called before `Loop_Run`, that
// function returns immediately.
DESK_EXPORT void Loop_Quit(int exitCode = 0);

// Sets a function for work that can wait until the program is idle. It is called after the main loop has
// handled input, a posted message, a timer or a file descriptor, but not while another loop is running inside
// the main loop. If it returns true, it is called again. Each call should take no more than 10 ms.
DESK_EXPORT void Loop_SetIdleHandler(std::function<bool()> handler);
DESK_EXPORT void Loop_RequestIdleCall();

// Handles events until `isDone` returns true, which is checked after each round of events. Returns false if
// the program ends first.
DESK_EXPORT bool Loop_RunUntil(const std::function<bool()>& isDone);
// Displays a top-level window as a modal dialog, and handles events until it is hidden or destroyed. Then
// activates the window that was active before.
DESK_EXPORT void Loop_RunModal(ZWND window);
// Handles all pending events, and then those that arrive before the time has passed.
DESK_EXPORT void Loop_ProcessEvents(int32_t milliseconds = 0);
// Like `Loop_ProcessEvents`, but can be called in the middle of a long task. All windows are painted, but
// only `window` and the windows that it contains or owns receive input, posted messages and timers. Input for
// all other windows is lost, but their messages are handled later, and so are all file descriptors. If
// `window` is null, no window receives anything, but no input is lost either: it is handled later, like the
// messages.
DESK_EXPORT void Loop_ProcessWindowEvents(ZWND window, int32_t milliseconds = 0);

// Reports whether a modal dialog or a menu is open, a drag is being tracked, or `Loop_RunUntil`,
// `Loop_ProcessEvents` or `Loop_ProcessWindowEvents` is running.
DESK_EXPORT bool Loop_IsBusy();

// Calls `callback` from the event loop. Callbacks and posted messages are handled in the order in which they
// were posted. Can be called from any thread.
DESK_EXPORT void Loop_PostCallback(std::function<void()> callback);
// Calls `onReadable` from the event loop whenever the file descriptor contains data or its other end has been
// closed. It is never called again before it has returned.
DESK_EXPORT Subscription Loop_WatchDescriptor(int descriptor, std::function<void()> onReadable);

// Sets the main window of the program. On SIGTERM, SIGINT and SIGHUP, this window receives WM_CLOSE as soon
// as nothing else is running. To make this possible, open dialogs are canceled. But if a dialog asks a
// question or contains text that the user has typed, it is brought to the front and the program waits for the
// user. When the desktop session ends, the window receives WM_QUERYENDSESSION. If it agrees, the main loop
// ends.
DESK_EXPORT void Loop_SetMainWindow(ZWND window);

// Calls `filter` whenever a key is pressed, before any widget, shortcut or mnemonic receives the key. If the
// filter returns true, nothing else receives it. The most recently added filter is called first. While a menu
// is open or a drag is being tracked, filters aren't called.
DESK_EXPORT Subscription Loop_FilterKeys(std::function<bool(ZWND target, Keystroke stroke)> filter);
// Like `Loop_FilterKeys`, but for all mouse messages from WM_MOUSEMOVE to WM_MOUSEWHEEL, whichever widget
// they are for.
DESK_EXPORT Subscription
Loop_FilterMouse(std::function<bool(ZWND target, uint32_t message, ZPOINT onScreen)> filter);

}  // namespace desk
