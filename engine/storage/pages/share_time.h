// Long work that shares the calling thread with whoever reads pages meanwhile.
#pragma once

#include <cstdint>

#include "engine/storage/pages/transaction.h"

namespace storage {

class ShareTime {
 public:
  explicit ShareTime(uint32_t period) : period_(period) {}  // 0: never runs
  virtual ~ShareTime() = default;

  // Called for every page read; runs the work each time the period is full.
  void CallTimeSlice() {
    if (period_ != 0 && ++calls_ % period_ == 0) TimeSlice();
  }

 private:
  virtual void TimeSlice() = 0;

  uint32_t calls_ = 0;
  uint32_t period_;
};

// No work runs in between as long as this lives.
class TimeSharingOff {
 public:
  explicit TimeSharingOff(CTransaction& transaction)
      : transaction_(transaction), object_(transaction.SetTimeObj(nullptr)) {}
  ~TimeSharingOff() { transaction_.SetTimeObj(object_); }
  TimeSharingOff(const TimeSharingOff&) = delete;
  TimeSharingOff& operator=(const TimeSharingOff&) = delete;

 private:
  CTransaction& transaction_;
  ShareTime* object_;
};

}  // namespace storage
