#include "infobase_builder/builds/build_plan.h"

#include <sys/stat.h>

#include <algorithm>
#include <filesystem>
#include <map>

#include "filters/kit/file_and_path_utilities.h"
#include "infobase_builder/base/path_resolution.h"
#include "infobase_builder/resources/messages.enu.h"
#include "platform/code_page.h"
#include "platform/file_replacement.h"
#include "platform/path.h"

namespace infobase_builder {
namespace {

constexpr int32_t kUnknownKind = 2034;

void AddOutput(BuildPlan& plan, const PlannedFile& file) {
  if (file.path.empty()) return;
  plan.otherOutputs.push_back(file.path);
  if (platform::EqualNoCase(GetBaseTool(file.filter), kFlatFileFilter))
    plan.otherOutputs.push_back(flt::GiveNewExtension(file.path, "DEF"));
}

// Adds a step to the plan. If the step is part of a build, `file` is empty. If the step runs alone, `build`
// is null and `file` is the output that the user has chosen.
void AddStep(BuildPlan& plan, const tagATPROJECT& project, const CStep& step, const CBuild* build,
             PlannedFile file) {
  PlannedStep planned{step.key, step.name, step.options, step.input, step.output};
  bool isKnown = true;
  if (build && step.type == kCreate && build->GetStepByType(kConvert)) {
    planned.inputKind = STEPIO_SOURCES;
    planned.input = {project.GetIntermediate(), build->GetOptionString(kConvertFromFilter)};
    if (build->GetFlag(kDeleteIntermediate)) planned.fileToDelete = planned.input->path;
  } else if (step.input == STEPIO_INFOBASE) {
    planned.input = {project.GetInfobase()};
  } else if (step.input == STEPIO_FILE) {
    planned.input = {project.GetIntermediate(), kFlatFileFilter};
  } else {
    isKnown = step.input == STEPIO_SOURCES;
  }

  if (step.output == STEPIO_INFOBASE && (step.type != kOptimize || file.path.empty())) {
    plan.writesInfobase = true;
    if (step.type != kOptimize) {
      planned.output = {project.GetInfobase()};
      const bool hasMaster = !project.buildInfo.master.empty();
      plan.createsWithoutMaster =
          !hasMaster || ReadToolOption(step.key, FLTTYPE_STEP, step.options, "Master") == 0;
      plan.ignoresMaster = hasMaster && plan.createsWithoutMaster;
      plan.createsUnprotected = ReadToolOption(step.key, FLTTYPE_STEP, step.options, "Security") == 0;
    } else if (ReadToolOption(step.key, FLTTYPE_STEP, step.options, "ChangeSecurity") != 0) {
      plan.createsUnprotected &= ReadToolOption(step.key, FLTTYPE_STEP, step.options, "Security") == 0;
    }
  } else if (step.output == STEPIO_INTERMEDIATE && build) {
    planned.output = {project.GetIntermediate(), build->GetOptionString(kConvertToFilter)};
    AddOutput(plan, planned.output);
  } else if (step.output == STEPIO_VALIDATION) {
    plan.validatorDirectory = project.GetValidatorDirectory();
    planned.output = {plan.validatorDirectory, "Validate"};
    plan.report = file.path;
    AddOutput(plan, file);
  } else if (step.output != STEPIO_NONE) {
    isKnown &= step.output <= STEPIO_INTERMEDIATE;
    planned.output = file;
    AddOutput(plan, file);
  }
  if (!isKnown) plan.failure = {kUnknownKind, GetMessageText(msg::kInvalidStep)};
  plan.steps.push_back(std::move(planned));
}

// Returns a string that is the same for all paths to a file, even if the file doesn't exist yet. Call this
// only once per file, because each call takes time on a slow connection.
std::string Identify(const std::string& path) {
  struct stat file;
  if (stat(path.c_str(), &file) == 0) return std::to_string(file.st_dev) + ':' + std::to_string(file.st_ino);
  std::string full;
  return platform::GetFullPath(path, &full) ? full : platform::CondensePath(path);
}

Failure Clash(const std::string& path) {
  return {msg::kFileIsNeeded, GetMessageText(msg::kFileIsNeeded, {path})};
}

using NeededFiles = std::map<std::string, std::string>;  // keys: results of `Identify`; values: paths

// Returns an error if this folder contains a needed file, because the run deletes all files in the folder.
std::optional<Failure> FindClashIn(const std::string& folder, const NeededFiles& needed) {
  namespace fs = std::filesystem;
  std::string full;
  if (!platform::GetFullPath(folder, &full)) full = folder;
  // Check the paths first, because a needed file may not exist yet.
  for (const auto& [file, path] : needed)
    if (platform::GetDir(file) == full) return Clash(path);
  std::error_code missing;
  for (const fs::directory_entry& entry : fs::directory_iterator(full, missing)) {
    const auto found = entry.is_symlink(missing) ? needed.end() : needed.find(Identify(entry.path()));
    if (found != needed.end()) return Clash(found->second);
  }
  return std::nullopt;
}

std::optional<Failure> FindClash(const BuildPlan& plan, const tagATPROJECT& project) {
  const std::string infobase = project.GetInfobase(), infobaseFile = Identify(infobase);
  NeededFiles needed;
  for (const tagSOURCEFILENODE& source : project.sources) {
    const std::string path = source.type == kFile ? project.GetPath(source) : "";
    if (!path.empty()) needed.emplace(Identify(path), path);
  }

  if (plan.writesInfobase && needed.contains(infobaseFile))
    return Failure{msg::kInfobaseIsSource, GetMessageText(msg::kInfobaseIsSource)};
  for (const std::string& path : {project.GetMaster(), project.file}) {
    if (path.empty()) continue;
    const std::string file = Identify(path);
    if (plan.writesInfobase && file == infobaseFile) return Clash(infobase);
    needed.emplace(file, path);
  }
  needed.emplace(infobaseFile, infobase);
  std::vector<std::string> outputs = plan.otherOutputs;
  outputs.push_back(plan.log);
  for (const std::string& output : outputs) {
    if (!needed.emplace(Identify(output), output).second) return Clash(output);
  }
  // A build may be set to delete the intermediate file even if its Convert step writes to a different path.
  // The file that would be deleted may then be a source or another file that the project needs.
  for (const PlannedStep& step : plan.steps) {
    if (!step.fileToDelete.empty() && std::ranges::count(outputs, step.fileToDelete) == 0 &&
        needed.contains(Identify(step.fileToDelete)))
      return Clash(step.fileToDelete);
  }
  return plan.validatorDirectory.empty() ? std::nullopt : FindClashIn(plan.validatorDirectory, needed);
}

// Returns an error if an output file is open. Without this check, the run would fail only after hours of
// work.
std::optional<Failure> FindOpenOutput(const BuildPlan& plan, const tagATPROJECT& project) {
  std::vector<std::string> outputs = plan.otherOutputs;
  if (plan.writesInfobase) outputs.push_back(project.GetInfobase());
  for (const std::string& output : outputs) {
    if (platform::CheckFileNotOpen(output) == platform::kSharingViolation)
      return Failure{msg::kOutputIsOpen, GetMessageText(msg::kOutputIsOpen, {output})};
  }
  return std::nullopt;
}

}  // namespace

BuildPlan PlanBuild(const tagATPROJECT& project, const CBuild& build) {
  BuildPlan plan{.output = project.GetInfobase()};
  std::optional<Failure> missing;
  for (const STEPTYPE type : kBuildSteps) {
    const CStep* step = build.GetStoredStep(type);
    if (step && step->isBound) AddStep(plan, project, *step, &build, {});
    if (step && !step->isBound)
      missing = {msg::kStepIsMissing,
                 GetMessageText(msg::kStepIsMissing, {GetDisplayBuildName(build.name), step->key})};
  }
  if (!build.GetStepByType(kCreate))
    plan.failure = {msg::kNoCreateStep,
                    GetMessageText(msg::kNoCreateStep, {GetDisplayBuildName(build.name)})};
  if (missing) plan.failure = missing;
  if (project.sources.empty()) plan.failure = {msg::kInvalidProject, GetMessageText(msg::kInvalidProject)};
  plan.log = ATProject_GetLogFile(project);
  return plan;
}

BuildPlan PlanStep(const tagATPROJECT& project, const CStep& step) {
  PlannedFile file{step.outputPath, step.outputFilter, step.outputOptions};
  if (!file.path.empty()) file.path = JoinPath(project.directory, file.path);
  if (step.type == kOptimize && platform::ArePathsEquivalent(file.path, project.GetInfobase()))
    file.path.clear();
  BuildPlan plan{.output = step.type == kCreate ? project.GetInfobase() : file.path};
  AddStep(plan, project, step, nullptr, file);
  plan.log = ATProject_GetLogFile(project);
  return plan;
}

std::optional<Failure> FindConflict(const BuildPlan& plan, const tagATPROJECT& project) {
  const std::optional<Failure> clash = FindClash(plan, project);
  return clash ? clash : FindOpenOutput(plan, project);
}

}  // namespace infobase_builder
