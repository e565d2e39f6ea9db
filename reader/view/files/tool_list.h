// The filters that one command works with, and the tool session that they live in.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "platform/file_filter.h"
#include "reader/view/files/running/sessions.h"

namespace reader {

struct ToolList {
  ToolSession session;
  std::vector<std::string> keys;            // for imports the first is empty: the file decides
  std::vector<platform::FileFilter> types;  // one for each key
};

// Those of FLTTYPE_FROM or FLTTYPE_TO that work on files; at least one. Else none, and `error` says why.
std::optional<ToolList> ListTools(const char* type, std::string* error);

// The filter that reads this file best, by its content and its name.
std::optional<std::string> DetectFilter(const ToolList& tools, const std::string& path);

}  // namespace reader
