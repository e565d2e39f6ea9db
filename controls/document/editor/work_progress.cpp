/*
 * Turns finished steps into a percentage for the listener, and throws `CommandCanceled` when the
 * listener answers false, except during a rollback.
 */
#include "controls/document/editor/work_progress.h"

#include <utility>

namespace document {

void WorkProgress::BeginWork(uint32_t workState) {
  state_ = workState;
  percent_ = 0;
  expected_ = done_ = 0;
}

void WorkProgress::BeginStep() {
  if (expected_ == 0) return;
  // The percentage never falls when more steps become expected: 5 of 10 gives 50, and 6 of 20
  // stays at 50.
  percent_ = std::max(percent_, static_cast<uint32_t>(std::min(done_++, expected_) * 100 / expected_));
  ReportActivity();
}

void WorkProgress::ReportActivity() {
  hasReported_ = true;
  if (!listener_(state_, percent_) && state_ != DOCUMENT_WORK_BACK) throw CommandCanceled();
}

void WorkProgress::EndWork() {
  if (std::exchange(hasReported_, false)) listener_(DOCUMENT_WORK_DONE, 100);
  state_ = DOCUMENT_WORK_DONE;
}

}  // namespace document
