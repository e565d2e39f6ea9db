// The loops that take events, and who sees them first.
#pragma once

#include <functional>
#include <utility>

#include "platform/desk/keys.h"
#include "platform/desk/types.h"

namespace desk {

// Keeps a filter or a watch in force for as long as it lives. It may be dropped from inside its own callback.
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

// The main loop, until `Loop_Quit`, whose code it returns; closing the last window does not end it.
DESK_EXPORT int Loop_Run();
// Also ends the loops that run inside the main one. Before `Loop_Run` it makes that return at once.
DESK_EXPORT void Loop_Quit(int code = 0);

// `pass` runs when the main loop, and no loop inside it, has dealt with input, a posted message, a timer or a
// descriptor; and again for as long as it answers true. It should take 10 ms at most.
DESK_EXPORT void Loop_SetIdleHandler(std::function<bool()> handler);
DESK_EXPORT void Loop_RequestIdle();

// Handles events until `done`, which is asked after each round of them, says so. False when the program quits
// first.
DESK_EXPORT bool Loop_RunUntil(const std::function<bool()>& isDone);
// Shows a top-level window as modal and handles events until it is hidden or destroyed.
DESK_EXPORT void Loop_RunModal(ZWND window);
// Handles what is waiting, and then what comes until the time is over.
DESK_EXPORT void Loop_Pump(int32_t milliseconds = 0);
// The same for the midst of long work: all windows paint, but only `window` and what it holds or owns get
// input, posted messages and timers. Other input is dropped; other messages and the descriptors wait. With
// null no window gets any, and the input waits too.
DESK_EXPORT void Loop_PumpWindow(ZWND window, int32_t milliseconds = 0);

// Whether a modal dialog, a menu, a drag or a pump is running.
DESK_EXPORT bool Loop_IsBusy();

// Runs `call` from the loop, in order with the posted messages. From any thread.
DESK_EXPORT void Loop_Post(std::function<void()> callback);
// `ready` is called from the loop whenever there is something to read, or the other end has gone; never
// inside itself.
DESK_EXPORT Subscription Loop_WatchDescriptor(int descriptor, std::function<void()> onReadable);

// SIGTERM, SIGINT and SIGHUP become WM_CLOSE for this window, as soon as nothing is busy. Open dialogs are
// cancelled for it, but questions and typed text come to the front and wait for the user. The end of the
// desktop's session asks it with WM_QUERYENDSESSION, and then quits the main loop.
DESK_EXPORT void Loop_SetMainWindow(ZWND window);

// Sees every key that goes down, before any widget, shortcut or mnemonic; but not while a menu is open or a
// drag is tracked. True takes the key. The newest filter is asked first.
DESK_EXPORT Subscription Loop_FilterKeys(std::function<bool(ZWND target, Keystroke stroke)> filter);
// The same for the messages from WM_MOUSEMOVE to WM_MOUSEWHEEL, whichever widget they are meant for.
DESK_EXPORT Subscription
Loop_FilterMouse(std::function<bool(ZWND target, uint32_t message, ZPOINT onScreen)> filter);

}  // namespace desk
