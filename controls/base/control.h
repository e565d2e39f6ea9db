// Base class of the library's windows. It connects a window handle with an instance of the class, and
// notifies the host's event handler.
//
//   class Ruler : public Control {
//    public:
//     static constexpr const char* kClass = kRulerClass;
//     explicit Ruler(ZWND window);
//     intptr_t HandleMessage(uint32_t message, uintptr_t wparam, intptr_t lparam) override;
//   };
//   RegisterControl({Ruler::kClass, ControlProc<Ruler>});
//   int32_t Ruler_GetHeight(ZWND window) {
//     return GetFromControl<Ruler>(window, [](Ruler& ruler) { return ruler.Height(); });
//   }
//
// An instance exists until the last message or exported function that uses it has returned, even if the host
// destroys the window in the meantime. Calls that use the window's handle then have no effect.
#pragma once

#include <memory>
#include <string_view>

#include "controls/errors/exceptions_and_error_codes.h"
#include "platform/desk/window.h"

namespace controls {

// Returns the zoom, limited to the range from 10 to 500 percent. If `percent` is 0, returns the default,
// which is 120.
int32_t NormalizeZoom(int32_t percent);

// Adds up the movements of a mouse wheel, which may be much smaller than a notch.
class WheelCounter {
 public:
  // Returns how many whole steps are completed by this movement.
  int32_t CountSteps(uintptr_t wparam, int32_t stepsPerNotch);

 private:
  int32_t remainder_ = 0;
};

class Control : public std::enable_shared_from_this<Control> {
 public:
  explicit Control(ZWND window) : window_(window) {}
  virtual ~Control() = default;
  Control(const Control&) = delete;
  Control& operator=(const Control&) = delete;

  // Gets every message from WM_CREATE to WM_DESTROY. If it throws, the text of the exception becomes the
  // library's error text.
  virtual intptr_t HandleMessage(uint32_t message, uintptr_t wparam, intptr_t lparam) = 0;

  ZWND Window() const { return window_; }
  // If `proc` is null, the user value isn't changed.
  void SetEventHandler(CONTROLEVENTPROC proc, void* user);
  void* GetEventHandler(CONTROLEVENTPROC* proc, void** user) const;

 protected:
  // Returns the result of the event handler, or 0 if there is no handler or the window no longer exists.
  int32_t Notify(uint32_t eventCode, uintptr_t first = 0, uintptr_t second = 0) const;

 private:
  ZWND window_;
  CONTROLEVENTPROC proc_ = nullptr;
  void* user_ = nullptr;
};

// Returns null unless `window` exists and has this class.
std::shared_ptr<Control> FindLiveControl(ZWND window, std::string_view className);
intptr_t DispatchToControl(std::shared_ptr<Control> (*make)(ZWND), ZWND window, uint32_t message,
                           uintptr_t wparam, intptr_t lparam);

template <class Instance>
intptr_t ControlProc(ZWND window, uint32_t message, uintptr_t wparam, intptr_t lparam) {
  const auto make = [](ZWND made) -> std::shared_ptr<Control> { return std::make_shared<Instance>(made); };
  return DispatchToControl(make, window, message, wparam, lparam);
}

// Returns the error code for a window that doesn't exist or has another class, and sets the error text.
int32_t FailWrongWindow();
// Calls `work` for an exported function that returns an error code. Returns the result of `work`, 0 if it
// returns nothing, or the code of the exception that it throws.
template <class Instance, class Work>
int32_t CallControl(ZWND window, Work&& work) noexcept {
  return Guarded([&] {
    const std::shared_ptr<Control> control = FindLiveControl(window, Instance::kClass);
    return control ? Guarded([&] { return work(static_cast<Instance&>(*control)); }) : FailWrongWindow();
  });
}

// Calls `work` for an exported function that returns a value. After a failure, the value is zero.
template <class Instance, class Work>
auto GetFromControl(ZWND window, Work&& work) noexcept {
  std::decay_t<std::invoke_result_t<Work, Instance&>> answer{};
  CallControl<Instance>(window, [&](Instance& instance) { answer = work(instance); });
  return answer;
}

}  // namespace controls
