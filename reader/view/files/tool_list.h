// The filters that one command works with, and the tool session that they live in.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "filters/tavflt.h"
#include "platform/file_filter.h"

namespace reader {

template <auto end>
struct Ender {
  void operator()(auto* session) const { end(session); }
};
using FilterSession = std::unique_ptr<tagFLTSESSION, Ender<TavFlt_EndFilterSession>>;

struct ToolList {
  std::unique_ptr<tagTOOLSESSION, Ender<TavFlt_EndToolSession>> session;
  std::vector<std::string> keys;
  std::vector<platform::FileFilter> types;  // one for each key
};

// Those of FLTTYPE_FROM or FLTTYPE_TO that work on files; at least one. Else none, and `error` says why.
std::optional<ToolList> ListTools(const char* type, std::string* error);

}  // namespace reader
