// Allows a second task to run on a thread that is busy with a long operation. The task runs in short time
// slices while the operation reads pages.
#pragma once

#include <chrono>
#include <cstdint>
#include <utility>

#include "engine/storage/infobase_file/transaction.h"

namespace storage {

class ShareTime {
 public:
  explicit ShareTime(uint32_t period) : period_(period) {}  // page reads per time slice; 0: no time slices
  virtual ~ShareTime() = default;

  // Called for every page that is read. Runs a time slice after every `period` calls.
  void CallTimeSlice() {
    if (period_ != 0 && ++calls_ % period_ == 0) TimeSlice();
  }
  // For loops that don't read any pages. Runs a time slice if at least 10 milliseconds have passed since the
  // last one.
  void RunTimeSliceIfDue() {
    const auto now = std::chrono::steady_clock::now();
    if (period_ == 0 || now - lastTick_ < std::chrono::milliseconds(10)) return;
    lastTick_ = now;
    TimeSlice();
  }

 private:
  virtual void TimeSlice() = 0;

  uint32_t calls_ = 0;
  uint32_t period_;
  std::chrono::steady_clock::time_point lastTick_;
};

// While this object exists, `work` also gets time slices during long loops on this thread that use
// `LongLoop`. If `work` is null, these loops run without time slices.
class ShareTimeInLoops {
 public:
  explicit ShareTimeInLoops(ShareTime* work) : before_(std::exchange(current_, work)) {}
  ~ShareTimeInLoops() { current_ = before_; }
  ShareTimeInLoops(const ShareTimeInLoops&) = delete;
  ShareTimeInLoops& operator=(const ShareTimeInLoops&) = delete;

 private:
  friend class LongLoop;
  static inline thread_local ShareTime* current_ = nullptr;
  ShareTime* const before_;
};

// Counts the steps of a long loop. Checks only every 4096 steps whether a time slice is due, because reading
// the clock takes time. If an iteration processes many items, count it as several steps.
class LongLoop {
 public:
  void CountStep(size_t steps = 1) {
    if (steps < stepsUntilCheck_) {
      stepsUntilCheck_ -= steps;
      return;
    }
    stepsUntilCheck_ = 4096;
    if (ShareTimeInLoops::current_) ShareTimeInLoops::current_->RunTimeSliceIfDue();
  }

 private:
  size_t stepsUntilCheck_ = 0;
};

// Prevents all time slices until this object is destroyed.
class DisableTimeSharing {
 public:
  explicit DisableTimeSharing(CTransaction& transaction)
      : transaction_(transaction), object_(transaction.SetTimeObj(nullptr)) {}
  ~DisableTimeSharing() { transaction_.SetTimeObj(object_); }
  DisableTimeSharing(const DisableTimeSharing&) = delete;
  DisableTimeSharing& operator=(const DisableTimeSharing&) = delete;

 private:
  CTransaction& transaction_;
  ShareTime* object_;
  const ShareTimeInLoops inLoops_{nullptr};
};

}  // namespace storage
