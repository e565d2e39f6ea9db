// IDs of the commands that only this program has
#pragma once

#include <cstdint>

namespace infobase_builder {

enum : uint32_t {
  kProjectWizard = 32800,
  kPreferences,
  kBuild = 32810,
  kProjectSettings,
  kProjectTitle,
  kProjectDirectories,
  kProjectDefaultBuild,
  kProjectMaster,
  kViewLog,
  kAddFile = 32819,
  kAddFiles,
  kAddUrls,
  kRemoveFiles,
  kMoveToTop,
  kMoveUp,
  kMoveDown,
  kMoveToBottom,
  kEditFiles,
  kChangeFileType,
  kFileProperties,
  kValidateTool,
  kConvertTool,
  kCreateTool,
  kRefresh,
  kOpen31Project,
  kProjectInfobase,
  kView = 32840,
  kValidateInfobaseTool,
  kOptimizeTool,
  kConfirmTool,
  kExtractTool,
  // Same as kView. It needs its own ID because its caption is different outside the Infobase menu.
  kViewInfobase,
  kConfigureBuilds = 32850,
  kConfigureSteps,
  kConfigureFilters,
  kCloseAll = 32860,
  kWelcomeScreen = 32870,
  kHelpContents,
  kHelpOverview,
  kAbout = 57664,
  kContextHelp = 57670,
};

}  // namespace infobase_builder
