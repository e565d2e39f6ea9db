// Registers tools in the settings. Each tool has the key Type\Name under the key for all tools:
//
//   default value          sort key for lists of tools
//   Name, NameIDS          display name, and its string ID
//   DllPath, Postfix       library (none: the framework), and the end of the names of its entry points
//   Patterns, PatternsIDS  patterns for file names, and their string ID
//   Options\               options
//   ChainFlt\, Transform\  attached tools, each with its position as the default value
//
// For each library, the key "AutoRegister" contains the modification time of its file when it was last
// registered. The key's default value is the time of the last registration. `RestoreRemovedTools` stores a
// copy of this time in the user's settings. As long as both times are equal, it does nothing.
#include <fnmatch.h>
#include <sys/stat.h>

#include <chrono>
#include <ctime>
#include <filesystem>
#include <set>
#include <utility>

#include "common/registry_options.h"
#include "filters/framework/tools/filter_plugin_loader.h"
#include "filters/framework/tools/tool_session.h"
#include "filters/kit/character_and_paragraph_formats.h"
#include "filters/kit/exported_functions.h"
#include "filters/kit/option_string.h"
#include "platform/dynamic_library_loading.h"
#include "platform/path.h"
#include "platform/user_and_machine_settings.h"

using namespace framework;
using flt::ToStringView;
using uikit::Key;

