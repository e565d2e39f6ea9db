/*
 * Turns the state of a running step into an overall percentage and a short text, and passes both
 * to the client's callback. ReportStep drops calls that come too early, so it can be called very
 * often. An answer of 0 during the work becomes an exception, which leaves the optimization from
 * within the report.
 */
#include "engine/maintenance/optimization_progress.h"

#include <algorithm>
#include <cstdio>

#include "common/exception.h"
#include "language/enu/strings.h"
#include "platform/clock.h"

namespace engine {

namespace {

constexpr uint64_t kReportInterval = 501;  // milliseconds

constexpr const char* kTags[] = {"OPT-YS", "OPT-RG", "",       "OPT-RD", "OPT-LV", "OPT-HD", "OPT-FD",
                                 "OPT-RE", "OPT-TT", "OPT-LT", "OPT-DT", "OPT-DT", "OPT-CT"};

// The overall percentage at the start of each step. The rows are for 0, 1 and 2 extra passes over all texts.
constexpr uint8_t kCompletion[3][std::size(kTags) + 1] = {
    {0, 1, 2, 3, 46, 47, 48, 49, 55, 95, 96, 97, 98, 99},
    {0, 1, 2, 3, 69, 70, 71, 76, 77, 93, 94, 95, 96, 99},
    {0, 1, 2, 3, 68, 69, 70, 76, 77, 93, 94, 95, 96, 99},
};

}  // namespace

void OptimizationProgress::ReportStep(CopyStep step, double finishedFraction, uint64_t remainingItems) {
  if (!IsReportDue()) return;
  const auto at = static_cast<size_t>(step);
  // The rows have one more column than there are steps, so `at + 1` is valid for the last step
  // too. Without extra passes, half of kRecords gives 3 + 43 * 0.5 = 24.5, reported as 24.
  const uint8_t from = kCompletion[passes_][at], to = kCompletion[passes_][at + 1];
  ReportIfDue(kTags[at], static_cast<uint32_t>(from + (to - from) * std::clamp(finishedFraction, 0.0, 1.0)),
              remainingItems);
}

bool OptimizationProgress::IsReportDue() const {
  return proc_ && (!last_ || platform::GetMonotonicMilliseconds() - *last_ >= kReportInterval);
}

void OptimizationProgress::ReportIfDue(const char* stepCode, uint32_t percent, uint64_t remaining) {
  // Doesn't look at the time: ReportStep has done so before, and Start has to report at once.
  if (proc_ && NotifyClient(stepCode, percent, remaining) == 0)
    common::CException::Throw(TAV_FAILED, msg::kProcessCanceled);
}

void OptimizationProgress::ReportFinished() {
  if (proc_) NotifyClient("OPT", 100, 0);
}

int32_t OptimizationProgress::NotifyClient(const char* stepCode, uint32_t percent, uint64_t remaining) {
  char text[64];
  // 1234567 remaining items become "001-234-567".
  std::snprintf(text, sizeof text, "%s: %03u-%03u-%03u", stepCode, static_cast<uint32_t>(remaining / 1000000),
                static_cast<uint32_t>(remaining % 1000000 / 1000), static_cast<uint32_t>(remaining % 1000));
  const int32_t answer = proc_(user_, percent, text);
  // Taken after the callback has returned, so that its own running time doesn't count towards the
  // interval.
  last_ = platform::GetMonotonicMilliseconds();
  return answer;
}

}  // namespace engine
