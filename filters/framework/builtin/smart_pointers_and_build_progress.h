// Types and functions that several built-in steps use.
#pragma once

#include <memory>

#include "filters/filter_framework_interface.h"

namespace framework {

struct FilterSessionEnder {
  void operator()(tagFLTSESSION* session) const { TavFlt_EndFilterSession(session); }
};
using FilterSessionPtr = std::unique_ptr<tagFLTSESSION, FilterSessionEnder>;

struct InfobaseCloser {
  void operator()(tagTAV* infobase) const { Tav_CloseInfobase(infobase); }
};
using InfobasePtr = std::unique_ptr<tagTAV, InfobaseCloser>;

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

// Reads all files in the list and closes the output, even if reading has failed. Returns 0 or the first
// error.
int32_t ParseAndClose(tagFLTSESSION* session, const tagFLTFILELIST* input);

}  // namespace framework
