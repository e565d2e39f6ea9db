#include "production/base/tools.h"

#include <algorithm>

#include <openssl/sha.h>

#include "filters/kit/files.h"
#include "filters/kit/options.h"
#include "filters/tavflt.h"
#include "platform/code_page.h"
#include "production/base/paths.h"
#include "production/base/session.h"
#include "production/resources/messages.enu.h"

namespace production {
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
  for (const uikit::KeyValue& value : key.Values()) text += value.name + '=' + value.text + '\n';
  for (const std::string& name : key.Subkeys())
    text += name + '=' + key.GetSubkey(name).Read().value_or("") + "\n{" + ListSettings(key.GetSubkey(name)) +
            "}\n";
  return text;
}

bool IsStep(const char* type) {
  return std::string_view(type) == FLTTYPE_STEP;
}

}  // namespace

Tools ListTools(const char* type, const char* valueName, uint32_t value) {
  char **keys = nullptr, **names = nullptr;
  uint32_t count = 0;
  TavFlt_CreateToolListA(GetToolSession(), type, valueName, FLTLIST_SORTED | value, &keys, &names, nullptr,
                         &count);
  Tools tools;
  for (uint32_t i = 0; i < count; ++i) tools.push_back({keys[i], names[i]});
  TavFlt_DestroyToolListA(keys, names, nullptr);
  return tools;
}

bool CheckFilterList(const Tools& tools, const char* type) {
  return !tools.empty() || ShowErrorAndFail(kError, msg::kCannotLoadFilterList, {type});
}

size_t GetFltIndexByName(const std::string& key, const Tools& tools) {
  const auto found =
      std::ranges::find_if(tools, [&](const Tool& tool) { return platform::EqualNoCase(tool.key, key); });
  return found == tools.end() ? 0 : found - tools.begin();
}

std::optional<std::string> GetFilterDescByName(const std::string& key, const char* type) {
  char name[FLT_NAME_SIZE];
  if (key.empty() || TavFlt_GetDescriptiveNameA(GetToolSession(), type, key.c_str(), name) != 0)
    return std::nullopt;
  return name;
}

std::optional<std::string> GetFilterNameByDesc(const std::string& name, const char* type) {
  const Tools tools = ListTools(type);
  const auto found = std::ranges::find(tools, name, &Tool::name);
  return found == tools.end() ? std::nullopt : std::optional(found->key);
}

std::optional<std::string> ReadToolValue(const std::string& key, const char* type, const char* valueName) {
  const std::optional<std::string> own = TypeKey(type).GetSubkey(key).Read(valueName);
  return own ? own : TypeKey(type).GetSubkey(GetBaseTool(key)).Read(valueName);
}

int32_t ReadToolOption(const std::string& key, const char* type, const std::string& options,
                       const char* optionName) {
  const std::optional<Key> tool = OpenTool(key, type);
  return flt::FltOptGetInt(flt::OpenOptions(tool ? &*tool : nullptr, options).get(), optionName, 0);
}

std::string GetFilterEditorByName(const std::string& key, const char* type) {
  const std::optional<Key> tool = OpenTool(key, type);
  return tool ? tool->Read("Editor").value_or("") : "";
}

std::string GetFilterPatternByName(const std::string& key, const char* type) {
  char patterns[FLT_NAME_SIZE] = "";
  TavFlt_GetPatternsA(GetToolSession(), type, key.c_str(), patterns);
  return patterns;
}

std::string GetFilterExtension(const std::string& key, const char* type) {
  const std::string patterns = GetFilterPatternByName(key, type);
  const size_t dot = patterns.find('.');
  if (dot == std::string::npos) return {};
  const std::string rest = patterns.substr(dot + 1);
  return platform::ToLower(GetQualifiedExtension(rest.substr(0, rest.find_first_of(", "))));
}

bool HasOptionPages(const std::string& key, const char* type) {
  int32_t count = 0;
  TavFlt_OptionDialogPageCountA(GetToolSession(), type, key.c_str(), &count);
  return count > 0;
}

bool HasFixedName(const std::string& key, const char* type) {
  return TypeKey(type).GetSubkey(key).Read("NameIDS").has_value();
}

std::string RemovePassPhrases(const std::string& options) {
  char* copy = nullptr;
  if (options.empty() || TavFlt_StripPassPhrasesA(options.c_str(), &copy) != 0) return {};
  const std::string stripped = copy;
  TavFlt_DestroyOptionStringA(copy);
  return stripped;
}

