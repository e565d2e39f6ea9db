// One unit of work: a step tool of the framework with its options.
#pragma once

#include <string>

#include "production/base/tools.h"

namespace production {

// As step tools register them.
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

// In the user's language; "ERROR" for what is no type.
std::string GetStepNameByType(uint32_t type);
Tools ListSteps(STEPTYPE type);
// False, after a message, for an empty list.
bool CheckStepList(const Tools& tools, STEPTYPE type);

struct CStep {
  // Binds it to a tool of that type. 0, or 2030 to 2032; the last two have been told to the user.
  int32_t Init(const std::string& toolKey, STEPTYPE stepType);

  STEPTYPE type = kCreate;
  std::string key, name, options;
  bool isBound = false;  // its tool was there
  STEPIOTYPE input = STEPIO_SOURCES, output = STEPIO_INFOBASE;
  // When it runs alone: the file, report or copy that it writes, if any, and the export filter.
  std::string outputPath, outputFilter, outputOptions;
};

}  // namespace production