namespace framework {
namespace {

constexpr char kRegisterProcedure[] = "BrixaTools_RegisterA";
constexpr std::string_view kFileTimes = "AutoRegister";

// Writes options under a tool's key. Options that exist in the user's settings are not overwritten, because
// the user may have chosen them.
void WriteBlock(const Key& tool, const std::string& name, const flt::OptionBlock& block) {
  const Key key = tool.GetSubkey(name);
  const bool mayBeChosen = name == flt::kOptionsBlock && key.GetRoot() != uikit::KeyRoot::kMachine;
  const auto known = flt::MakeKeyOptionReader(Key(uikit::KeyRoot::kUser, key.GetPath()));
  const auto writer = flt::MakeKeyOptionWriter(key);
  for (const flt::OptionSection& section : block.sections) {
    writer->BeginSection(section.name, false);
    for (const flt::OptionEntry& entry : section.entries) {
      if (!mayBeChosen || !known->Read(section.name, entry.name)) writer->WriteEntry(entry.name, entry.text);
    }
  }
}

void WriteOptionString(const Key& tool, std::string_view options) {
  for (const flt::OptionBlock& block : flt::ParseOptionString(options)) WriteBlock(tool, block.name, block);
}

void WriteText(tagTOOLSESSION* tool, const Key& key, const std::string& name, const flt::TextOrNumber& text) {
  if (text.number) key.WriteNumber(name + "IDS", text.number);
  const std::string_view value =
      text.number ? flt::Messages(tool).GetString(text.number) : ToStringView(text.text);
  if (!value.empty()) key.Write(name, value);
}

void RegisterTool(tagTOOLSESSION* tool, const std::string& library, const tagFLTREGISTERTOOL& entry) {
  if (ToStringView(entry.type).empty() || ToStringView(entry.name).empty()) return;
  const std::optional<Key> key = tool->tools.GetSubkey(entry.type).Create(entry.name);
  if (!key) return;
  WriteText(tool, *key, "Name", entry.displayName);
  WriteText(tool, *key, "Patterns", entry.patterns);
  if (flt::IsMainFilter(entry.name)) {
    if (!library.empty() && !platform::ArePathsEquivalent(library, platform::GetModulePathAt())) {
      key->Write("DllPath", flt::GetPtrToBaseFileName(library));
    }
    if (!entry.postfix || *entry.postfix) key->Write("Postfix", entry.postfix ? entry.postfix : entry.name);
  }
  // Write the general defaults first, so that the tool's own options can replace them.
  WriteOptionString(*key, ToStringView(entry.moreOptions));
  const std::string options(ToStringView(entry.options));
  if (options.starts_with('{')) {
    WriteOptionString(*key, options);
  } else if (const auto block = options.empty() ? std::nullopt : flt::ParseINI(options)) {
    WriteBlock(*key, std::string(flt::kOptionsBlock), *block);
  }
}

// Runs `work`, and saves everything that it writes under the session's key in a single step. The changes are
// saved in the system-wide settings or, if that isn't possible, in the user's settings.
template <typename Work>
int32_t RunInBatch(ToolSession& tool, Work work) {
  const Key originalKey = tool.tools;
  int32_t result = 0;
  const auto runAndCommit = [&](uikit::KeyRoot root) {
    uikit::KeyBatch batch;
    tool.tools = Key(root, originalKey.GetPath()).InBatch(batch);
    tool.isRegistering = true;
    result = flt::CatchExceptions(&tool, work);
    tool.isRegistering = false;
    tool.tools = originalKey;
    return batch.Commit();
  };
  using enum uikit::KeyRoot;
  return runAndCommit(originalKey.GetRoot() == kBoth ? kMachine : originalKey.GetRoot()) ||
                 runAndCommit(kUser)
             ? result
             : TFERR_GENERAL;
}

std::string GetFileTime(const std::string& path) {
  struct stat status;
  tm time;
  if (stat(path.c_str(), &status) != 0 || !gmtime_r(&status.st_mtime, &time)) return "";
  return common::FormatPrintf("%u-%u-%u %u:%u:%u", {time.tm_mon + 1, time.tm_mday, time.tm_year + 1900,
                                                    time.tm_hour, time.tm_min, time.tm_sec});
}

int32_t RegisterLibrary(ToolSession& tool, void* window, const std::string& path) {
  const std::unique_ptr<void, void (*)(void*)> module(platform::LoadModule(path), platform::FreeModule);
  // The library may have failed to load only because it needs another library that isn't installed yet.
  // Therefore, don't store the modification time of its file, so that the next run tries to register it
  // again.
  if (!module) return TFERR_NO_LIBRARY;
  return RunInBatch(tool, [&]() -> int32_t {
    tool.tools.GetSubkey(kFileTimes).Write(path, GetFileTime(path));
    tool.tools.GetSubkey(kFileTimes)
        .Write("", std::to_string(std::chrono::system_clock::now().time_since_epoch().count()));
    auto* registerTools = reinterpret_cast<FLTREGISTERTOOLSPROC>(
        platform::FindModuleProcedure(module.get(), kRegisterProcedure));
    return registerTools ? registerTools(&tool, window, path.c_str(), TavFlt_RegisterToolsA)
                         : TFERR_NO_LIBRARY;
  });
}

// A user can remove tools that belong to the installation. After the next installation, this function makes
// them available again.
void RestoreRemovedTools(const ToolSession& tool) {
  using platform::SettingsRoot;
  const std::string times = tool.tools.GetSubkey(kFileTimes).GetPath();
  const std::string installed = Key(uikit::KeyRoot::kMachine, times).Read().value_or("");
  const Key known(uikit::KeyRoot::kUser, times);
  if (tool.tools.GetRoot() != uikit::KeyRoot::kBoth || installed.empty() || known.Read() == installed) return;
  std::vector<platform::SettingsChange> changes;
  for (const char* type : {FLTTYPE_FROM, FLTTYPE_TO, FLTTYPE_CHAIN, FLTTYPE_TRANSFORM, FLTTYPE_STEP}) {
    platform::SettingsKey mark = common::MakeOptionKey(tool.tools.GetSubkey(type).GetPath());
    mark.emplace_back();
    for (const auto& [name, text] :
         platform::ListSettings(SettingsRoot::kUser, {mark.begin(), mark.end() - 1})) {
      mark.back() = name;
      if (name.starts_with(common::kDeletedPrefix)) changes.push_back({mark, std::nullopt});
    }
  }
  if (platform::ChangeSettings(SettingsRoot::kUser, changes)) known.Write("", installed);
}

std::set<std::string> FindLibraries(const std::string& pattern) {
  const std::string names = platform::MakeModuleFileName(platform::GetFileName(pattern));
  const std::string folder = platform::ToNativePath(flt::GivePathNewName(pattern, ""));
  std::set<std::string> paths;
  std::error_code ignored;
  for (const auto& file : std::filesystem::directory_iterator(folder.empty() ? "." : folder, ignored)) {
    if (fnmatch(names.c_str(), file.path().filename().c_str(), FNM_NOESCAPE) == 0) paths.insert(file.path());
  }
  return paths;
}

// Runs `work` in the given session, or in a temporary one if `tool` is null.
template <typename Work>
int32_t RunInSession(tagTOOLSESSION* tool, Work work) {
  tagTOOLSESSION* own = nullptr;
  if (const int32_t result = tool ? 0 : TavFlt_BeginToolSession(nullptr, nullptr, 0, &own)) return result;
  const int32_t result =
      flt::CatchExceptions(nullptr, [&] { return work(GetToolSession(tool ? tool : own)); });
  TavFlt_EndToolSession(own);
  return result;
}

void CopyKey(const Key& source, const Key& destination) {
  destination.Create();
  if (const std::string text = source.Read().value_or(""); !text.empty()) destination.Write("", text);
  for (const uikit::KeyValue& value : source.GetValues()) destination.Write(value.name, value.text);
  for (const std::string& name : source.GetSubkeyNames())
    CopyKey(source.GetSubkey(name), destination.GetSubkey(name));
}

Key GetKey(tagTOOLSESSION* tool, const char* type, const char* name) {
  const Key key = tool->tools.GetSubkey(ToStringView(type));
  return ToStringView(name).empty() ? key : key.GetSubkey(name);
}

}  // namespace
}  // namespace framework

