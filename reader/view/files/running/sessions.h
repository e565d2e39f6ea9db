// Sessions of the filter framework that end with their owner.
#pragma once

#include <memory>

#include "filters/tavflt.h"

namespace reader {

template <auto end>
struct Ender {
  void operator()(auto* session) const { end(session); }
};
using ToolSession = std::unique_ptr<tagTOOLSESSION, Ender<TavFlt_EndToolSession>>;
using FilterSession = std::unique_ptr<tagFLTSESSION, Ender<TavFlt_EndFilterSession>>;

}  // namespace reader
