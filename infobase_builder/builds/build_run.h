// Runs a build or a single step for a project, and keeps the log, the counters and the result
#pragma once

#include <ctime>
#include <filesystem>
#include <optional>
#include <set>
#include <string>

#include "infobase_builder/builds/build_log.h"
#include "infobase_builder/builds/build_plan.h"

namespace infobase_builder {

// The interface through which a run shows its progress and asks questions
class RunWatcher {
 public:
  // Asks whether to overwrite a file or create a folder.
  virtual bool Confirm(const std::string& question) = 0;
  // Asks in the same way, but with No as the default button. This is used before something that someone else
  // has created is overwritten, and before a build ignores the project's master.
  virtual bool ConfirmWithDefaultNo(const std::string& question) { return Confirm(question); }
  // Asks in the same way whether readers may lose their notes.
  virtual bool ConfirmLossOfNotes(const std::string& question) { return ConfirmWithDefaultNo(question); }
  // Adds a line to the list of messages. This is called only for about the first thousand messages and for
  // the first failure and the first error.
  virtual void AddMessage(const std::string& line) = 0;
  // Called very often, for example for each message, because `BuildRun::GetStatus` may have changed. May call
  // `BuildRun::Stop`.
  virtual void OnProgress() = 0;

 protected:
  ~RunWatcher() = default;
};

struct RunStatus {
  enum Outcome {
    kRunning,
    kDeclined,
    kUnsuccessful,
    kFinishedWithFailures,
    kFinishedWithErrors,
    kSuccessful
  };

  Outcome outcome = kRunning;
  int32_t result = 0;  // 0, an error code from the framework, or the ID of a message
  bool stopped = false;
  bool hasLog = false;  // this run has created the log file
  std::string closingLine;
  std::string step, file, text;
  uint32_t stepPercent = 0, filePercent = 0;
  uint32_t failures = 0, errors = 0, warnings = 0;
  // The message of the first failure, and the source to which it refers; not set if a report is written
  std::string firstFailure, failedFile;
  // The number of parts of the sources that were left out. These are the errors from all steps except
  // validation steps, because the user chooses whether the errors that a validation finds stop the build.
  uint32_t missingParts = 0;
  // The message about the first missing part, and the source to which it refers. The message is empty if the
  // build doesn't log errors.
  std::string firstError, incompleteFile;
  std::time_t start = 0, end = 0;
};

class BuildRun {
 public:
  // The project must not change during the lifetime of this object.
  BuildRun(tagATPROJECT& project, const CBuild& build);
  BuildRun(tagATPROJECT& project, const CStep& step);

  // Checks whether the run can start with the current files. If this returns false, `GetPlan().failure`
  // contains the reason. The check accesses every source file, so it can take a while.
  bool Check();
  // Runs all steps, with the project's directory as the working folder. Can be called again to repeat the
  // run. If `Check` has just failed, only reports the reason.
  void Execute(RunWatcher& watcher);
  // Stops the run: no further step starts, and the outcome is `kUnsuccessful`.
  void Stop();

  tagATPROJECT& GetProject() const { return project_; }
  const CStep* GetStep() const { return step_ ? &*step_ : nullptr; }  // null for a build
  std::string GetName() const { return step_ ? step_->name : GetDisplayBuildName(build_->name); }
  const BuildPlan& GetPlan() const { return plan_; }
  const RunStatus& GetStatus() const { return status_; }
  int64_t GetElapsedSeconds() const;

 private:
  void MakePlan();
  bool LacksPassPhrase() const;
  bool PrepareRun();
  bool MayLoseNotes();
  std::optional<Failure> MakeDirectory(const std::string& path);
  void RunSteps();
  int32_t RunStep(const PlannedStep& step);
  void DeleteIntermediate(const std::string& path) const;
  void FinishReport();
  std::filesystem::file_time_type GetInfobaseTime() const;
  void FinishStatus();
  void EndLog();
  void SetFailure(Failure failure);
  void RegisterCallbacks();

  tagATPROJECT& project_;
  std::optional<CBuild> build_;
  std::optional<CStep> step_;
  BuildPlan plan_;
  RunStatus status_;
  std::filesystem::file_time_type oldInfobaseTime_;
  std::vector<std::string> convertedFiles_;
  // Paths that the run may overwrite because the user has agreed. A path that ends with a slash stands for
  // all files in this folder.
  std::set<std::string> confirmedPaths_;
  RunWatcher* watcher_ = nullptr;
  std::optional<BuildLog> log_;  // created by `Execute`
  bool isChecked_ = false;
};

// Reports whether an infobase has a password. The infobase must not be open in this program.
bool NeedsPassPhrase(const std::string& infobase);

// Formats a time such as "Elapsed time:  1 Hour, 2 Minutes, 5 Seconds".
std::string GetElapsedTimeFormat(int64_t seconds);

}  // namespace infobase_builder
