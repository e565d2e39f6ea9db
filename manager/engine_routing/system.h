// The global data of the binding, which connects the manager to the engines, and the error handling of its
// exported functions.
#pragma once

#include <memory>
#include <vector>

#include "common/exception.h"
#include "language/enu/strings.h"
#include "manager/engine_routing/engine.h"
#include "manager/engine_routing/engine_handle_wrappers.h"

namespace engine_routing {

// There is only one such object in the process. It is created on first use and never destroyed.
class CSystem {
 public:
  static CSystem& Get();

  void Start(uint32_t locale);
  void Stop();

  uint32_t locale = 0;                            // passed to each engine when it is loaded
  std::vector<std::unique_ptr<CEngine>> engines;  // in the order in which they were loaded
  std::vector<std::unique_ptr<CSessionHndl>> sessions;
  TavWaitProc waitProc = nullptr;  // called by the engines while they wait for another computer to finish
                                   // saving
  void* waitUser = nullptr;

 private:
  uint32_t startCount_ = 0;
};

// Runs the body of an exported function. If it throws an exception, returns the error code and copies the
// message to the caller's buffer.
template <class Work>
int32_t RunApiCall(char* error, Work&& work) noexcept {
  const auto fail = [error](int32_t code, const char* text) {
    if (error) common::CopyErrorText(text, error, SRV_ERROR_SIZE);
    return code;
  };
  try {
    return work();
  } catch (const common::CException& failure) {
    return fail(failure.GetCode(), failure.what());
  } catch (const std::exception& failure) {
    return fail(TAV_FAILED, failure.what());
  } catch (...) {
    return common::SetErrorString(error, SRV_ERROR_SIZE, TAV_FAILED, msg::kCallbackFailed);
  }
}

}  // namespace engine_routing
