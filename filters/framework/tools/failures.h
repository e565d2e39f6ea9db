// Every failure is logged once: by the tool that knows its cause, else by the innermost operation around it.
#pragma once

#include <cstdint>
#include <string_view>

#include "filters/kit/session.h"

namespace framework {

// Makes the text this thread's last error, and tells the operations that run that their failure has been
// logged.
void SetLastFailure(std::string_view text);

class Operation {
 public:
  explicit Operation(tagTOOLSESSION* tool);

  bool HasLoggedFailure() const;
  // Logs "... name ... because reason" for a result other than 0, unless a failure has been logged since the
  // operation began. Gives the result back.
  int32_t LogIfFailed(int32_t result, uint32_t messageId, std::string_view name) const;

 private:
  tagTOOLSESSION* tool_;
  uint64_t failuresBefore_;
};

}  // namespace framework
