// Reports the progress of commands that change many records, and lets the host cancel them.
#pragma once

#include <functional>

#include "common/exception.h"
#include "controls/document_editing_api.h"

namespace document {

// Thrown to abort a command. The text is then restored to what it was before, including text that the command
// has already deleted.
class CommandAborted : public common::CException {
  using CException::CException;
};

// Thrown if the user cancels a command. There is no error text, because no message is needed.
class CommandCanceled : public CommandAborted {
 public:
  CommandCanceled() : CommandAborted(ZRCTRL_CANCELLED, "") {}
};

class CommandProgress {
 public:
  // Gets the state (DOCUMENT_WORK_) and a percentage. Returns false to cancel.
  using Listener = std::function<bool(uint32_t state, uint32_t percent)>;

  explicit CommandProgress(Listener listener) : listener_(std::move(listener)) {}

  // Create an object of this class at the start of a command. When the object is destroyed, the host is
  // notified that the command has ended, unless the command hasn't reported any progress.
  class CommandScope {
   public:
    explicit CommandScope(CommandProgress& work) : work_(work) {}
    ~CommandScope() { work_.EndWork(); }
    CommandScope(const CommandScope&) = delete;
    CommandScope& operator=(const CommandScope&) = delete;

   private:
    CommandProgress& work_;
  };

  // While an object of this class exists, the user can't cancel, because earlier changes are being undone.
  class RollbackScope {
   public:
    RollbackScope(CommandProgress& work, uint64_t steps) : work_(work), previousState_(work.state_) {
      work_.BeginWork(DOCUMENT_WORK_BACK);
      work_.AddExpectedSteps(steps);
    }
    ~RollbackScope() { work_.state_ = previousState_; }
    RollbackScope(const RollbackScope&) = delete;
    RollbackScope& operator=(const RollbackScope&) = delete;

   private:
    CommandProgress& work_;
    const uint32_t previousState_;
  };

  // Sets the state to report, and starts counting steps from 0. Also called when a command is tried again.
  void BeginWork(uint32_t workState);
  // Adds to the number of steps that are expected.
  void AddExpectedSteps(uint64_t steps) { expected_ += steps; }
  // Call this before each step, but only when no change is half done and no pointer into the view is in use.
  // Throws `CommandCanceled` if the host cancels, and `CommandAborted` if there is not enough memory left. If
  // the command has to copy its data at the end, `sizeAtEnd` is the memory that this will need.
  void BeginStep(uint64_t sizeAtEnd = 0);
  // Like `BeginStep`, but for work whose number of steps is still unknown.
  void ReportActivity(uint64_t sizeAtEnd = 0);

 private:
  void EndWork();
  void CheckMemory(uint64_t sizeAtEnd);

  Listener listener_;
  uint32_t state_ = DOCUMENT_WORK_DONE;
  uint32_t percent_ = 0;
  uint64_t expected_ = 0;
  uint64_t done_ = 0;
  bool hasReported_ = false;
  uint64_t lastMemoryCheck_ = 0;  // in milliseconds
};

}  // namespace document
