// A named recipe of steps. Builds belong to the user, and each is a key below "Build":
//
//   Name, Flags, Convert From Filter, Convert To Filter, FltOpt_LogMesType
//   a subkey for each step, named for its type in English, with Name (the tool's key) and Options
#pragma once

#include <array>
#include <optional>
#include <string>
#include <vector>

#include "production/builds/step.h"
#include "uikit/base/key.h"

namespace production {

enum BUILD_OPTION { kConvertFromFilter, kConvertToFilter, kLogSeverity };
enum BUILD_FLAG : uint32_t { kDeleteIntermediate = 1 };

// The steps that a build can have, in the order in which they run.
constexpr STEPTYPE kBuildSteps[] = {kValidate, kConvert, kCreate, kValidateInfobase, kConfirm};
constexpr char kInitialBuild[] = "Initial Build";

// The builds that everybody has are stored under English names. Users see them, and type them, in their own
// language.
std::string GetDisplayBuildName(const std::string& storedName);
std::string GetStoredBuildName(const std::string& displayName);

class CBuild {
 public:
  // Loads it: 0, or 2010 to 2012. A step whose tool is missing is told to the user. It stays in the settings,
  // and the build does not run without it.
  int32_t Init(const std::string& keyName);
  // The same under a name and a key that are not in use; it is not stored yet.
  CBuild CopyAsNew() const;
  // Replaces what is stored, without pass phrases.
  void Register(const uikit::KeyBatch& batch);
  void UnRegister(const uikit::KeyBatch& batch) const;

  const std::string& GetKeyName() const { return key_; }

  const CStep* GetStepByType(STEPTYPE type) const;
  CStep* GetStepByType(STEPTYPE type);
  // Also one whose tool is missing.
  const CStep* GetStoredStep(STEPTYPE type) const;
  // In place of the one of its type.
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

// The user's builds. A change is written at once, in one batch; when that fails the user is told and the list
// stays as it was.
class BuildList {
 public:
  // Makes the program's settings at a first start, and loads the builds: 0, 2203 or 2207.
  int32_t InitBuilds();

  const std::vector<CBuild>& GetAll() const { return builds_; }
  // Null when none has this name. It lasts until the list changes.
  const CBuild* GetBuild(const std::string& name) const;
  // The first one in that case.
  const CBuild& GetBuildOrFirst(const std::string& name) const;

  // Adds it, or takes the place of the build that it was made from. Any other of its name goes.
  bool Store(CBuild build);
  bool RemoveBuild(const std::string& name);
  // After step tools were renamed.
  void RefreshStepNames();

 private:
  void Load(const std::vector<std::string>& keys);

  std::vector<CBuild> builds_;
};

}  // namespace production