int32_t TavFlt_RegisterToolsA(tagTOOLSESSION* tool, void*, const char* library, uint32_t, uint32_t count,
                              const tagFLTREGISTERTOOL* tools) {
  return RunEntryPoint(tool, [&] {
    const std::string path(ToStringView(library));
    const std::span entries(tools, tools ? count : 0);
    const auto registerAll = [&] {
      for (const tagFLTREGISTERTOOL& entry : entries) RegisterTool(tool, path, entry);
      return 0;
    };
    if (GetToolSession(tool).isRegistering) return registerAll();
    const int32_t result = RunInBatch(GetToolSession(tool), registerAll);
    // If the user has deleted a tool before, a mark in the user's settings hides the entry that has just been
    // added to the system-wide settings. Register the tool in the user's settings, too.
    for (const tagFLTREGISTERTOOL& entry : entries) {
      if (!FindToolKey(tool, ToStringView(entry.type), ToStringView(entry.name)))
        RegisterTool(tool, path, entry);
    }
    return result;
  });
}

void TavFlt_AutoRegisterToolsA(tagTOOLSESSION* tool, void* window, const char* pattern) {
  RunInSession(tool, [&](ToolSession& session) {
    for (const std::string& path : FindLibraries(pattern ? pattern : flt::FltFullPath("*.dll"))) {
      // Check the exports before loading the library, because a library without tools could load the whole
      // user interface toolkit.
      if (session.tools.GetSubkey(kFileTimes).Read(path) != GetFileTime(path) &&
          platform::FileExports(path, kRegisterProcedure)) {
        RegisterLibrary(session, window, path);
      }
    }
    RestoreRemovedTools(session);
    return 0;
  });
}

void TavFlt_AutoRegisterFilterDlls() {
  TavFlt_AutoRegisterToolsA(nullptr, nullptr, nullptr);
}

int32_t TavFlt_RegisterLibraryA(const char* library) {
  if (!library) return TFERR_PARAMETER;
  return RunInSession(nullptr,
                      [&](ToolSession& session) { return RegisterLibrary(session, nullptr, library); });
}

int32_t TavFlt_UnRegisterToolA(tagTOOLSESSION* tool, const char* type, const char* name) {
  if (ToStringView(type).empty() || ToStringView(name).find_first_not_of('\\') == std::string_view::npos)
    return TFERR_PARAMETER;
  return RunEntryPoint(tool, [&] {
    if (!FindToolKey(tool, type, name)) return TFERR_NO_TOOL;
    return tool->tools.GetSubkey(type).Delete(name) ? TFERR_OK : TFERR_GENERAL;
  });
}

int32_t TavFlt_RegOpenKeyA(tagTOOLSESSION* tool, const char* type, const char* name,
                           std::optional<Key>* key) {
  if (!key) return TFERR_PARAMETER;
  return RunEntryPoint(tool, [&] {
    const Key found = GetKey(tool, type, name);
    *key = found.Exists() ? std::optional(found) : std::nullopt;
    return *key ? TFERR_OK : TFERR_NOT_FOUND;
  });
}

int32_t TavFlt_RegCreateKeyA(tagTOOLSESSION* tool, const char* type, const char* name,
                             std::optional<Key>* key) {
  if (!key) return TFERR_PARAMETER;
  return RunEntryPoint(tool,
                       [&] { return (*key = GetKey(tool, type, name).Create()) ? TFERR_OK : TFERR_GENERAL; });
}

int32_t TavFlt_CopyReg(const Key* source, const Key* destination) {
  if (!source || !destination) return TFERR_PARAMETER;
  return flt::CatchExceptions(nullptr, [&] {
    // The new entries are collected in a batch, so they aren't visible while `source` is read. Otherwise,
    // copying a key into one of its own subkeys would never end.
    uikit::KeyBatch batch;
    CopyKey(*source, destination->InBatch(batch));
    return batch.Commit() ? TFERR_OK : TFERR_GENERAL;
  });
}

int32_t TavFlt_CreateFilterList(const char* type, char*** keys, char** filterText, uint32_t* count) {
  return RunInSession(nullptr, [&](ToolSession& tool) {
    return TavFlt_CreateToolListA(&tool, type, nullptr, 0, keys, nullptr, filterText, count);
  });
}

int32_t TavFlt_RemapV31FilterA(tagTOOLSESSION* tool, const char* remapType, const char* library,
                               const char* settingsFile, char* name) {
  if (!library || !name) return TFERR_PARAMETER;
  *name = 0;
  return RunEntryPoint(tool, [&] {
    std::string found;
    if (const auto key = FindToolKey(tool, ToStringView(remapType), flt::GetPtrToBaseFileName(library))) {
      found = key->Read(flt::GetPtrToBaseFileName(ToStringView(settingsFile))).value_or("");
      if (found.empty()) found = key->Read().value_or("");
    }
    if (found.empty() && FindToolKey(tool, FLTTYPE_FROM, library)) found = flt::ToSingleLine(library);
    flt::FltStrNCopy(name, found, FLT_NAME_SIZE);
    return found.empty() ? TFERR_NO_TOOL : TFERR_OK;
  });
}
