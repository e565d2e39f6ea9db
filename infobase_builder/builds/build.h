// A build is a named list of steps that creates an infobase. Builds are stored in the user's settings, each
// in its own subkey of "Build":
//
//   Name, Flags, Convert From Filter, Convert To Filter, FltOpt_LogMesType
//   a subkey for each step, named after the step's type in English, with Name (the tool's key) and Options
#pragma once

#include <array>
#include <optional>
#include <string>
#include <vector>

#include "infobase_builder/builds/step.h"
#include "uikit/base/key.h"

namespace infobase_builder {

enum BUILD_OPTION { kConvertFromFilter, kConvertToFilter, kLogSeverity };
enum BUILD_FLAG : uint32_t { kDeleteIntermediate = 1 };

// All types of steps that a build can contain, in the order in which they run
constexpr STEPTYPE kBuildSteps[] = {kValidate, kConvert, kCreate, kValidateInfobase, kConfirm};
constexpr char kInitialBuild[] = "Initial Build";

// The default builds are stored under English names. Users see and type the names in their own language;
// these functions convert between the two.
std::string GetDisplayBuildName(const std::string& storedName);
std::string GetStoredBuildName(const std::string& displayName);

class CBuild {
 public:
  // Loads the build from the settings. Returns 0, or the ID of an error message (2010 to 2012). If the tool
  // of a step is missing, a message is shown. The step stays in the settings, but the build can't run without
  // its tool.
  int32_t Init(const std::string& keyName);
  // Returns a copy with an unused name and key. The copy isn't stored yet.
  CBuild CopyAsNew() const;
  // Stores the build in place of the old version. Passwords are left out.
  void Register(const uikit::KeyBatch& batch);
  void UnRegister(const uikit::KeyBatch& batch) const;

  const std::string& GetKeyName() const { return key_; }

  const CStep* GetStepByType(STEPTYPE type) const;
  CStep* GetStepByType(STEPTYPE type);
  // Returns the step even if its tool is missing.
  const CStep* GetStoredStep(STEPTYPE type) const;
  // Replaces the existing step of the same type, if any.
  void AddStep(CStep step);
  void RemoveStep(STEPTYPE type);

  std::string GetOptionString(BUILD_OPTION option) const;
  void SetOptionString(BUILD_OPTION option, std::string text) { options_[option] = std::move(text); }
  uint32_t GetLogSeverity() const;
  bool GetFlag(BUILD_FLAG flag) const { return flags_ & flag; }
  void SetFlag(BUILD_FLAG flag, bool on) { flags_ = on ? flags_ | flag : flags_ & ~flag; }

  std::string name;

 private:
  void LoadStep(const uikit::Key& build, STEPTYPE type);
  int AssignFreeKey();

  std::string key_;
  bool isStored_ = true;
  std::array<std::optional<std::string>, kLogSeverity + 1> options_;
  uint32_t flags_ = 0;
  std::vector<CStep> steps_;
};

// The user's builds. Every change is stored immediately, in a single transaction. If that fails, a message is
// shown and the list stays unchanged.
class BuildList {
 public:
  // Creates the program's settings when it is started for the first time, and loads the builds. Returns 0, or
  // the ID of an error message: 2207 if the settings can't be written, and 2203 if there are no builds.
  int32_t InitBuilds();

  const std::vector<CBuild>& GetAll() const { return builds_; }
  // Returns null if there is no build with this name. The pointer is valid until the list changes.
  const CBuild* GetBuild(const std::string& name) const;
  // Returns the first build in the list if there is none with this name.
  const CBuild& GetBuildOrFirst(const std::string& name) const;
  // Returns the name of the initial build if there is none with this name.
  std::string GetNameOrInitial(const std::string& name) const;

  // Adds the build, or replaces the stored build with the same key. Any other build with the same name is
  // removed.
  bool Store(CBuild build);
  bool RemoveBuild(const std::string& name);
  // Updates the names of the steps after the user has renamed step tools.
  void RefreshStepNames();

 private:
  void Load(const std::vector<std::string>& keys);

  std::vector<CBuild> builds_;
};

}  // namespace infobase_builder
