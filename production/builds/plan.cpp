#include "production/builds/plan.h"

#include "filters/kit/files.h"
#include "platform/code_page.h"
#include "platform/path.h"
#include "platform/replacement.h"
#include "production/base/paths.h"
#include "production/resources/messages.enu.h"

namespace production {
namespace {

using platform::ArePathsEquivalent;

constexpr int32_t kUnknownKind = 2034;

void AddOutput(Plan& plan, const PlannedFile& file) {
  if (file.path.empty()) return;
  plan.otherOutputs.push_back(file.path);
  if (platform::EqualNoCase(BaseOf(file.filter), kFlatFileFilter))
    plan.otherOutputs.push_back(flt::GiveNewExtension(file.path, "DEF"));
}

// `build` is null for a step that runs alone; `file` is then what the user has chosen.
void AddStep(Plan& plan, const tagATPROJECT& project, const CStep& step, const CBuild* build,
             PlannedFile file) {
  PlannedStep planned{step.key, step.name, step.options, step.input, step.output};
  bool isKnown = true;
  if (build && step.type == kCreate && build->GetStepByType(kConvert)) {
    planned.inputKind = STEPIO_SOURCES;
    planned.input = {project.GetIntermediate(), build->GetOptionString(kConvertFromFilter)};
    if (build->GetFlag(kDeleteIntermediate)) planned.deletes = planned.input->path;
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
      plan.ignoresMaster = !project.buildInfo.master.empty() &&
                           ReadToolOption(step.key, FLTTYPE_STEP, step.options, "Master") == 0;
      plan.makesUnprotected = ReadToolOption(step.key, FLTTYPE_STEP, step.options, "Security") == 0;
    } else if (ReadToolOption(step.key, FLTTYPE_STEP, step.options, "ChangeSecurity") != 0) {
      plan.makesUnprotected &= ReadToolOption(step.key, FLTTYPE_STEP, step.options, "Security") == 0;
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
  if (!isKnown) plan.failure = {kUnknownKind, MessageText(msg::kInvalidStep)};
  plan.steps.push_back(std::move(planned));
}

std::optional<Failure> FindClash(const Plan& plan, const tagATPROJECT& project) {
  const std::string infobase = project.GetInfobase();
  std::vector<std::string> needed;
  for (const tagSOURCEFILENODE& source : project.sources) {
    if (source.type == kFile) needed.push_back(project.GetPath(source));
  }
  const auto isNeeded = [&](const std::string& path) {
    return std::ranges::any_of(needed,
                               [&](const std::string& other) { return ArePathsEquivalent(path, other); });
  };
  const auto clash = [](const std::string& path) {
    return Failure{msg::kFileIsNeeded, MessageText(msg::kFileIsNeeded, {path})};
  };

  if (plan.writesInfobase && isNeeded(infobase))
    return Failure{msg::kInfobaseIsSource, MessageText(msg::kInfobaseIsSource)};
  for (const std::string& path : {project.GetMaster(), project.file}) {
    if (path.empty()) continue;
    if (plan.writesInfobase && ArePathsEquivalent(path, infobase)) return clash(infobase);
    needed.push_back(path);
  }
  needed.push_back(infobase);
  std::vector<std::string> outputs = plan.otherOutputs;
  outputs.push_back(plan.log);
  for (const std::string& output : outputs) {
    if (isNeeded(output)) return clash(output);
    needed.push_back(output);
  }
  // A delete flag beside a Convert step that writes something else must not reach a source either.
  for (const PlannedStep& step : plan.steps) {
    if (!step.deletes.empty() && std::ranges::count(outputs, step.deletes) == 0 && isNeeded(step.deletes))
      return clash(step.deletes);
  }
  if (plan.validatorDirectory.empty()) return std::nullopt;
  for (const std::string& path : needed) {
    std::string resolved;
    if (!platform::GetFullPath(path, &resolved)) resolved = path;
    if (ArePathsEquivalent(platform::GetDir(resolved), plan.validatorDirectory)) return clash(path);
  }
  return std::nullopt;
}

// Before hours of work, and not after them.
std::optional<Failure> FindOpenOutput(const Plan& plan, const tagATPROJECT& project) {
  std::vector<std::string> outputs = plan.otherOutputs;
  if (plan.writesInfobase) outputs.push_back(project.GetInfobase());
  for (const std::string& output : outputs) {
    if (platform::TestAlone(output) == platform::kSharingViolation)
      return Failure{msg::kOutputIsOpen, MessageText(msg::kOutputIsOpen, {output})};
  }
  return std::nullopt;
}

Plan Finish(Plan plan, const tagATPROJECT& project) {
  plan.log = ATProject_GetLogFile(project);
  if (!plan.failure) plan.failure = FindClash(plan, project);
  if (!plan.failure) plan.failure = FindOpenOutput(plan, project);
  return plan;
}

}  // namespace

Plan PlanBuild(const tagATPROJECT& project, const CBuild& build) {
  Plan plan{.output = project.GetInfobase()};
  for (const STEPTYPE type : kBuildSteps) {
    if (const CStep* step = build.GetStepByType(type)) AddStep(plan, project, *step, &build, {});
  }
  if (!build.GetStepByType(kCreate))
    plan.failure = {msg::kNoCreateStep, MessageText(msg::kNoCreateStep, {ShownBuildName(build.name)})};
  if (project.sources.empty()) plan.failure = {msg::kInvalidProject, MessageText(msg::kInvalidProject)};
  return Finish(std::move(plan), project);
}

Plan PlanStep(const tagATPROJECT& project, const CStep& step) {
  PlannedFile file{step.outputPath, step.outputFilter, step.outputOptions};
  if (!file.path.empty()) file.path = JoinPath(project.directory, file.path);
  if (step.type == kOptimize && ArePathsEquivalent(file.path, project.GetInfobase())) file.path.clear();
  Plan plan{.output = step.type == kCreate ? project.GetInfobase() : file.path};
  AddStep(plan, project, step, nullptr, file);
  return Finish(std::move(plan), project);
}

}  // namespace production
