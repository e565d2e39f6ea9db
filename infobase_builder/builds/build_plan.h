// The plan of a run: all files that it will read and write. The check for conflicts, the question about
// overwriting files, and the steps themselves all use this plan. All paths are absolute.
#pragma once

#include <algorithm>
#include <optional>
#include <string>
#include <vector>

#include "infobase_builder/builds/build.h"
#include "infobase_builder/projects/project.h"

namespace infobase_builder {

// One of this program's own error codes, with its message
struct Failure {
  int32_t result;
  std::string text;
};

struct PlannedFile {
  std::string path, filter, options;
};

struct PlannedStep {
  std::string key, name, options;
  STEPIOTYPE inputKind = STEPIO_NONE, outputKind = STEPIO_NONE;
  std::optional<PlannedFile> input;  // nullopt for the project's sources
  PlannedFile output;
  std::string fileToDelete;  // an intermediate file that is deleted after the step has succeeded
};

struct BuildPlan {
  bool NeedsSources() const {
    return std::ranges::any_of(steps, [](const PlannedStep& step) { return !step.input; });
  }

  std::vector<PlannedStep> steps;
  // The path of the main output, which the user can view afterwards. If this file already exists, the user is
  // asked before it is overwritten. The path is empty if the run creates no such file.
  std::string output;
  std::string report;  // path of an infobase that receives the messages instead of the log; empty for none
  std::string log;
  std::string validatorDirectory;  // the directory to empty before the run; empty if no step needs it
  bool writesInfobase = false;
  bool createsWithoutMaster = false;      // the run creates a new infobase that isn't based on any master
  bool ignoresMaster = false;             // the run doesn't use the project's master, although there is one
  bool createsUnprotected = false;        // the run creates a new infobase that needs no password
  std::vector<std::string> otherOutputs;  // all outputs except the project's infobase and the log
  std::optional<Failure> failure;         // the reason why the run must not start
};

BuildPlan PlanBuild(const tagATPROJECT& project, const CBuild& build);
BuildPlan PlanStep(const tagATPROJECT& project, const CStep& step);
// Checks the current state of the files. Returns an error if the run would overwrite a file that it needs, or
// if an output file is open. This can take a while if there are many sources on a slow connection.
std::optional<Failure> FindConflict(const BuildPlan& plan, const tagATPROJECT& project);

}  // namespace infobase_builder
