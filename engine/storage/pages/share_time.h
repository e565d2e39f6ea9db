// Long work that shares the calling thread with whoever reads pages meanwhile.
#pragma once

#include <chrono>
#include <cstdint>
#include <utility>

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
  // For loops that read no pages: runs the work when some milliseconds have passed.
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

// As long as this lives, the thread's long loops over sets let that work run too. Null: none.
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

// Counts the steps of such a loop, and looks at the clock only now and then.
class LongLoop {
 public:
  void CountStep() {
    if (steps_++ % 4096 == 0 && ShareTimeInLoops::current_) ShareTimeInLoops::current_->RunTimeSliceIfDue();
  }

 private:
  uint32_t steps_ = 0;
};

// No work runs in between as long as this lives.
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
