// Reports the progress of the report step, and stops the step if the user cancels it.
#pragma once

#include <algorithm>

#include "filters/kit/filter.h"
#include "validate/validate.enu.h"

namespace validate {

// All functions except ShouldContinue throw TFERR_CANCELLED if the user has canceled the step.
class Progress {
 public:
  Progress(const flt::CFromFilter& reader, const std::string& directory)
      : reader_(reader),
        status_{
            .kind = FLTPOS_TEXT, .file = directory.c_str(), .text = reader.GetString(msg::kBuildingReport)} {}

  // Call this for each heading. The number of headings isn't known in advance, so the percentage is only an
  // estimate.
  void AdvanceToNextHeading() {
    percent_ = std::min(percent_ + 2, kMaxPercent);
    SendStatusOrThrow();
  }
  void SendStatusOrThrow() { flt::Check(SendStatus()); }
  // Call this in loops whose steps take very little time. Only every 256th call reports the progress.
  void ReportOccasionally() {
    if (++ticks_ % kTicksInPoll == 0) SendStatusOrThrow();
  }
  bool ShouldContinue() { return SendStatus() >= 0; }

 private:
  static constexpr uint32_t kMaxPercent = 99, kTicksInPoll = 256;

  int32_t SendStatus() {
    status_.percent = percent_;
    if (result_ >= 0) result_ = reader_.SendCode(TF_STATUS_UPDATE, &status_, percent_);
    return result_;
  }

  const flt::CFromFilter& reader_;
  tagFLTPOSINFO status_;
  uint32_t percent_ = 1, ticks_ = 0;
  int32_t result_ = 0;
};

}  // namespace validate
