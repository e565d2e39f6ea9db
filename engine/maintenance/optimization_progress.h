// Reports the progress of an optimization to the caller.
#pragma once

#include <cstdint>
#include <optional>

#include "engine/engine_interface.h"

namespace engine {

// The steps of an optimization, in their order.
enum class CopyStep : uint32_t {
  kStreams,
  kRegistry,
  kCompressionTable,
  kRecords,
  kLevels,
  kHeadings,
  kFields,
  kResources,
  kTextTerms,
  kLongTerms,
  kDoubleTerms,
  kUserTerms,
  kContainers,
};

// Calls the caller's progress procedure at most twice a second. If it returns 0, throws
// msg::kProcessCanceled.
class OptimizationProgress {
 public:
  // `extraPasses` is how many times all texts are processed in addition to being copied, from 0 to 2.
  OptimizationProgress(TavProgressProc proc, void* user, uint32_t extraPasses)
      : proc_(proc), user_(user), passes_(extraPasses) {}

  bool HasCallback() const { return proc_ != nullptr; }
  void Start() { ReportIfDue("OPT", 0, 0); }
  void ReportFinished();  // reports 100 percent; the callback can't cancel any more
  // `finishedFraction` is how much of the step is finished, from 0 to 1. `remainingItems` is the number of
  // items that are left. The steps kStreams and kRegistry pass a number that increases instead.
  void ReportStep(CopyStep step, double finishedFraction, uint64_t remainingItems);

 private:
  bool IsReportDue() const;
  void ReportIfDue(const char* stepCode, uint32_t percent, uint64_t remaining);
  int32_t NotifyClient(const char* stepCode, uint32_t percent, uint64_t remaining);

  const TavProgressProc proc_;
  void* const user_;
  const uint32_t passes_;
  std::optional<uint64_t> last_;  // time of the last report
};

}  // namespace engine
