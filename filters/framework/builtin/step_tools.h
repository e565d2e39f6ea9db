// What the built-in steps share.
#pragma once

#include <memory>

#include "filters/tavflt.h"

namespace framework {

struct FilterSessionEnder {
  void operator()(tagFLTSESSION* session) const { TavFlt_EndFilterSession(session); }
};
using FilterSessionPtr = std::unique_ptr<tagFLTSESSION, FilterSessionEnder>;

struct InfobaseCloser {
  void operator()(tagTAV* infobase) const { Tav_CloseInfobase(infobase); }
};
using InfobasePtr = std::unique_ptr<tagTAV, InfobaseCloser>;

// A part of a step's progress: 0 to 100 become base + percent / divisor.
struct ProgressStage {
  tagTOOLSESSION* tool;
  uint32_t base = 0, divisor = 1;
  bool isStopped = false;

  // An FLTSTATUSPROC and a TavProgressProc, whose context is the stage.
  static FLTSTATUSRET OnStatus(void* stage, uint32_t overallPercent, uint32_t filePercent, const char* file,
                               const char* text);
  static int OnProgress(void* stage, uint32_t percent, const char* text);
};

// Parses the list and closes the output, also after a failure: the first failure, or 0.
int32_t ParseAndClose(tagFLTSESSION* session, const tagFLTFILELIST* input);

}  // namespace framework
