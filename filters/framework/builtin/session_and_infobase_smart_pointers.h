// Smart pointers that end filter sessions and close infobases.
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

}  // namespace framework
