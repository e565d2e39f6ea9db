// The table INFO_TABLE contains the module's name, its locale (32 bits), its code page (16 bits) and the name
// of the chained module, which provides everything that is missing in this one. Both names end with a NUL.
#include "language/language_module.h"

#include <new>

#include "common/locale.h"
#include "common/registry_options.h"
#include "language/enu/strings.h"
#include "language/language_table_reading.h"
#include "platform/dynamic_library_loading.h"
#include "platform/embedded_resource.h"
#include "platform/path.h"

// Finds tables and texts that are built into this module.
extern "C" __attribute__((visibility("default"))) const uint8_t* Module_FindResource(const char* name,
                                                                                     uint32_t number,
                                                                                     size_t* size);

namespace language {

namespace {

// Controls the life of a language module: it reads the module's identity, loads the chained
// module, builds the language rules and publishes them through an atomic pointer. Starts and
// references to the chained module are counted separately, each under its own mutex. Start and
// Stop take the start mutex first and the chain mutex inside it, so code that holds the chain
// mutex must not call them. Resources come from this module first, then from the chained one.
constexpr char kModulesPath[] = "Software\\Brixa\\4\\Server\\LanguageModules";
constexpr char kReconcilePath[] = "Software\\Brixa\\4\\Server\\ReconcileModules";
constexpr size_t kMaxName = 256, kMaxChainedName = 255;
constexpr uint32_t kCannotStart = 8213;

// Returns null data if the resource or the function is missing. An empty resource that exists
// keeps its pointer, so callers test `data()` to tell the two apart.
common::Bytes FindIn(platform::FindResourceProc find, const char* name, uint32_t number) {
  size_t size = 0;
  const uint8_t* bytes = find ? find(name, number, &size) : nullptr;
  return {bytes, bytes ? size : 0};
}

ModuleInfo ReadInfo() {
  ModuleInfo info;
  try {
    common::ByteReader reader(FindIn(Module_FindResource, "INFO_TABLE", 0));
    std::string name = ReadText(reader, kMaxName);
    info.localeId = reader.ReadU32();
    info.codePage = reader.ReadU16();
    info.chainedModule = ReadText(reader, kMaxChainedName);
    info.name = std::move(name);
  } catch (const common::DamagedBytes&) {
    // Discards fields that were already read. The name is then empty, which makes Start fail.
    return {};
  }
  return info;
}

}  // namespace

// Never destroyed, because other threads may still call the module while the process exits.
LanguageModule& LanguageModule::Get() {
  static LanguageModule* const module = new LanguageModule;
  return *module;
}

const ModuleInfo& LanguageModule::GetInfo() {
  // ReadInfo searches only this module. FindResource would lock `chainMutex_`, which
  // AcquireChainedModule already holds when it calls GetInfo, and it could return the chained
  // module's identity.
  static const ModuleInfo* const info = new ModuleInfo(ReadInfo());
  return *info;
}

int32_t LanguageModule::Start(std::string* errorText) {
  const std::lock_guard lock(startMutex_);
  if (startCount_ > 0) {
    ++startCount_;
    return NL_OK;
  }
  auto fail = [&](int32_t code, uint32_t text) {
    *errorText = GetText(text);
    return code;
  };
  if (GetInfo().name.empty()) return fail(NL_NOT_FOUND, kCannotStart);
  // The message must be in this module itself, because the chained one isn't available.
  if (!AcquireChainedModule()) return fail(NL_NOT_FOUND, kNoChainedModule);

  int32_t result = NL_OK;
  try {
    loaded_ = std::make_unique<const LanguageRules>([this](const char* name) { return FindResource(name); });
    // Published only when complete. The release order pairs with the acquire load in
    // GetLanguageRules, so other threads see finished tables.
    language_.store(loaded_.get(), std::memory_order_release);
    startCount_ = 1;
    return NL_OK;
  } catch (const std::bad_alloc&) {
    result = fail(NL_OUT_OF_MEMORY, kCannotStart);
  } catch (const common::DamagedBytes&) {
    result =
        fail(NL_NOT_FOUND, FindResource("DEFAULT_GOWORDS").empty() ? msg::kMissingGoWords : kCannotStart);
  }
  // Comes after `fail`, because the message may be in the chained module. `startCount_` is still
  // 0, so a later Start tries again.
  ReleaseChainedModule();
  return result;
}

void LanguageModule::Stop() {
  const std::lock_guard lock(startMutex_);
  // With two starts, the first Stop only lowers the count to 1, and the second one continues. A
  // surplus Stop has no effect.
  if (startCount_ == 0 || --startCount_ > 0) return;
  // The pointer must change before the rules are deleted. The chained module goes last, in the
  // reverse order of Start.
  language_.store(&emptyLanguage_, std::memory_order_release);
  loaded_.reset();
  ReleaseChainedModule();
}

bool LanguageModule::AcquireChainedModule() {
  const std::lock_guard lock(chainMutex_);
  if (chainReferences_ == 0 && !GetInfo().chainedModule.empty()) {
    chainedModule_ = LoadChainedModule();
    if (!chainedModule_) return false;
  }
  // Also counted if there is no chained module, so that every successful call can be paired with a
  // release.
  ++chainReferences_;
  return true;
}

void LanguageModule::ReleaseChainedModule() {
  const std::lock_guard lock(chainMutex_);
  // The count is unsigned, so a release without a matching acquire would wrap around.
  if (--chainReferences_ > 0) return;
  platform::FreeModule(chainedModule_);
  chainedModule_ = nullptr;
}

// Loads the chained module from the file that is registered under its name in the settings. Returns null if
// there is no such file, or if the file isn't a module with this name.
void* LanguageModule::LoadChainedModule() {
  const std::string& name = GetInfo().chainedModule;
  // An entry for the whole machine takes precedence over the user's own.
  auto file = common::ReadOption(common::kMachineRoot, kModulesPath, name);
  if (!file) file = common::ReadOption(common::kUserRoot, kModulesPath, name);
  if (!file) return nullptr;
  void* module =
      platform::LoadModule(platform::GetFileName(*file), reinterpret_cast<const void*>(&Module_FindResource));
  if (!module) return nullptr;

  // Stays empty if the module doesn't export the function, so the comparison below fails and the
  // module is unloaded.
  char found[kMaxName + 1] = "";
  const auto getInfo =
      reinterpret_cast<NL_GetModuleInfo_Func*>(platform::FindModuleProcedure(module, "NL_GetModuleInfo"));
  if (getInfo) getInfo(found, sizeof(found), nullptr, nullptr);
  if (name == found) return module;
  platform::FreeModule(module);
  return nullptr;
}

common::Bytes LanguageModule::FindResource(const char* name, uint32_t number) {
  if (const common::Bytes own = FindIn(Module_FindResource, name, number); own.data()) return own;
  // Prevents the chained module from being unloaded during the search. Callers must hold a
  // reference to it while they use the result.
  const std::lock_guard lock(chainMutex_);
  if (!chainedModule_) return {};
  const void* find = platform::FindModuleProcedure(chainedModule_, platform::kFindResource);
  return FindIn(reinterpret_cast<platform::FindResourceProc>(const_cast<void*>(find)), name, number);
}

std::string LanguageModule::GetText(uint32_t id, std::initializer_list<common::Insert> inserts) {
  // Messages have a number but no name.
  const common::Bytes text = FindResource(nullptr, id);
  if (!text.data()) return "Error string with Id " + std::to_string(id) + " could not be loaded.";
  const std::string_view format(reinterpret_cast<const char*>(text.data()), text.size());
  return common::FormatText(format, {inserts.begin(), inserts.size()});
}

bool LanguageModule::Register() {
  const std::string path = platform::GetModulePathAt(reinterpret_cast<const void*>(&Module_FindResource));
  const std::string file = std::string(platform::FindPathComponents(path).name) + ".dll";
  const std::vector<common::Option> options = {
      {kModulesPath, GetInfo().name, file},
      {kReconcilePath, common::GetLocaleCode(GetInfo().localeId), file},
  };
  // The user's settings are written only if writing those of the machine fails.
  return common::WriteOptions(common::kMachineRoot, options) ||
         common::WriteOptions(common::kUserRoot, options);
}

}  // namespace language
