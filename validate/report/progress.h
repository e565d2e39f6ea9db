// The status of the report step, which is also where the user stops it.
#pragma once

#include <algorithm>

#include "filters/kit/filter.h"
#include "validate/validate.enu.h"

namespace validate {

// Each function but `GoesOn` throws TFERR_CANCELLED when the user has stopped the step.
class Progress {
 public:
  Progress(const flt::CFromFilter& reader, const std::string& directory)
      : reader_(reader),
        status_{
            .kind = FLTPOS_TEXT, .file = directory.c_str(), .text = reader.GetString(msg::kBuildingReport)} {}

  // For each heading. How many there will be is not known.
  void Advance() {
    percent_ = std::min(percent_ + 2, kMaxPercent);
    SendStatusOrThrow();
  }
  void SendStatusOrThrow() { flt::Check(SendStatus()); }
  // For work that is too quick to ask each time.
  void Tick() {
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
