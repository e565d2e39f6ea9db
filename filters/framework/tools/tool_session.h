// The framework's part of a tool session, and helpers for the exported functions that use it.
#pragma once

#include <map>
#include <memory>
#include <string>
#include <string_view>

#include "filters/filter_framework_interface.h"
#include "filters/framework/tools/filter_message_log.h"
#include "filters/kit/filter.h"

namespace framework {

struct ToolSession : tagTOOLSESSION {
  ToolSession(const uikit::Key& root, const uikit::ResourceModule* texts);
  ~ToolSession();
  ToolSession(const ToolSession&) = delete;
  ToolSession& operator=(const ToolSession&) = delete;

  uint32_t locale = 0;
  std::unique_ptr<FilterMessageLog> ownLog;
  std::map<std::string, void*> modules;  // loaded libraries; the keys are the tools' "DllPath" values
  // True while a library is being registered. In this case, `tools` is a key in a batch, whose changes are
  // saved together.
  bool isRegistering = false;
};

inline ToolSession& GetToolSession(tagTOOLSESSION* tool) {
  return *static_cast<ToolSession*>(tool);
}

// Creates a session that has the same tools and texts as `tool`, but no manager, no log and no callbacks. It
// can be used on any thread. Returns null if `tool` has ended.
std::unique_ptr<ToolSession> MakePrivateSession(const tagTOOLSESSION* tool);

// Runs the body of an exported function that needs a tool session, and converts exceptions to error codes.
template <typename Work>
int32_t RunEntryPoint(tagTOOLSESSION* tool, Work&& work) {
  return tool ? flt::CatchExceptions(tool, work) : TFERR_PARAMETER;
}

// Returns a copy that the caller must release with free().
char* Duplicate(std::string_view text);

}  // namespace framework
