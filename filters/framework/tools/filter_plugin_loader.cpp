#include "filters/framework/tools/filter_plugin_loader.h"

#include <algorithm>

#include "filters/framework/strings.enu.h"
#include "filters/framework/tools/tool_session.h"
#include "platform/dynamic_library_loading.h"
#include "uikit/base/locale_resources.h"

namespace framework {
namespace {

// Loads the library of a tool. An empty path means the framework itself.
void* LoadToolLibrary(ToolSession& tool, const std::string& path) {
  void*& module = tool.modules[path];
  if (!module)
    module = platform::LoadModule(path.empty() ? platform::GetModulePathAt() : flt::FltFullPath(path));
  if (!module) module = platform::LoadModule(std::string(flt::GetPtrToBaseFileName(path)));
  return module;
}

// The names of a tool's library and entry point. A variant ("Base::Variant") uses those of its base tool.
struct EntryPoint {
  std::string library, entryPoint;
};

std::optional<LoadedTool> FindEntryPoint(tagTOOLSESSION* tool, std::string_view type, std::string_view name,
                                         std::string_view procedure, EntryPoint* entryPoint) {
  const flt::Messages messages(tool);
  std::string base;
  flt::IsMainFilter(name, &base);
  const auto baseKey = FindToolKey(tool, type, base), key = FindToolKey(tool, type, name);
  if (!baseKey || !key) {
    messages.FltLogMessage(msg::kToolNotRegistered, {GetTypeName(tool, type), baseKey ? name : base});
    return std::nullopt;
  }
  entryPoint->library = baseKey->Read("DllPath").value_or("");
  entryPoint->entryPoint = std::string(type).append(procedure) + "_" + baseKey->Read("Postfix").value_or("");
  void* module = LoadToolLibrary(GetToolSession(tool), entryPoint->library);
  if (!module) {
    messages.FltLogMessage(msg::kToolLibraryNotFound, {entryPoint->library});
    messages.FltLogMessage(msg::kCannotLoadTool, {GetTypeName(tool, type), name});
    return std::nullopt;
  }
  void* address = platform::FindModuleProcedure(module, entryPoint->entryPoint.c_str());
  if (address)
    messages.FltLogMessage(msg::kToolLoaded, {GetTypeName(tool, type), GetDisplayName(tool, type, name)});
  return LoadedTool{*key, module, address};
}

}  // namespace

std::optional<uikit::Key> FindToolKey(tagTOOLSESSION* tool, std::string_view toolType,
                                      std::string_view toolName) {
  if (toolType.empty() || toolName.empty()) return std::nullopt;
  return tool->tools.GetSubkey(toolType).Open(toolName);
}

std::optional<std::string> ReadToolValue(tagTOOLSESSION* tool, std::string_view toolType,
                                         std::string_view toolName, std::string_view valueName) {
  const auto key = FindToolKey(tool, toolType, toolName);
  std::optional<std::string> text = key ? key->Read(valueName) : std::nullopt;
  // Every key has a default value, but an empty one means that none was set.
  if (valueName.empty() && text == "") text.reset();
  std::string base;
  return text || flt::IsMainFilter(toolName, &base) ? text : ReadToolValue(tool, toolType, base, valueName);
}

std::string GetTypeName(tagTOOLSESSION* tool, std::string_view toolType) {
  constexpr std::pair<std::string_view, uint32_t> kTexts[] = {{FLTTYPE_FROM, msg::kFromFilter},
                                                              {FLTTYPE_TO, msg::kToFilter},
                                                              {FLTTYPE_CHAIN, msg::kChainFilter},
                                                              {FLTTYPE_TRANSFORM, msg::kTransform},
                                                              {FLTTYPE_STEP, msg::kStep}};
  const auto* text = std::ranges::find(kTexts, toolType, &std::pair<std::string_view, uint32_t>::first);
  return text == std::end(kTexts) ? std::string(toolType) : flt::Messages(tool).GetString(text->second);
}

std::string GetDisplayName(tagTOOLSESSION* tool, std::string_view toolType, std::string_view toolName) {
  const auto key = FindToolKey(tool, toolType, toolName);
  if (!key) return std::string(toolName);
  if (const auto number = key->ReadNumber("NameIDS")) {
    if (const char* text = tool->resources->FindString(static_cast<uint32_t>(*number))) return text;
  }
  return flt::ToSingleLine(key->Read("Name").value_or(std::string(toolName)));
}

std::string GetFilePatterns(tagTOOLSESSION* tool, std::string_view toolType, std::string_view toolName) {
  return ReadToolValue(tool, toolType, toolName, "Patterns").value_or("*.*");
}

std::optional<LoadedTool> LoadOptionalProcedure(tagTOOLSESSION* tool, std::string_view toolType,
                                                std::string_view toolName, std::string_view procedureName) {
  EntryPoint entryPoint;
  return FindEntryPoint(tool, toolType, toolName, procedureName, &entryPoint);
}

std::optional<LoadedTool> LoadToolProcedure(tagTOOLSESSION* tool, std::string_view toolType,
                                            std::string_view toolName, std::string_view procedureName) {
  EntryPoint entryPoint;
  std::optional<LoadedTool> loaded = FindEntryPoint(tool, toolType, toolName, procedureName, &entryPoint);
  if (!loaded || loaded->address) return loaded;
  const flt::Messages messages(tool);
  messages.FltLogMessage(msg::kEntryPointNotFound,
                         {entryPoint.entryPoint, entryPoint.library.empty() ? "TAVFLT" : entryPoint.library});
  if (entryPoint.library.empty())
    messages.FltLogMessage(msg::kToolLibraryNotNamed, {GetTypeName(tool, toolType), toolName});
  messages.FltLogMessage(msg::kCannotLoadTool, {GetTypeName(tool, toolType), toolName});
  return std::nullopt;
}

}  // namespace framework

using namespace framework;
using flt::ToStringView;

int32_t TavFlt_LoadToolA(tagTOOLSESSION* tool, const char* type, const char* name, const char* procedure,
                         void** module, void** address, std::optional<uikit::Key>* key) {
  return RunEntryPoint(tool, [&] {
    const auto loaded =
        LoadToolProcedure(tool, ToStringView(type), ToStringView(name), ToStringView(procedure));
    if (!loaded) return TFERR_NO_TOOL;
    if (module) *module = loaded->module;
    if (address) *address = loaded->address;
    if (key) *key = loaded->key;
    return TFERR_OK;
  });
}
