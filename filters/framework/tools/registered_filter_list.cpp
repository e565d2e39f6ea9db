// Functions that give programs information about the registered tools.
#include <algorithm>
#include <cstdlib>
#include <tuple>

#include "filters/framework/strings.enu.h"
#include "filters/framework/tools/attached_filter_settings.h"
#include "filters/framework/tools/filter_plugin_loader.h"
#include "filters/framework/tools/tool_session.h"
#include "filters/kit/character_and_paragraph_formats.h"
#include "platform/code_page.h"

using namespace framework;
using flt::ToStringView;

namespace framework {
namespace {

struct ListedTool {
  std::string key, name, patterns;
  std::optional<std::string> sortKey;

  auto Order() const {
    return std::tuple(!sortKey, platform::ToLower(sortKey.value_or("")), platform::ToLower(name));
  }
};

std::vector<ListedTool> ListTools(tagTOOLSESSION* tool, const char* type, std::string_view valueName,
                                  uint32_t selector) {
  std::vector<ListedTool> tools;
  const uikit::Key all = tool->tools.GetSubkey(type);
  for (const std::string& name : all.GetSubkeyNames()) {
    if (all.GetSubkey(name).Read("Hidden")) continue;
    if (!valueName.empty()) {
      const auto value = ReadToolValue(tool, type, name, valueName);
      std::string base;
      const bool lacksBase = !value && !flt::IsMainFilter(name, &base) && !FindToolKey(tool, type, base);
      if (!lacksBase && flt::ParseLeadingNumber(value.value_or("")) != (selector & FLTLIST_VALUE)) continue;
    }
    tools.push_back({name, GetDisplayName(tool, type, name), GetFilePatterns(tool, type, name),
                     ReadToolValue(tool, type, name, "")});
  }
  if (selector & FLTLIST_SORTED) std::ranges::stable_sort(tools, {}, &ListedTool::Order);
  if (selector & FLTLIST_AUTO_DETECT)
    tools.insert(tools.begin(), {"", flt::Messages(tool).GetString(msg::kAutoDetection), "*.*"});
  return tools;
}

// Returns an array of strings that ends with null. The pointers and the strings are in a single memory block.
// So the caller can reorder the pointers, and release everything with a single free().
template <typename Entry>
char** MakeArray(const std::vector<Entry>& entries, std::string Entry::*member) {
  std::string bytes((entries.size() + 1) * sizeof(char*), '\0');
  std::vector<size_t> starts;
  for (const Entry& entry : entries) {
    starts.push_back(bytes.size());
    bytes += entry.*member + '\0';
  }
  char* block = Duplicate(bytes);
  auto** array = reinterpret_cast<char**>(block);
  for (size_t i = 0; i < starts.size(); ++i) array[i] = block + starts[i];
  return array;
}

char* MakeFilterText(const std::vector<ListedTool>& tools) {
  std::string text;
  for (const ListedTool& tool : tools)
    text += tool.name + " (" + tool.patterns + ")" + '\0' + tool.patterns + '\0';
  return Duplicate(text + '\0');
}

}  // namespace
}  // namespace framework

int32_t TavFlt_CreateToolListA(tagTOOLSESSION* tool, const char* type, const char* valueName,
                               uint32_t selector, char*** keys, char*** names, char** filterText,
                               uint32_t* count) {
  if (keys) *keys = nullptr;
  if (names) *names = nullptr;
  if (filterText) *filterText = nullptr;
  if (count) *count = 0;
  return RunEntryPoint(tool, [&] {
    if (ToStringView(type).empty() || !tool->tools.Open(type)) {
      flt::Messages(tool).FltLogMessage(msg::kNoToolsOfType, {GetTypeName(tool, ToStringView(type))});
      return TFERR_NO_TOOL;
    }
    const std::vector<ListedTool> tools = ListTools(tool, type, ToStringView(valueName), selector);
    if (keys) *keys = MakeArray(tools, &ListedTool::key);
    if (names) *names = MakeArray(tools, &ListedTool::name);
    if (filterText) *filterText = MakeFilterText(tools);
    if (count) *count = static_cast<uint32_t>(tools.size());
    return TFERR_OK;
  });
}

int32_t TavFlt_CreateAttachedListA(tagTOOLSESSION* tool, const char* type, const char* name,
                                   const char* section, const char* options, char*** keys, uint32_t* count) {
  if (!section || !keys) return TFERR_PARAMETER;
  return RunEntryPoint(tool, [&] {
    const auto key = FindToolKey(tool, ToStringView(type), ToStringView(name));
    const std::vector<AttachedTool> entries =
        ListAttachedTools(tool, section, key ? &*key : nullptr, ToStringView(options));
    *keys = MakeArray(entries, &AttachedTool::name);
    if (count) *count = static_cast<uint32_t>(entries.size());
    return 0;
  });
}

void TavFlt_DestroyToolListA(char** keys, char** names, char* filterText) {
  free(keys);
  free(names);
  free(filterText);
}

void TavFlt_DestroyFilterList(char** keys, char* filterText) {
  TavFlt_DestroyToolListA(keys, nullptr, filterText);
}

int32_t TavFlt_IsFilterInList(const char* name, const char* const* names) {
  for (; name && names && *names; ++names) {
    if (platform::EqualNoCase(name, *names)) return 1;
  }
  return 0;
}

int32_t TavFlt_GetDescriptiveNameA(tagTOOLSESSION* tool, const char* type, const char* name,
                                   char* displayName) {
  if (!displayName) return TFERR_PARAMETER;
  return RunEntryPoint(tool, [&] {
    flt::FltStrNCopy(displayName, GetDisplayName(tool, ToStringView(type), ToStringView(name)),
                     FLT_NAME_SIZE);
    return FindToolKey(tool, ToStringView(type), ToStringView(name)) ? TFERR_OK : TFERR_GENERAL;
  });
}

int32_t TavFlt_GetPatternsA(tagTOOLSESSION* tool, const char* type, const char* name, char* patterns) {
  if (!patterns) return TFERR_PARAMETER;
  return RunEntryPoint(tool, [&] {
    flt::FltStrNCopy(patterns, GetFilePatterns(tool, ToStringView(type), ToStringView(name)), FLT_NAME_SIZE);
    return FindToolKey(tool, ToStringView(type), ToStringView(name)) ? TFERR_OK : TFERR_NOT_FOUND;
  });
}
