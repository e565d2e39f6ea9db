/*
 * Counts the steps of a command, passes state and percentage to the host, and turns a cancellation
 * or low memory into an exception that aborts the command.
 */
#include "controls/document/editor/command_progress.h"

#include <utility>

#include "controls/errors/exceptions_and_error_codes.h"
#include "controls/errors/strings.enu.h"
#include "platform/clock.h"
#include "platform/process_memory_limits.h"

namespace document {

void CommandProgress::BeginWork(uint32_t workState) {
  state_ = workState;
  percent_ = 0;
  expected_ = done_ = 0;
  lastMemoryCheck_ = platform::GetMonotonicMilliseconds();
}

void CommandProgress::BeginStep(uint64_t sizeAtEnd) {
  if (expected_ == 0) return;
  // The step about to begin doesn't count as done: with 4 expected, the calls report 0, 25, 50 and
  // 75. The maximum keeps the percentage from falling when more steps are added.
  percent_ = std::max(percent_, static_cast<uint32_t>(std::min(done_++, expected_) * 100 / expected_));
  ReportActivity(sizeAtEnd);
}

void CommandProgress::ReportActivity(uint64_t sizeAtEnd) {
  hasReported_ = true;
  const bool isCanceled = !listener_(state_, percent_);
  // An exception here would interrupt the rollback, so the answer is ignored.
  if (state_ == DOCUMENT_WORK_BACK) return;
  if (isCanceled) throw CommandCanceled();
  CheckMemory(sizeAtEnd);
}

void CommandProgress::CheckMemory(uint64_t sizeAtEnd) {
  constexpr uint64_t kMillisecondsBetweenChecks = 100;
  const uint64_t now = platform::GetMonotonicMilliseconds();
  if (now - lastMemoryCheck_ < kMillisecondsBetweenChecks) return;
  lastMemoryCheck_ = now;
  if (platform::IsMemoryLow(sizeAtEnd))
    throw CommandAborted(ZRCTRL_FAILED, controls::Ctl_Text(msg::kNotEnoughMemory));
}

void CommandProgress::EndWork() {
  if (std::exchange(hasReported_, false)) listener_(DOCUMENT_WORK_DONE, 100);
  state_ = DOCUMENT_WORK_DONE;
}

}  // namespace document
