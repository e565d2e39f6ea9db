// What the library's windows have in common: an instance behind the handle, a handler that hears of it, a
// zoom.
//
//   class Ruler : public Control {
//    public:
//     static constexpr const char* kClass = kRulerClass;
//     explicit Ruler(ZWND window);
//     intptr_t Handle(uint32_t message, uintptr_t wparam, intptr_t lparam) override;
//   };
//   RegisterControl({Ruler::kClass, ControlProc<Ruler>});
//   int32_t Ruler_GetHeight(ZWND window) { return Ask<Ruler>(window, [](Ruler& ruler) { return
//   ruler.Height(); }); }
//
// An instance lives until the last message or exported function that works on it has returned, even when the
// host destroys its window meanwhile. Its handle is then stale, which does no harm.
#pragma once

#include <memory>
#include <string_view>

#include "controls/errors/errors.h"
#include "platform/desk/window.h"

namespace controls {

// Within 10 to 500 percent; 0 means 120.
int32_t NormalizeZoom(int32_t percent);

// Adds up a wheel's turns, which may be far less than a notch each.
class WheelCounter {
 public:
  // The whole steps that this turn completes, when a notch has so many.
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

  // Gets every message from WM_CREATE to WM_DESTROY. What it throws becomes the error text.
  virtual intptr_t Handle(uint32_t message, uintptr_t wparam, intptr_t lparam) = 0;

  ZWND Window() const { return window_; }
  // Without a procedure the user's value stays as it was.
  void SetEventHandler(CONTROLEVENTPROC proc, void* user);
  void* GetEventHandler(CONTROLEVENTPROC* proc, void** user) const;

 protected:
  // The handler's answer; 0 without one, and once the window is gone.
  int32_t Notify(uint32_t code, uintptr_t first = 0, uintptr_t second = 0) const;

 private:
  ZWND window_;
  CONTROLEVENTPROC proc_ = nullptr;
  void* user_ = nullptr;
};

// Null unless it is a live window of that class.
std::shared_ptr<Control> FindLiveControl(ZWND window, std::string_view className);
intptr_t DispatchToControl(std::shared_ptr<Control> (*make)(ZWND), ZWND window, uint32_t message,
                           uintptr_t wparam, intptr_t lparam);

template <class Instance>
intptr_t ControlProc(ZWND window, uint32_t message, uintptr_t wparam, intptr_t lparam) {
  const auto make = [](ZWND made) -> std::shared_ptr<Control> { return std::make_shared<Instance>(made); };
  return DispatchToControl(make, window, message, wparam, lparam);
}

// The frame of an exported function that answers with a code: what `work` answers, 0 when it answers nothing,
// or the code of what it throws.
int32_t FailWrongWindow();
template <class Instance, class Work>
int32_t CallControl(ZWND window, Work&& work) noexcept {
  return Guarded([&] {
    const std::shared_ptr<Control> control = FindLiveControl(window, Instance::kClass);
    return control ? Guarded([&] { return work(static_cast<Instance&>(*control)); }) : FailWrongWindow();
  });
}

// The frame of one that answers with a value, which is zero after a failure.
template <class Instance, class Work>
auto GetFromControl(ZWND window, Work&& work) noexcept {
  std::decay_t<std::invoke_result_t<Work, Instance&>> answer{};
  CallControl<Instance>(window, [&](Instance& instance) { answer = work(instance); });
  return answer;
}

}  // namespace controls
