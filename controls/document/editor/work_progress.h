// How the host follows work on many records, and cancels it.
#pragma once

#include <functional>

#include "common/exception.h"
#include "controls/document_editing.h"

namespace document {

// Leaves the text as it was before the command: what that has deleted comes back.
class CommandAborted : public common::CException {
  using CException::CException;
};

// Without a text: nobody needs to be told.
class CommandCanceled : public CommandAborted {
 public:
  CommandCanceled() : CommandAborted(ZRCTRL_CANCELLED, "") {}
};

class WorkProgress {
 public:
  // Gets one of DOCUMENT_WORK_ and a percentage, and answers whether to go on.
  using Listener = std::function<bool(uint32_t state, uint32_t percent)>;

  explicit WorkProgress(Listener listener) : listener_(std::move(listener)) {}

  // Of one command. Nothing is told of what has no steps.
  class CommandScope {
   public:
    explicit CommandScope(WorkProgress& work) : work_(work) {}
    ~CommandScope() { work_.End(); }
    CommandScope(const CommandScope&) = delete;
    CommandScope& operator=(const CommandScope&) = delete;

   private:
    WorkProgress& work_;
  };

  // While one lives nothing can be cancelled, for what was done is undone again.
  class RollbackScope {
   public:
    RollbackScope(WorkProgress& work, uint64_t steps) : work_(work), previousState_(work.state_) {
      work_.Begin(DOCUMENT_WORK_BACK);
      work_.AddExpectedSteps(steps);
    }
    ~RollbackScope() { work_.state_ = previousState_; }
    RollbackScope(const RollbackScope&) = delete;
    RollbackScope& operator=(const RollbackScope&) = delete;

   private:
    WorkProgress& work_;
    const uint32_t previousState_;
  };

  // Also when a command is tried again.
  void Begin(uint32_t state);
  // So many more than were known of.
  void AddExpectedSteps(uint64_t steps) { expected_ += steps; }
  // Before the next one, when nothing is half done and nothing points into the view. Throws `Cancelled`.
  void BeginStep();
  // The same where nobody knows yet how many there are.
  void ReportActivity();

 private:
  void End();

  Listener listener_;
  uint32_t state_ = DOCUMENT_WORK_DONE;
  uint32_t percent_ = 0;
  uint64_t expected_ = 0;
  uint64_t done_ = 0;
  bool hasReported_ = false;
};

}  // namespace document
