/*
 * Reports counted steps as a percentage and throws `Cancelled` if the listener declines, except
 * during `DOCUMENT_WORK_BACK`.
 */
#include "controls/document/editor/long_work.h"

#include <utility>

namespace document {

void LongWork::Begin(uint32_t state) {
  state_ = state;
  percent_ = 0;
  expected_ = done_ = 0;
}

void LongWork::Step() {
  if (expected_ == 0) return;
  // With four steps expected, this reports 0, 25, 50 and 75. A later `Expect` can't lower the
  // figure.
  percent_ = std::max(percent_, static_cast<uint32_t>(std::min(done_++, expected_) * 100 / expected_));
  Tell();
}

void LongWork::Tell() {
  hasTold_ = true;
  if (!tell_(state_, percent_) && state_ != DOCUMENT_WORK_BACK) throw Cancelled();
}

void LongWork::End() {
  if (std::exchange(hasTold_, false)) tell_(DOCUMENT_WORK_DONE, 100);
  state_ = DOCUMENT_WORK_DONE;
}

}  // namespace document
