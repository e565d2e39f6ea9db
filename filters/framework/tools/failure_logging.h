// Makes sure that every failure is logged exactly once: by the tool that detects it, or else by the innermost
// operation around it.
#pragma once

#include <cstdint>
#include <string_view>

#include "filters/kit/session.h"

namespace framework {

// Stores the text as this thread's last error. The thread's `Operation` objects then assume that their
// failure has already been logged.
void SetLastFailure(std::string_view text);

// Logs the failure of an operation, such as loading a tool. Create this object before the operation begins.
class Operation {
 public:
  explicit Operation(tagTOOLSESSION* tool);

  bool HasLoggedFailure() const;
  // Logs a message that contains `name` and the reason, unless `result` is 0 or a failure has been logged
  // since this object was created. Returns `result`.
  int32_t LogIfFailed(int32_t result, uint32_t messageId, std::string_view name) const;

 private:
  tagTOOLSESSION* tool_;
  uint64_t failuresBefore_;
};

}  // namespace framework