std::string GetDigest(const std::string& text) {
  uint8_t digest[SHA256_DIGEST_LENGTH];
  SHA256(reinterpret_cast<const uint8_t*>(text.data()), text.size(), digest);
  std::string hexadecimal;
  for (const uint8_t byte : digest) {
    for (const int digit : {byte >> 4, byte & 15}) hexadecimal += "0123456789abcdef"[digit];
  }
  return hexadecimal;
}

std::string GetBaseTool(const std::string& key) {
  std::string base;
  return flt::IsMainFilter(key, &base) ? key : base;
}

std::string GetSettingsDigest(const std::string& key, const char* type) {
  const std::optional<Key> tool = OpenTool(key, type);
  if (!tool || flt::IsMainFilter(key) || HasFixedName(key, type)) return {};
  // The values of the tool's own key are left out, because they are only its name and the path of its
  // library.
  std::string settings;
  for (const char* part : {"Options", FLTTYPE_CHAIN, FLTTYPE_TRANSFORM})
    settings += ListSettings(tool->GetSubkey(part)) + '\n';
  return GetDigest(settings);
}

bool IsUniqueName(const std::string& name, const char* type) {
  return !GetFilterNameByDesc(name, type);
}

std::string GetUniqueNewDescName(const std::string& key, const char* type) {
  const std::string first =
      GetMessageText(msg::kNewNamed, {GetFilterDescByName(GetBaseTool(key), type).value_or(key)});
  std::string name = first;
  for (int n = 1; !IsUniqueName(name, type); ++n) name = first + std::to_string(n);
  return name;
}

std::optional<std::string> CopyTool(const std::string& key, const char* type, const std::string& name) {
  const std::optional<Key> source = OpenTool(key, type);
  if (!source) {
    ATMessage(kError, IsStep(type) ? msg::kCannotOpenBaseStep : msg::kCannotLoadBaseFilter, {key});
    return std::nullopt;
  }
  const std::string variant = GetUniqueKeyName(key, type);
  const Key copy = TypeKey(type).GetSubkey(variant);
  if (TavFlt_CopyReg(&*source, &copy) != 0) {
    ATMessage(kError, IsStep(type) ? msg::kCannotAddStep : msg::kCannotAddFilter, {name});
    return std::nullopt;
  }
  ChangeTool(variant, type, {.name = name});
  return variant;
}

bool ChangeTool(const std::string& key, const char* type, const ToolChange& change) {
  if (!OpenTool(key, type)) return ShowErrorAndFail(kError, msg::kCannotLoadFilter, {key});
  uikit::KeyBatch batch;
  const Key tool = TypeKey(type).GetSubkey(key).InBatch(batch);
  if (change.name) {
    tool.DeleteValue("NameIDS");
    tool.Write("Name", *change.name);
  }
  if (change.patterns) tool.Write("Patterns", *change.patterns);
  if (change.editor)
    change.editor->empty() ? tool.DeleteValue("Editor") : tool.Write("Editor", *change.editor);
  return batch.Commit() || ShowErrorAndFail(kError, msg::kCannotSetFilterField,
                                            {change.name       ? "Name"
                                             : change.patterns ? "Patterns"
                                                               : "Editor",
                                             key});
}

bool RemoveFilter(const std::string& key, const char* type) {
  uikit::KeyBatch batch;
  const Key tools = TypeKey(type).InBatch(batch);
  for (const std::string& other : tools.Subkeys()) {
    if (platform::EqualNoCase(other, key) || platform::EqualNoCase(GetBaseTool(other), key))
      tools.Delete(other);
  }
  return batch.Commit() || ShowErrorAndFail(kError, kSettingsNotWritten);
}

std::vector<std::string> GetAttachedTools(const std::string& key, const char* type, const char* kind) {
  char** keys = nullptr;
  uint32_t count = 0;
  TavFlt_CreateAttachedListA(GetToolSession(), type, key.c_str(), kind, nullptr, &keys, &count);
  std::vector<std::string> attached(keys, keys + count);
  TavFlt_DestroyToolListA(keys, nullptr, nullptr);
  return attached;
}

bool SetAttachedTools(const std::string& key, const char* type, const char* kind,
                      const std::vector<std::string>& keys) {
  uikit::KeyBatch batch;
  const Key list = TypeKey(type).GetSubkey(key).GetSubkey(kind).InBatch(batch);
  for (const std::string& entry : list.Subkeys()) {
    if (std::ranges::none_of(keys,
                             [&](const std::string& kept) { return platform::EqualNoCase(kept, entry); }))
      list.Delete(entry);
  }
  for (int position = 0; const std::string& entry : keys) list.GetSubkey(entry).WriteNumber("", position++);
  return batch.Commit() || ShowErrorAndFail(kError, msg::kCannotSetFilterField, {kind, key});
}

}  // namespace production
