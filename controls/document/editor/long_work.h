// How the host follows work on many records, and cancels it.
#pragma once

#include <functional>

#include "common/exception.h"
#include "controls/document_editing.h"

namespace document {

// Leaves the text as it was before the command: what that has deleted comes back.
class TakenBack : public common::CException {
  using CException::CException;
};

// Without a text: nobody needs to be told.
class Cancelled : public TakenBack {
 public:
  Cancelled() : TakenBack(ZRCTRL_CANCELLED, "") {}
};

class LongWork {
 public:
  // Gets one of DOCUMENT_WORK_ and a percentage, and answers whether to go on.
  using Listener = std::function<bool(uint32_t state, uint32_t percent)>;

  explicit LongWork(Listener tell) : tell_(std::move(tell)) {}

  // Of one command. Nothing is told of what has no steps.
  class Frame {
   public:
    explicit Frame(LongWork& work) : work_(work) {}
    ~Frame() { work_.End(); }
    Frame(const Frame&) = delete;
    Frame& operator=(const Frame&) = delete;

   private:
    LongWork& work_;
  };

  // While one lives nothing can be cancelled, for what was done is undone again.
  class WayBack {
   public:
    WayBack(LongWork& work, uint64_t steps) : work_(work), former_(work.state_) {
      work_.Begin(DOCUMENT_WORK_BACK);
      work_.Expect(steps);
    }
    ~WayBack() { work_.state_ = former_; }
    WayBack(const WayBack&) = delete;
    WayBack& operator=(const WayBack&) = delete;

   private:
    LongWork& work_;
    const uint32_t former_;
  };

  // Also when a command is tried again.
  void Begin(uint32_t state);
  // So many more than were known of.
  void Expect(uint64_t steps) { expected_ += steps; }
  // Before the next one, when nothing is half done and nothing points into the view. Throws `Cancelled`.
  void Step();
  // The same where nobody knows yet how many there are.
  void Tell();

 private:
  void End();

  Listener tell_;
  uint32_t state_ = DOCUMENT_WORK_DONE;
  uint32_t percent_ = 0;
  uint64_t expected_ = 0;
  uint64_t done_ = 0;
  bool hasTold_ = false;
};

}  // namespace document
