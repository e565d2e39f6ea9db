// Functions that find and load tools. A tool is a filter, a transform or a build step. Each tool is
// registered as a key in the settings.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "filters/kit/session.h"

namespace framework {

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

}  // namespace framework
