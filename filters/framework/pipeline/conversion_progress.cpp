/*
 * Passes the progress of a conversion to a status callback, throttled and scaled to the whole run.
 * Update filters the calls and detects a change of file, then ReportProgress computes the overall
 * percentage and turns a stop answer into TFERR_CANCELLED. The file count must not be zero,
 * because it is a divisor.
 */
#include <algorithm>

#include "filters/framework/pipeline/filter_session.h"
#include "platform/clock.h"

namespace framework {

void Progress::SetCallback(FLTSTATUSPROC callback, void* context) {
  callback_ = callback;
  context_ = context;
  lastFile_.clear();
}

void Progress::SetFileIndex(size_t index, size_t fileCount) {
  index_ = index;
  count_ = fileCount;
}

int32_t Progress::Update(const tagFLTPOSINFO* position, uintptr_t number, uint32_t minInterval) {
  if (!callback_) return 0;
  const auto percent = static_cast<uint32_t>(std::min<uintptr_t>(number, 100));
  const uint64_t now = platform::GetMonotonicMilliseconds();
  // 0 and 100 pass regardless of the interval, so the start and end are still reported.
  if (percent != 0 && percent != 100 && lastTime_ && now - *lastTime_ < minInterval) return 0;
  lastTime_ = now;
  if (!position) return ReportProgress(percent, percent, nullptr, nullptr);

  const bool isNewFile = position->file && lastFile_ != position->file;
  if (isNewFile) lastFile_ = position->file;
  return ReportProgress(percent, position->percent > 100 ? percent : position->percent,
                        isNewFile ? position->file : nullptr, flt::GetPosInfoStr(*position).c_str());
}

int32_t Progress::ReportProgress(uint32_t percent, uint32_t filePercent, const char* file, const char* text) {
  if (!callback_) return 0;
  // With index 1 of 4 files and 50 percent, this is (100 + 50) / 4 = 37.
  const auto overall = static_cast<uint32_t>((index_ * 100 + percent) / count_);
  if (callback_ == tool_->status) tool_->overallPercent = overall;
  return callback_(context_, overall, filePercent, file, text) == FLTSTATUS_STOP ? TFERR_CANCELLED : TFERR_OK;
}

}  // namespace framework
