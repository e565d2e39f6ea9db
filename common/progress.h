// Progress of long operations.
#pragma once

#include <cstdint>

namespace common {

// Called with the caller's own value, 0 to 100 and the tag of the step; returns nonzero to go on.
using CompletionProc = int (*)(void* user, uint32_t percent, const char* step);

// Turns the progress of one step into that of a job of several. A pointer to it is the `user` of
// MultiCompletionProc, which reports to the caller's procedure a percentage that never falls.
struct MultiCompletion {
  CompletionProc proc = nullptr;  // null: nobody listens
  void* user = nullptr;
  uint32_t highest = 0;
  uint64_t totalWeight = 0;
  uint64_t weightDone = 0;
  uint64_t stepWeight = 0;
};

inline int MultiCompletionProc(void* record, uint32_t percent, const char* step) {
  auto& job = *static_cast<MultiCompletion*>(record);
  if (job.totalWeight != 0) {
    const uint64_t overall = (job.stepWeight * percent / 100 + job.weightDone) * 100 / job.totalWeight;
    if (overall > job.highest) job.highest = static_cast<uint32_t>(overall);
  }
  return job.proc ? job.proc(job.user, job.highest, step) : 1;
}

}  // namespace common
