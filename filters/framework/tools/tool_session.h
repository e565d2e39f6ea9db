// A tool session as the framework knows it, and the loading of its tools.
#pragma once

#include <map>
#include <memory>
#include <optional>
#include <string>

#include "filters/framework/tools/log.h"
#include "filters/kit/filter.h"
#include "filters/tavflt.h"

namespace framework {

struct ToolSession : tagTOOLSESSION {
  ToolSession(const uikit::Key& root, const uikit::ResourceModule* texts);
  ~ToolSession();
  ToolSession(const ToolSession&) = delete;
  ToolSession& operator=(const ToolSession&) = delete;

  uint32_t locale = 0;
  std::unique_ptr<Log> ownLog;
  std::map<std::string, void*> modules;  // by "DllPath"
  bool isRegistering = false;            // `tools` is then a key in the batch of a library
};

inline ToolSession& GetToolSession(tagTOOLSESSION* tool) {
  return *static_cast<ToolSession*>(tool);
}

// A session with the same tools and texts and nothing else, for any thread. Null when that session has ended.
std::unique_ptr<ToolSession> MakePrivateSession(const tagTOOLSESSION* tool);

// The frame of an exported function that needs a tool session.
template <typename Work>
int32_t RunEntryPoint(tagTOOLSESSION* tool, Work&& work) {
  return tool ? flt::CatchExceptions(tool, work) : TFERR_PARAMETER;
}

// None when no such tool is registered.
std::optional<uikit::Key> FindToolKey(tagTOOLSESSION* tool, std::string_view type, std::string_view name);
// A variant that lacks the value has that of its base tool.
std::optional<std::string> ReadToolValue(tagTOOLSESSION* tool, std::string_view type, std::string_view name,
                                         std::string_view valueName);
// What the log calls a type of tool.
std::string GetTypeName(tagTOOLSESSION* tool, std::string_view type);
std::string GetDisplayName(tagTOOLSESSION* tool, std::string_view type, std::string_view name);
std::string GetPatterns(tagTOOLSESSION* tool, std::string_view type, std::string_view name);

struct LoadedTool {
  uikit::Key key;  // of a variant: its own
  void* module;
  void* address;

  template <typename Procedure>
  Procedure AddressAs() const {
    return reinterpret_cast<Procedure>(address);
  }
};
// None, after logging why, when the tool or the procedure can't be had.
std::optional<LoadedTool> LoadToolProcedure(tagTOOLSESSION* tool, std::string_view type,
                                            std::string_view name, std::string_view procedure);
// The same for a procedure that a tool may lack; the address is then null.
std::optional<LoadedTool> LoadOptionalProcedure(tagTOOLSESSION* tool, std::string_view type,
                                                std::string_view name, std::string_view procedure);

// A copy that free() gives back.
char* Duplicate(std::string_view text);

}  // namespace framework
