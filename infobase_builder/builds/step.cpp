/*
 * Turns a step type and a tool key into a step that can run. `CStep::Init` looks the key up among
 * the tools of its type, takes the name from there and reads the kinds of input and output through
 * `ReadKind`. The other functions supply that list, the message for an empty one and the type's
 * name for this message.
 */
#include "infobase_builder/builds/step.h"

#include <algorithm>
#include <charconv>

#include "infobase_builder/resources/messages.enu.h"

namespace infobase_builder {
namespace {

bool ReadKind(const std::string& key, const char* value, STEPIOTYPE* kind) {
  const std::optional<std::string> text = ReadToolValue(key, FLTTYPE_STEP, value);
  if (!text) return false;
  uint32_t number = 0;
  std::from_chars(text->data(), text->data() + text->size(), number);
  *kind = static_cast<STEPIOTYPE>(number);
  return true;
}

}  // namespace

std::string GetStepNameByType(uint32_t type) {
  constexpr uint32_t kNames[] = {msg::kValidateStep,         msg::kConvertStep,  msg::kCreateStep,
                                 msg::kValidateInfobaseStep, msg::kOptimizeStep, msg::kConfirmStep,
                                 msg::kExtractStep,          msg::kUnknownStep};
  // A type that isn't in `kStepTypes` gives the index 7, the last name. The names must keep the
  // order of `kStepTypes`: 4 is at index 2 in both.
  return GetMessageText(kNames[std::ranges::find(kStepTypes, type) - kStepTypes]);
}

Tools ListStepTools(STEPTYPE type) {
  return ListTools(FLTTYPE_STEP, "Type", type);
}

bool CheckStepList(const Tools& tools, STEPTYPE type) {
  return !tools.empty() || ShowErrorAndFail(kError, msg::kCannotLoadStepList, {GetStepNameByType(type)});
}

int32_t CStep::Init(const std::string& toolKey, STEPTYPE stepType) {
  key = toolKey;
  type = stepType;
  const Tools tools = ListStepTools(type);
  if (!CheckStepList(tools, type)) return msg::kCannotLoadStepList;
  const auto found = std::ranges::find(tools, key, &Tool::key);
  if (found == tools.end()) {
    ATMessage(kError, msg::kCannotLoadStep, {key});
    return msg::kCannotLoadStep;
  }
  name = found->name;
  // If "Input" can't be read, `output` keeps its previous value.
  isBound = ReadKind(key, "Input", &input) && ReadKind(key, "Output", &output);
  return isBound ? 0 : msg::kCannotInitializeStep;
}

}  // namespace infobase_builder
