// The tools that are registered with the filter framework (filters, transforms and build steps), and the
// variants of them that the user creates. A variant is a copy of a tool with its own name and settings.
// `type` is one of the FLTTYPE_* constants. Functions that change settings show a message if they fail.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "filters/kit/session.h"
#include "infobase_builder/base/user_messages.h"

namespace infobase_builder {

constexpr char kFlatFileFilter[] = "BrixaFlatFile";
constexpr size_t kMaxNameLength = 127;

using Tools = std::vector<Tool>;

// Returns the tools of a type, in the order that the framework specifies. If `valueName` is given, returns
// only the tools whose setting `valueName` has this value.
Tools ListTools(const char* toolType, const char* valueName = nullptr, uint32_t value = 0);
inline Tools ListFileFilters() {
  return ListTools(FLTTYPE_FROM, "URL", 0);
}
inline Tools ListUrlFilters() {
  return ListTools(FLTTYPE_FROM, "URL", 1);
}
inline Tools ListIntermediateWriters() {
  return ListTools(FLTTYPE_TO, "Convert", 1);
}
// If the list is empty, shows a message and returns false.
bool CheckFilterList(const Tools& tools, const char* toolType);
// Returns the tool's index in the list. If the tool isn't in the list, returns 0, the index of the first
// tool.
size_t GetFltIndexByName(const std::string& toolKey, const Tools& tools);

// These two functions convert a tool's key to the name that users see, and back. They return nullopt if there
// is no such tool.
std::optional<std::string> GetFilterDescByName(const std::string& toolKey, const char* toolType);
std::optional<std::string> GetFilterNameByDesc(const std::string& displayName, const char* toolType);
// Reads a value from the tool's settings. If a variant doesn't have the value, it is read from the tool on
// which the variant is based.
std::optional<std::string> ReadToolValue(const std::string& toolKey, const char* toolType,
                                         const char* valueName);
// Returns the number that the tool will use for this option: from the option string, otherwise from the
// tool's settings, otherwise 0.
int32_t ReadToolOption(const std::string& toolKey, const char* toolType, const std::string& options,
                       const char* optionName);
// Returns the program that opens files of this type. An empty string means that the desktop chooses one.
std::string GetFilterEditorByName(const std::string& toolKey, const char* type);
std::string GetFilterPatternByName(const std::string& toolKey, const char* type);
// Returns the extension from the filter's first file pattern, in lower case.
std::string GetFilterExtension(const std::string& toolKey, const char* type);
bool HasOptionPages(const std::string& toolKey, const char* toolType);
// Reports whether the tool's name is one of the framework's own texts. Users can't change such a name.
bool HasFixedName(const std::string& toolKey, const char* toolType);
// Returns the options without passwords. Only this form may be stored.
std::string RemovePassPhrases(const std::string& options);

// Returns a hash of the text. The same text has the same hash on every computer.
std::string ComputeTextDigest(const std::string& text);

// --- Variants ---

std::string GetBaseTool(const std::string& variantKey);
// Returns a hash of all settings of a variant that a user has created, and an empty string for other tools.
// It distinguishes variants from different computers, which often have the same keys.
std::string GetSettingsDigest(const std::string& toolKey, const char* toolType);
bool IsUniqueName(const std::string& name, const char* toolType);
// Returns an unused name based on the name of the original tool: "New Text", "New Text1" and so on.
std::string GetUniqueNewDescName(const std::string& toolKey, const char* type);
// Creates a variant with all settings of this tool, and returns the variant's key.
std::optional<std::string> CopyTool(const std::string& toolKey, const char* toolType,
                                    const std::string& name);
// Changes to a tool's settings. Members without a value leave the setting unchanged.
struct ToolChange {
  std::optional<std::string> name, patterns, editor;
};
bool ChangeTool(const std::string& toolKey, const char* toolType, const ToolChange& change);
// Removes a tool. If it is the base of variants, these are removed as well.
bool RemoveFilter(const std::string& toolKey, const char* type);

// The maximum number of chain filters or transforms that can run together with a filter. GetAttachedTools
// returns the keys of these tools in the order that the user has chosen. `attachedType` is FLTTYPE_CHAIN or
// FLTTYPE_TRANSFORM.
constexpr size_t kMaxAttachedTools = 32;
std::vector<std::string> GetAttachedTools(const std::string& filterKey, const char* type,
                                          const char* attachedType);
// Replaces the list of attached chain filters or transforms. Tools that were already in the list keep their
// options.
bool SetAttachedTools(const std::string& filterKey, const char* type, const char* attachedType,
                      const std::vector<std::string>& attachedKeys);

}  // namespace infobase_builder
