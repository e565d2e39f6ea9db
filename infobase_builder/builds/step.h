// A single step of a build: a step tool of the framework with its options
#pragma once

#include <string>

#include "infobase_builder/base/filter_and_build_step_registry.h"

namespace infobase_builder {

// These values are stored in the settings of the step tools.
enum STEPTYPE : uint32_t {
  kValidate = 1,
  kConvert = 2,
  kCreate = 4,
  kValidateInfobase = 8,
  kOptimize = 16,
  kConfirm = 32,
  kExtract = 64,
};
constexpr STEPTYPE kStepTypes[] = {kValidate, kConvert, kCreate, kValidateInfobase,
                                   kOptimize, kConfirm, kExtract};

// Returns the name in the user's language, or "ERROR" if there is no such type.
std::string GetStepNameByType(uint32_t type);
Tools ListStepTools(STEPTYPE type);
// If the list is empty, shows a message and returns false.
bool CheckStepList(const Tools& tools, STEPTYPE type);

struct CStep {
  // Assigns a tool of this type to the step. Returns 0, or the ID of an error message (2030 to 2032). The
  // messages 2031 and 2032 have already been shown.
  int32_t Init(const std::string& toolKey, STEPTYPE stepType);

  STEPTYPE type = kCreate;
  std::string key, name, options;
  bool isBound = false;  // the tool exists and was loaded
  STEPIOTYPE input = STEPIO_SOURCES, output = STEPIO_INFOBASE;
  // These are used only if the step runs alone: the file, report or copy that it writes (may be empty), and
  // the export filter.
  std::string outputPath, outputFilter, outputOptions;
};

}  // namespace infobase_builder
