/*
 * Ties each window to a shared `Control`. `DispatchToControl` creates the object at WM_CREATE,
 * passes messages to it and drops the window's reference at WM_DESTROY, while `FindLiveControl`
 * gives exported functions a reference of their own.
 */
#include "controls/base/control.h"

#include <algorithm>

#include "controls/base/strings.enu.h"

namespace controls {
namespace {

// Stored as the data of the window. Keeps the window's `Control` object in memory until the window is
// destroyed.
using Holder = std::shared_ptr<Control>;

int32_t IgnoreEvent(void*, uint32_t, uintptr_t, uintptr_t) {
  return 0;
}

}  // namespace

int32_t NormalizeZoom(int32_t percent) {
  return percent == 0 ? 120 : std::clamp(percent, 10, 500);
}

int32_t WheelCounter::CountSteps(uintptr_t wparam, int32_t stepsPerNotch) {
  // With a notch of 120 and 3 steps per notch, a movement of 50 gives 150: one step, and 30 is
  // kept. Division truncates toward zero, so the remainder keeps its sign when scrolling back.
  remainder_ += desk::GetWheelDelta(wparam) * stepsPerNotch;
  const int32_t steps = remainder_ / desk::kWheelNotch;
  remainder_ %= desk::kWheelNotch;
  return steps;
}

void Control::SetEventHandler(CONTROLEVENTPROC proc, void* user) {
  proc_ = proc;
  if (proc) user_ = user;
}

void* Control::GetEventHandler(CONTROLEVENTPROC* proc, void** user) const {
  if (proc) *proc = proc_ ? proc_ : IgnoreEvent;
  if (user) *user = user_;
  return user_;
}

int32_t Control::Notify(uint32_t eventCode, uintptr_t first, uintptr_t second) const {
  return proc_ && desk::Wnd_Exists(window_) ? proc_(user_, eventCode, first, second) : 0;
}

std::shared_ptr<Control> FindLiveControl(ZWND window, std::string_view className) {
  // The class is checked first because the data of other windows isn't a `Holder`.
  const Holder* holder = desk::Wnd_IsClass(window, className) ? desk::Wnd_GetDataAs<Holder>(window) : nullptr;
  return holder ? *holder : nullptr;
}

intptr_t DispatchToControl(std::shared_ptr<Control> (*make)(ZWND), ZWND window, uint32_t message,
                           uintptr_t wparam, intptr_t lparam) {
  try {
    if (message == desk::WM_CREATE) desk::Wnd_SetData(window, new Holder(make(window)));
    Holder* holder = desk::Wnd_GetDataAs<Holder>(window);
    if (!holder) return desk::Wnd_CallDefault(window, message, wparam, lparam);
    // This copy keeps the object alive until `HandleMessage` returns, even if WM_DESTROY deletes
    // the holder here or in a nested call.
    const Holder control = *holder;
    if (message == desk::WM_DESTROY) {
      desk::Wnd_SetData(window, nullptr);
      delete holder;
    }
    return control->HandleMessage(message, wparam, lparam);
  } catch (...) {
    Ctl_SetCaughtError();
    // A result of -1 for WM_CREATE makes the creation of the window fail.
    return message == desk::WM_CREATE ? -1 : 0;
  }
}

int32_t FailWrongWindow() {
  return Ctl_SetError(ZRCTRL_FAILED, msg::kWrongWindow);
}

}  // namespace controls
