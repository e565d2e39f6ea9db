#include "infobase_builder/builds/build.h"

#include <algorithm>
#include <charconv>
#include <utility>

#include "infobase_builder/base/preferences.h"
#include "infobase_builder/resources/messages.enu.h"
#include "infobase_builder/resources/windows.enu.h"

namespace infobase_builder {
namespace {

using uikit::Key;
using uikit::KeyBatch;

constexpr std::pair<const char*, uint32_t> kDefaultNames[] = {{kInitialBuild, msg::kInitialBuild},
                                                              {"Conversion Build", msg::kConversionBuild},
                                                              {"Final Build", msg::kFinalBuild}};

constexpr const char* kOptionNames[] = {"Convert From Filter", "Convert To Filter", "FltOpt_LogMesType"};

Key BuildsKey() {
  return GetProgramKey().GetSubkey("Build");
}

// Returns the name under which steps of this type are stored. It is also the key of the built-in tool for
// such steps.
const char* StoredName(STEPTYPE type) {
  switch (type) {
    case kValidate:
      return "Validate";
    case kConvert:
      return "Convert";
    case kValidateInfobase:
      return "Validate Infobase";
    case kConfirm:
      return "Confirm";
    default:
      return "Create";
  }
}

void RegisterStep(const Key& build, const CStep& step) {
  const Key key = build.GetSubkey(StoredName(step.type));
  key.Write("Name", step.key);
  key.Write("Options", RemovePassPhrases(step.options));
}

// Stores the default builds that are missing, and returns their keys.
std::vector<std::string> RegisterDefaultBuilds(const KeyBatch& batch) {
  const std::pair<const char*, std::vector<STEPTYPE>> defaults[] = {{kInitialBuild, {kCreate}},
                                                                    {"Conversion Build", {kConvert, kCreate}},
                                                                    {"Final Build", {kCreate, kConfirm}}};
  std::vector<std::string> written;
  for (const auto& [name, types] : defaults) {
    const Key build = BuildsKey().GetSubkey(name).InBatch(batch);
    if (build.Exists()) continue;
    build.Write("Name", name);
    build.WriteNumber("Flags", 0);
    for (const STEPTYPE type : types) RegisterStep(build, {.type = type, .key = StoredName(type)});
    written.push_back(name);
  }
  return written;
}

bool CreateAtelierKey() {
  KeyBatch batch;
  if (!GetProgramKey().Exists()) {
    RegisterDefaultBuilds(batch);
    Preferences::Read().Write(batch);
  }
  for (const char* name : {"Build", "Settings", "Layout"}) {
    if (!GetProgramKey().Open(name)) GetProgramKey().InBatch(batch).Create(name);
  }
  return batch.Commit();
}

}  // namespace

std::string GetDisplayBuildName(const std::string& storedName) {
  for (const auto& [name, text] : kDefaultNames) {
    if (storedName == name) return GetMessageText(text);
  }
  return storedName;
}

std::string GetStoredBuildName(const std::string& displayName) {
  for (const auto& [name, text] : kDefaultNames) {
    if (displayName == GetMessageText(text)) return name;
  }
  return displayName;
}

int32_t CBuild::Init(const std::string& keyName) {
  key_ = keyName;
  const std::optional<Key> build = BuildsKey().Open(key_);
  if (!build) return msg::kKeyNotFound;
  const std::optional<std::string> storedName = build->Read("Name");
  if (!storedName) return msg::kKeyWithoutName;
  name = *storedName;
  for (size_t i = 0; i < options_.size(); ++i) options_[i] = build->Read(kOptionNames[i]);
  flags_ = static_cast<uint32_t>(build->ReadNumber("Flags").value_or(0));
  LoadStep(*build, kCreate);
  if (!GetStepByType(kCreate)) return msg::kNoCreateStep;
  for (const STEPTYPE type : kBuildSteps) {
    if (type != kCreate) LoadStep(*build, type);
  }
  return 0;
}

void CBuild::LoadStep(const Key& build, STEPTYPE type) {
  const Key stored = build.GetSubkey(StoredName(type));
  const std::optional<std::string> tool = stored.Read("Name");
  if (!tool) return;
  CStep step{.options = stored.Read("Options").value_or("")};
  if (step.Init(*tool, type) != 0) ATMessage(kError, msg::kCannotInitializeStep, {*tool});
  steps_.push_back(std::move(step));
}

int CBuild::AssignFreeKey() {
  for (int n = 1;; ++n) {
    key_ = GetBaseTool(key_) + "::New" + std::to_string(n);
    if (!BuildsKey().Open(key_)) return n;
  }
}

CBuild CBuild::CopyAsNew() const {
  CBuild copy = *this;
  copy.isStored_ = false;
  copy.name = GetMessageText(msg::kNewNamed, {GetDisplayBuildName(GetBaseTool(key_))}) +
              std::to_string(copy.AssignFreeKey());
  return copy;
}

void CBuild::Register(const KeyBatch& batch) {
  // This build may be a copy that was never stored. Another instance of the program may have taken its key in
  // the meantime, so choose a new one.
  if (!std::exchange(isStored_, true)) AssignFreeKey();
  UnRegister(batch);
  const Key build = BuildsKey().GetSubkey(key_).InBatch(batch);
  build.Write("Name", name);
  for (size_t i = 0; i < options_.size(); ++i) {
    if (options_[i]) build.Write(kOptionNames[i], *options_[i]);
  }
  build.WriteNumber("Flags", flags_);
  for (const CStep& step : steps_) RegisterStep(build, step);
}

void CBuild::UnRegister(const KeyBatch& batch) const {
  BuildsKey().InBatch(batch).Delete(key_);
}

const CStep* CBuild::GetStepByType(STEPTYPE type) const {
  const CStep* step = GetStoredStep(type);
  return step && step->isBound ? step : nullptr;
}

const CStep* CBuild::GetStoredStep(STEPTYPE type) const {
  const auto found = std::ranges::find(steps_, type, &CStep::type);
  return found == steps_.end() ? nullptr : &*found;
}

CStep* CBuild::GetStepByType(STEPTYPE type) {
  return const_cast<CStep*>(std::as_const(*this).GetStepByType(type));
}

void CBuild::AddStep(CStep step) {
  RemoveStep(step.type);
  steps_.push_back(std::move(step));
}

void CBuild::RemoveStep(STEPTYPE type) {
  std::erase_if(steps_, [&](const CStep& step) { return step.type == type; });
}

std::string CBuild::GetOptionString(BUILD_OPTION option) const {
  return options_[option].value_or(option == kLogSeverity ? std::to_string(FLTLOG_ALL) : kFlatFileFilter);
}

uint32_t CBuild::GetLogSeverity() const {
  const std::string text = GetOptionString(kLogSeverity);
  uint32_t severity = FLTLOG_ALL;
  std::from_chars(text.data(), text.data() + text.size(), severity);
  return severity;
}

int32_t BuildList::InitBuilds() {
  if (!CreateAtelierKey()) return msg::kCannotRegisterKeys;
  builds_.clear();
  Load(BuildsKey().GetSubkeyNames());
  if (builds_.empty()) {
    KeyBatch batch;
    const std::vector<std::string> written = RegisterDefaultBuilds(batch);
    if (batch.Commit()) Load(written);
  }
  return builds_.empty() ? msg::kCannotInitializeBuilds : 0;
}

void BuildList::Load(const std::vector<std::string>& keys) {
  for (const std::string& key : keys) {
    CBuild build;
    if (const int32_t result = build.Init(key)) {
      ATMessage(kError, result, {key});
    } else {
      builds_.push_back(std::move(build));
    }
  }
}

const CBuild* BuildList::GetBuild(const std::string& name) const {
  const auto found = std::ranges::find(builds_, name, &CBuild::name);
  return found == builds_.end() ? nullptr : &*found;
}

const CBuild& BuildList::GetBuildOrFirst(const std::string& name) const {
  const CBuild* build = GetBuild(name);
  return build ? *build : builds_.front();
}

std::string BuildList::GetNameOrInitial(const std::string& name) const {
  return GetBuild(name) ? name : kInitialBuild;
}

bool BuildList::Store(CBuild build) {
  KeyBatch batch;
  build.Register(batch);
  const auto isReplaced = [&](const CBuild& other) {
    return other.name == build.name && other.GetKeyName() != build.GetKeyName();
  };
  for (const CBuild& other : builds_) {
    if (isReplaced(other)) other.UnRegister(batch);
  }
  if (!batch.Commit()) return ShowErrorAndFail(kError, kSettingsNotWritten);
  std::erase_if(builds_, isReplaced);
  const auto old = std::ranges::find(builds_, build.GetKeyName(), &CBuild::GetKeyName);
  (old == builds_.end() ? builds_.emplace_back() : *old) = std::move(build);
  return true;
}

bool BuildList::RemoveBuild(const std::string& name) {
  const auto found = std::ranges::find(builds_, name, &CBuild::name);
  if (found == builds_.end() || builds_.size() == 1) return false;
  KeyBatch batch;
  found->UnRegister(batch);
  if (!batch.Commit()) return ShowErrorAndFail(kError, kSettingsNotWritten);
  builds_.erase(found);
  return true;
}

void BuildList::RefreshStepNames() {
  for (CBuild& build : builds_) {
    for (const STEPTYPE type : kBuildSteps) {
      if (CStep* step = build.GetStepByType(type))
        step->name = GetFilterDescByName(step->key, FLTTYPE_STEP).value_or(step->name);
    }
  }
}

}  // namespace infobase_builder
