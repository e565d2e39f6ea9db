// Smart pointers for sessions of the filter framework.
#pragma once

#include <memory>

#include "filters/filter_framework_interface.h"

namespace reader {

template <auto end>
struct SessionDeleter {
  void operator()(auto* session) const { end(session); }
};
using ToolSession = std::unique_ptr<tagTOOLSESSION, SessionDeleter<TavFlt_EndToolSession>>;
using FilterSession = std::unique_ptr<tagFLTSESSION, SessionDeleter<TavFlt_EndFilterSession>>;

}  // namespace reader
