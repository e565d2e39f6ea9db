// The tools that the framework has registered, and the variants that the user makes of them. A type is one of
// FLTTYPE_*. What changes the settings tells the user when it fails.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "filters/kit/session.h"
#include "production/base/messages.h"

namespace production {

constexpr char kFlatFileFilter[] = "BrixaFlatFile";
constexpr size_t kMaxNameLength = 127;

using Tools = std::vector<Tool>;

// Sorted as the framework does; with a value's name, those that have this number there.
Tools ListTools(const char* type, const char* valueName = nullptr, uint32_t value = 0);
inline Tools ListFileFilters() {
  return ListTools(FLTTYPE_FROM, "URL", 0);
}
inline Tools ListUrlFilters() {
  return ListTools(FLTTYPE_FROM, "URL", 1);
}
inline Tools ListIntermediateWriters() {
  return ListTools(FLTTYPE_TO, "Convert", 1);
}
// False, after a message, for an empty list.
bool CheckFilterList(const Tools& tools, const char* type);
// 0 when the list does not have it.
size_t GetFltIndexByName(const std::string& key, const Tools& tools);

// None when there is no such tool.
std::optional<std::string> GetFilterDescByName(const std::string& key, const char* type);
std::optional<std::string> GetFilterNameByDesc(const std::string& name, const char* type);
// A variant has its base's values, unless it has its own.
std::optional<std::string> ReadToolValue(const std::string& key, const char* type, const char* valueName);
// A number by which the tool will go: from the option string, else from its settings, else 0.
int32_t ReadToolOption(const std::string& key, const char* type, const std::string& options,
                       const char* optionName);
// Empty: the desktop's choice.
std::string GetFilterEditorByName(const std::string& key, const char* type);
std::string GetFilterPatternByName(const std::string& key, const char* type);
// Of the first pattern, in lower case.
std::string GetFilterExtension(const std::string& key, const char* type);
bool HasOptionPages(const std::string& key, const char* type);
// Its name is one of the framework's texts.
bool HasFixedName(const std::string& key, const char* type);
// The form in which options may be stored.
std::string RemovePassPhrases(const std::string& options);

// The same for the same text on every computer.
std::string GetDigest(const std::string& text);

// --- Variants ---

std::string GetBaseTool(const std::string& key);
// Of all settings of a variant that a user has made; empty for other tools. Every computer gives its variants
// the same keys.
std::string GetSettingsDigest(const std::string& key, const char* type);
bool IsUniqueName(const std::string& name, const char* type);
// "New Text", "New Text1" and so on, after the name of the key's base.
std::string GetUniqueNewDescName(const std::string& key, const char* type);
// The key of a new variant with all the settings of that tool.
std::optional<std::string> CopyTool(const std::string& key, const char* type, const std::string& name);
// What is none stays as it is.
struct ToolChange {
  std::optional<std::string> name, patterns, editor;
};
bool ChangeTool(const std::string& key, const char* type, const ToolChange& change);
// A base takes its variants along.
bool RemoveFilter(const std::string& key, const char* type);

// The keys of a filter's chain filters or transforms (`kind`), in their order.
constexpr size_t kMaxAttachedTools = 32;
std::vector<std::string> GetAttachedTools(const std::string& key, const char* type, const char* kind);
// Those that stay keep their options.
bool SetAttachedTools(const std::string& key, const char* type, const char* kind,
                      const std::vector<std::string>& keys);

}  // namespace production
