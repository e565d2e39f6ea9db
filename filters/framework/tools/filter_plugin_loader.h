// The framework's part of a tool session, and functions that find and load tools. A tool is a filter, a
// transform or a build step. Each tool is registered as a key in the settings.
#pragma once

#include <map>
#include <memory>
#include <optional>
#include <string>

#include "filters/filter_framework_interface.h"
#include "filters/framework/tools/session_log.h"
#include "filters/kit/filter.h"

namespace framework {

struct ToolSession : tagTOOLSESSION {
  ToolSession(const uikit::Key& root, const uikit::ResourceModule* texts);
  ~ToolSession();
  ToolSession(const ToolSession&) = delete;
  ToolSession& operator=(const ToolSession&) = delete;

  uint32_t locale = 0;
  std::unique_ptr<SessionLog> ownLog;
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

// Finds the settings key of a tool. Returns an empty result if the tool isn't registered.
std::optional<uikit::Key> FindToolKey(tagTOOLSESSION* tool, std::string_view toolType,
                                      std::string_view toolName);
// Reads a value from a tool's key. If a variant of a tool ("Base::Variant") doesn't have this value, reads
// that of the base tool.
std::optional<std::string> ReadToolValue(tagTOOLSESSION* tool, std::string_view toolType,
                                         std::string_view toolName, std::string_view valueName);
// Returns the name that the log uses for a type of tool.
std::string GetTypeName(tagTOOLSESSION* tool, std::string_view toolType);
std::string GetDisplayName(tagTOOLSESSION* tool, std::string_view toolType, std::string_view toolName);
std::string GetFilePatterns(tagTOOLSESSION* tool, std::string_view toolType, std::string_view toolName);

struct LoadedTool {
  uikit::Key key;  // the tool's own key, even if it is a variant of another tool
  void* module;
  void* address;

  template <typename Procedure>
  Procedure GetAddressAs() const {
    return reinterpret_cast<Procedure>(address);
  }
};
// Loads the library of a tool and finds a function in it. If this fails, logs the reason and returns an empty
// result.
std::optional<LoadedTool> LoadToolProcedure(tagTOOLSESSION* tool, std::string_view toolType,
                                            std::string_view toolName, std::string_view procedureName);
// Loads the library of a tool and finds a function that not all tools have. If the tool doesn't have it, the
// address is null.
std::optional<LoadedTool> LoadOptionalProcedure(tagTOOLSESSION* tool, std::string_view toolType,
                                                std::string_view toolName, std::string_view procedureName);

// Returns a copy that the caller must release with free().
char* Duplicate(std::string_view text);

}  // namespace framework
