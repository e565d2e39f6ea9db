// Running a build or a single step on a project, with its log, its counters and its result.
#pragma once

#include <ctime>
#include <filesystem>
#include <optional>
#include <set>
#include <string>

#include "production/builds/plan.h"
#include "production/builds/run_log.h"

namespace production {

// All that a run needs of a window.
class RunWatcher {
 public:
  // Whether to overwrite a file or make a folder.
  virtual bool Confirm(const std::string& question) = 0;
  // The same for what somebody else has made. Who only presses Enter says No.
  virtual bool ConfirmWithDefaultNo(const std::string& question) { return Confirm(question); }
  // A line for the list of messages, which gets only the first thousand or so, and the first failure.
  virtual void AddMessage(const std::string& line) = 0;
  // `Run::GetStatus` may have changed. It comes as often as messages do, and may call `Run::Stop`.
  virtual void OnProgress() = 0;

 protected:
  ~RunWatcher() = default;
};

struct RunStatus {
  enum Outcome { kRunning, kDeclined, kUnsuccessful, kFinishedWithFailures, kSuccessful };

  Outcome outcome = kRunning;
  int32_t result = 0;  // 0, the framework's, or the number of a message
  bool stopped = false;
  bool hasLog = false;  // this run has made the file
  std::string closingLine;
  std::string step, file, text;
  uint32_t stepPercent = 0, filePercent = 0;
  uint32_t failures = 0, errors = 0, warnings = 0;
  std::string firstFailure, failedFile;  // its line, and the file that it is about; not for a report
  std::time_t start = 0, end = 0;
};

class Run {
 public:
  // The project must not change while this lives.
  Run(tagATPROJECT& project, const CBuild& build);
  Run(tagATPROJECT& project, const CStep& step);

  // Whether it may start as the files lie now; else the plan's failure says why. It asks for every source.
  bool Check();
  // From the start, also a second time. The working folder is the project's meanwhile.
  void Execute(RunWatcher& watcher);
  // No further step starts, and the run ends unsuccessful.
  void Stop();

  tagATPROJECT& GetProject() const { return project_; }
  const CStep* GetStep() const { return step_ ? &*step_ : nullptr; }  // null for a build
  std::string GetName() const { return step_ ? step_->name : GetDisplayBuildName(build_->name); }
  const Plan& GetPlan() const { return plan_; }
  const RunStatus& GetStatus() const { return status_; }
  int64_t GetElapsed() const;

 private:
  void MakePlan();
  bool Prepare();
  std::optional<Failure> MakeDirectory(const std::string& path);
  void RunSteps();
  int32_t RunStep(const PlannedStep& step);
  void DeleteIntermediate(const std::string& path) const;
  void EndReport();
  std::filesystem::file_time_type GetInfobaseTime() const;
  void FinishStatus();
  void EndLog();
  void SetFailure(Failure failure);
  void RegisterCallbacks();

  tagATPROJECT& project_;
  std::optional<CBuild> build_;
  std::optional<CStep> step_;
  Plan plan_;
  RunStatus status_;
  std::filesystem::file_time_type oldInfobaseTime_;  // of the infobase
  std::vector<std::string> convertedFiles_;          // the files that the Convert step has written
  std::set<std::string> confirmedPaths_;             // that the user lets go
  RunWatcher* watcher_ = nullptr;
  std::optional<RunLog> log_;  // since `Execute`
  bool isChecked_ = false;
};

// It must not be open here.
bool NeedsPassPhrase(const std::string& infobase);

// "Elapsed time:  1 Hour, 2 Minutes, 5 Seconds"
std::string GetElapsedTimeFormat(int64_t seconds);

}  // namespace production
