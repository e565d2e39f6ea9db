#include "infobase_builder/base/filter_and_build_step_registry.h"

#include <algorithm>

#include <openssl/sha.h>

#include "filters/filter_framework_interface.h"
#include "filters/kit/file_and_path_utilities.h"
#include "filters/kit/options.h"
#include "infobase_builder/base/infobase_and_filter_session.h"
#include "infobase_builder/base/path_resolution.h"
#include "infobase_builder/resources/messages.enu.h"
#include "platform/code_page.h"

namespace infobase_builder {
namespace {

using uikit::Key;

Key TypeKey(const char* type) {
  return GetToolSession()->tools.GetSubkey(type);
}

std::optional<Key> OpenTool(const std::string& key, const char* type) {
  std::optional<Key> found;
  if (!key.empty()) TavFlt_RegOpenKeyA(GetToolSession(), type, key.c_str(), &found);
  return found;
}

std::string GetUniqueKeyName(const std::string& key, const char* type) {
  for (int n = 1;; ++n) {
    const std::string candidate = GetBaseTool(key) + "::New" + std::to_string(n);
    if (!OpenTool(candidate, type)) return candidate;
  }
}

std::string ListSettings(const Key& key) {
  std::string text;
  for (const uikit::KeyValue& value : key.GetValues()) text += value.name + '=' + value.text + '\n';
  for (const std::string& name : key.GetSubkeyNames())
    text += name + '=' + key.GetSubkey(name).Read().value_or("") + "\n{" + ListSettings(key.GetSubkey(name)) +
            "}\n";
  return text;
}

bool IsStep(const char* type) {
  return std::string_view(type) == FLTTYPE_STEP;
}

}  // namespace

Tools ListTools(const char* toolType, const char* valueName, uint32_t value) {
  char **keys = nullptr, **names = nullptr;
  uint32_t count = 0;
  TavFlt_CreateToolListA(GetToolSession(), toolType, valueName, FLTLIST_SORTED | value, &keys, &names,
                         nullptr, &count);
  Tools tools;
  for (uint32_t i = 0; i < count; ++i) tools.push_back({keys[i], names[i]});
  TavFlt_DestroyToolListA(keys, names, nullptr);
  return tools;
}

bool CheckFilterList(const Tools& tools, const char* toolType) {
  return !tools.empty() || ShowErrorAndFail(kError, msg::kCannotLoadFilterList, {toolType});
}

size_t GetFltIndexByName(const std::string& toolKey, const Tools& tools) {
  const auto found =
      std::ranges::find_if(tools, [&](const Tool& tool) { return platform::EqualNoCase(tool.key, toolKey); });
  return found == tools.end() ? 0 : found - tools.begin();
}

std::optional<std::string> GetFilterDescByName(const std::string& toolKey, const char* toolType) {
  char name[FLT_NAME_SIZE];
  if (toolKey.empty() || TavFlt_GetDescriptiveNameA(GetToolSession(), toolType, toolKey.c_str(), name) != 0)
    return std::nullopt;
  return name;
}

std::optional<std::string> GetFilterNameByDesc(const std::string& displayName, const char* toolType) {
  const Tools tools = ListTools(toolType);
  const auto found = std::ranges::find(tools, displayName, &Tool::name);
  return found == tools.end() ? std::nullopt : std::optional(found->key);
}

std::optional<std::string> ReadToolValue(const std::string& toolKey, const char* toolType,
                                         const char* valueName) {
  const std::optional<std::string> own = TypeKey(toolType).GetSubkey(toolKey).Read(valueName);
  return own ? own : TypeKey(toolType).GetSubkey(GetBaseTool(toolKey)).Read(valueName);
}

int32_t ReadToolOption(const std::string& toolKey, const char* toolType, const std::string& options,
                       const char* optionName) {
  const std::optional<Key> tool = OpenTool(toolKey, toolType);
  return flt::FltOptGetInt(flt::OpenOptions(tool ? &*tool : nullptr, options).get(), optionName, 0);
}

std::string GetFilterEditorByName(const std::string& toolKey, const char* type) {
  const std::optional<Key> tool = OpenTool(toolKey, type);
  return tool ? tool->Read("Editor").value_or("") : "";
}

std::string GetFilterPatternByName(const std::string& toolKey, const char* type) {
  char patterns[FLT_NAME_SIZE] = "";
  TavFlt_GetPatternsA(GetToolSession(), type, toolKey.c_str(), patterns);
  return patterns;
}

std::string GetFilterExtension(const std::string& toolKey, const char* type) {
  const std::string patterns = GetFilterPatternByName(toolKey, type);
  const size_t dot = patterns.find('.');
  if (dot == std::string::npos) return {};
  const std::string rest = patterns.substr(dot + 1);
  return platform::ToLower(GetQualifiedExtension(rest.substr(0, rest.find_first_of(", "))));
}

bool HasOptionPages(const std::string& toolKey, const char* toolType) {
  int32_t count = 0;
  TavFlt_OptionDialogPageCountA(GetToolSession(), toolType, toolKey.c_str(), &count);
  return count > 0;
}

bool HasFixedName(const std::string& toolKey, const char* toolType) {
  return TypeKey(toolType).GetSubkey(toolKey).Read("NameIDS").has_value();
}

std::string RemovePassPhrases(const std::string& options) {
  char* copy = nullptr;
  if (options.empty() || TavFlt_StripPassPhrasesA(options.c_str(), &copy) != 0) return {};
  const std::string stripped = copy;
  TavFlt_DestroyOptionStringA(copy);
  return stripped;
}

std::string ComputeTextDigest(const std::string& text) {
  uint8_t digest[SHA256_DIGEST_LENGTH];
  SHA256(reinterpret_cast<const uint8_t*>(text.data()), text.size(), digest);
  std::string hexadecimal;
  for (const uint8_t byte : digest) {
    for (const int digit : {byte >> 4, byte & 15}) hexadecimal += "0123456789abcdef"[digit];
  }
  return hexadecimal;
}

std::string GetBaseTool(const std::string& variantKey) {
  std::string base;
  return flt::IsMainFilter(variantKey, &base) ? variantKey : base;
}

std::string GetSettingsDigest(const std::string& toolKey, const char* toolType) {
  const std::optional<Key> tool = OpenTool(toolKey, toolType);
  if (!tool || flt::IsMainFilter(toolKey) || HasFixedName(toolKey, toolType)) return {};
  // The values of the tool's own key are left out, because they are only its name and the path of its
  // library.
  std::string settings;
  for (const char* part : {"Options", FLTTYPE_CHAIN, FLTTYPE_TRANSFORM})
    settings += ListSettings(tool->GetSubkey(part)) + '\n';
  return ComputeTextDigest(settings);
}

bool IsUniqueName(const std::string& name, const char* toolType) {
  return !GetFilterNameByDesc(name, toolType);
}

std::string GetUniqueNewDescName(const std::string& toolKey, const char* type) {
  const std::string first =
      GetMessageText(msg::kNewNamed, {GetFilterDescByName(GetBaseTool(toolKey), type).value_or(toolKey)});
  std::string name = first;
  for (int n = 1; !IsUniqueName(name, type); ++n) name = first + std::to_string(n);
  return name;
}

std::optional<std::string> CopyTool(const std::string& toolKey, const char* toolType,
                                    const std::string& name) {
  const std::optional<Key> source = OpenTool(toolKey, toolType);
  if (!source) {
    ATMessage(kError, IsStep(toolType) ? msg::kCannotOpenBaseStep : msg::kCannotLoadBaseFilter, {toolKey});
    return std::nullopt;
  }
  const std::string variant = GetUniqueKeyName(toolKey, toolType);
  const Key copy = TypeKey(toolType).GetSubkey(variant);
  if (TavFlt_CopyReg(&*source, &copy) != 0) {
    ATMessage(kError, IsStep(toolType) ? msg::kCannotAddStep : msg::kCannotAddFilter, {name});
    return std::nullopt;
  }
  ChangeTool(variant, toolType, {.name = name});
  return variant;
}

bool ChangeTool(const std::string& toolKey, const char* toolType, const ToolChange& change) {
  if (!OpenTool(toolKey, toolType)) return ShowErrorAndFail(kError, msg::kCannotLoadFilter, {toolKey});
  uikit::KeyBatch batch;
  const Key tool = TypeKey(toolType).GetSubkey(toolKey).InBatch(batch);
  if (change.name) {
    tool.DeleteValue("NameIDS");
    tool.Write("Name", *change.name);
  }
  if (change.patterns) tool.Write("Patterns", *change.patterns);
  if (change.editor) {
    if (change.editor->empty())
      tool.DeleteValue("Editor");
    else
      tool.Write("Editor", *change.editor);
  }
  return batch.Commit() || ShowErrorAndFail(kError, msg::kCannotSetFilterField,
                                            {change.name       ? "Name"
                                             : change.patterns ? "Patterns"
                                                               : "Editor",
                                             toolKey});
}

bool RemoveFilter(const std::string& toolKey, const char* type) {
  uikit::KeyBatch batch;
  const Key tools = TypeKey(type).InBatch(batch);
  for (const std::string& other : tools.GetSubkeyNames()) {
    if (platform::EqualNoCase(other, toolKey) || platform::EqualNoCase(GetBaseTool(other), toolKey))
      tools.Delete(other);
  }
  return batch.Commit() || ShowErrorAndFail(kError, kSettingsNotWritten);
}

std::vector<std::string> GetAttachedTools(const std::string& filterKey, const char* type,
                                          const char* attachedType) {
  char** keys = nullptr;
  uint32_t count = 0;
  TavFlt_CreateAttachedListA(GetToolSession(), type, filterKey.c_str(), attachedType, nullptr, &keys, &count);
  std::vector<std::string> attached(keys, keys + count);
  TavFlt_DestroyToolListA(keys, nullptr, nullptr);
  return attached;
}

bool SetAttachedTools(const std::string& filterKey, const char* type, const char* attachedType,
                      const std::vector<std::string>& attachedKeys) {
  uikit::KeyBatch batch;
  const Key list = TypeKey(type).GetSubkey(filterKey).GetSubkey(attachedType).InBatch(batch);
  for (const std::string& entry : list.GetSubkeyNames()) {
    if (std::ranges::none_of(attachedKeys,
                             [&](const std::string& kept) { return platform::EqualNoCase(kept, entry); }))
      list.Delete(entry);
  }
  for (int position = 0; const std::string& entry : attachedKeys)
    list.GetSubkey(entry).WriteNumber("", position++);
  return batch.Commit() || ShowErrorAndFail(kError, msg::kCannotSetFilterField, {attachedType, filterKey});
}

}  // namespace infobase_builder
