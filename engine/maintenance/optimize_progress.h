// How far an optimization is, as its caller is told.
#pragma once

#include <cstdint>
#include <optional>

#include "engine/srv.h"

namespace engine {

// In the order in which they are done.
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

// Reports reach the caller at most twice a second. One who answers 0 ends the work: msg::kProcessCanceled.
class OptimizeProgress {
 public:
  // `passes`: how often all texts are gone through besides being copied, 0 to 2.
  OptimizeProgress(TavProgressProc proc, void* user, uint32_t extraPasses)
      : proc_(proc), user_(user), passes_(extraPasses) {}

  bool HasCallback() const { return proc_ != nullptr; }
  void Start() { ReportIfDue("OPT", 0, 0); }
  void Finish();  // there is nothing left to end
  // `fraction`: how much of the step is done, from 0 to 1. `count`: what is left of it.
  void Report(CopyStep step, double fraction, uint64_t remaining);

 private:
  bool IsDue() const;
  void ReportIfDue(const char* tag, uint32_t percent, uint64_t remaining);
  int32_t CallBack(const char* tag, uint32_t percent, uint64_t remaining);

  const TavProgressProc proc_;
  void* const user_;
  const uint32_t passes_;
  std::optional<uint64_t> last_;  // when the caller was told last
};

}  // namespace engine
