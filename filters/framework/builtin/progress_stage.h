// The progress of a build step that consists of several stages.
#pragma once

#include "filters/filter_framework_interface.h"

namespace framework {

// One stage of a step, such as reading the sources. While the progress of the stage goes from 0 to 100, the
// progress of the whole step is base + progress / divisor.
struct ProgressStage {
  tagTOOLSESSION* tool;
  uint32_t base = 0, divisor = 1;
  bool isStopped = false;

  // Callbacks of the types FLTSTATUSPROC and TavProgressProc. Pass a pointer to the `ProgressStage` as their
  // context.
  static FLTSTATUSRET OnStatus(void* stage, uint32_t overallPercent, uint32_t filePercent, const char* file,
                               const char* text);
  static int OnProgress(void* stage, uint32_t percent, const char* text);
};

}  // namespace framework
