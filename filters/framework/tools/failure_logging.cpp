#include "filters/framework/tools/failure_logging.h"

#include <pthread.h>

#include <utility>

#include "filters/filter_framework_interface.h"
#include "filters/kit/messages.h"

namespace framework {
namespace {

struct Failures {
  uint64_t count = 0;
  std::string last = "Error, No message set";
};

// Returns the failures of this thread. A thread_local variable wouldn't work in the main thread: some
// programs end their sessions while they exit, and the variable would already be destroyed then.
Failures& GetThreadFailures() {
  static const pthread_key_t key = [] {
    pthread_key_t newKey;
    pthread_key_create(&newKey, [](void* failures) { delete static_cast<Failures*>(failures); });
    return newKey;
  }();
  if (!pthread_getspecific(key)) pthread_setspecific(key, new Failures);
  return *static_cast<Failures*>(pthread_getspecific(key));
}

}  // namespace

void SetLastFailure(std::string_view text) {
  Failures& failures = GetThreadFailures();
  ++failures.count;
  failures.last = flt::ToSingleLine(text);
}

Operation::Operation(tagTOOLSESSION* tool) : tool_(tool), failuresBefore_(GetThreadFailures().count) {
  tool->reason.clear();
}

bool Operation::HasLoggedFailure() const {
  return GetThreadFailures().count != failuresBefore_;
}

int32_t Operation::LogIfFailed(int32_t result, uint32_t messageId, std::string_view name) const {
  if (result == 0 || HasLoggedFailure()) return result;
  const flt::Messages messages(tool_);
  const std::string reason = std::exchange(tool_->reason, {});
  messages.FltLogMessage(
      messageId, {name, reason.empty() || result == TFERR_CANCELLED ? messages.ResultText(result) : reason});
  return result;
}

}  // namespace framework

const char* TavFlt_GetErrorA() {
  return framework::GetThreadFailures().last.c_str();
}
