// Functions that report the progress of long operations.
#pragma once

#include <cstdint>

namespace common {

// Called repeatedly during an operation. `user` is a value that the caller of the operation chose, `percent`
// is 0 to 100, and `step` is a tag that identifies the current step. Returns nonzero to continue, and 0 to
// cancel.
using CompletionProc = int (*)(void* user, uint32_t percent, const char* step);

// Combines the progress of several steps into a single percentage, which never decreases. Pass
// `MultiCompletionProc` to each step as its callback, and the address of this structure as `user`. The
// combined progress is then reported to `proc`.
struct MultiCompletion {
  CompletionProc proc = nullptr;  // null if nobody needs the progress
  void* user = nullptr;
  uint32_t highest = 0;
  uint64_t totalWeight = 0;
  uint64_t weightDone = 0;
  uint64_t stepWeight = 0;
};

inline int MultiCompletionProc(void* multiCompletion, uint32_t percent, const char* step) {
  auto& job = *static_cast<MultiCompletion*>(multiCompletion);
  if (job.totalWeight != 0) {
    const uint64_t overall = (job.stepWeight * percent / 100 + job.weightDone) * 100 / job.totalWeight;
    if (overall > job.highest) job.highest = static_cast<uint32_t>(overall);
  }
  return job.proc ? job.proc(job.user, job.highest, step) : 1;
}

}  // namespace common
