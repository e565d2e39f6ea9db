// What a run will read and write. The check for clashes, the question about overwriting and the steps all go
// by it. Its paths are full ones.
#pragma once

#include <algorithm>
#include <optional>
#include <string>
#include <vector>

#include "production/builds/build.h"
#include "production/projects/project.h"

namespace production {

// A result of the program's own, with its text.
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
  std::optional<PlannedFile> input;  // none: the sources
  PlannedFile output;
  std::string fileToDelete;  // when it has succeeded
};

struct Plan {
  bool NeedsSources() const {
    return std::ranges::any_of(steps, [](const PlannedStep& step) { return !step.input; });
  }

  std::vector<PlannedStep> steps;
  std::string output;  // what the user is asked about and offered to view; may be empty
  std::string report;  // an infobase that takes the messages in place of the log
  std::string log;
  std::string validatorDirectory;  // empty: no step needs it emptied
  bool writesInfobase = false;
  bool ignoresMaster = false;             // it makes a new infobase, and not from the project's master
  bool createsUnprotected = false;        // it makes a new infobase that needs no password
  std::vector<std::string> otherOutputs;  // all but the project's infobase and the log
  std::optional<Failure> failure;         // why it must not start
};

Plan PlanBuild(const tagATPROJECT& project, const CBuild& build);
Plan PlanStep(const tagATPROJECT& project, const CStep& step);
// Why it must not start as the files lie now: it would overwrite what it needs, or somebody has an output
// open. That takes a while when there are many sources on a slow connection.
std::optional<Failure> FindConflict(const Plan& plan, const tagATPROJECT& project);

}  // namespace production
