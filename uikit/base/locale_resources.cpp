#include "uikit/base/locale_resources.h"

#include <filesystem>
#include <map>
#include <mutex>
#include <set>

#include "common/locale.h"
#include "platform/dynamic_library_loading.h"
#include "platform/embedded_resource.h"
#include "platform/error_text.h"
#include "platform/file.h"
#include "platform/path.h"
#include "uikit/base/key.h"

namespace uikit {
namespace {

constexpr char kFallbackText[] = "Insufficient system resources.";
constexpr size_t kCodeLength = 3;

std::string ModuleName(std::string_view pattern, std::string_view code) {
  std::string name(pattern);
  for (std::string_view insert : {code, std::string_view("4")}) {
    if (const size_t at = name.find("%s"); at != std::string::npos) name.replace(at, 2, insert);
  }
  return platform::MakeModuleFileName(name);
}

std::string GetFolder(const void* beside) {
  return platform::GetDir(platform::GetModulePathAt(beside));
}

// Returns the object for a loaded module. There is only one for each module, even if the module is loaded
// repeatedly.
const ResourceModule* Keep(void* handle, const ResourceModule* english) {
  static auto* mutex = new std::mutex;
  static auto* modules = new std::map<void*, ResourceModule>;
  const std::lock_guard lock(*mutex);
  return &modules->try_emplace(handle, handle, english).first->second;
}

// Returns all locales for which there is a module with a matching name, sorted by their three-letter codes.
// Looks only in the folder of the program or library that contains the address `beside`.
std::vector<uint32_t> LocalesPresent(const void* beside, std::string_view pattern) {
  const size_t at = pattern.find('%');
  std::set<std::string> codes;
  std::error_code failure;
  for (std::filesystem::directory_iterator file(GetFolder(beside), failure), end; !failure && file != end;
       file.increment(failure)) {
    const std::string name = file->path().filename();
    if (at < name.size() && name == ModuleName(pattern, name.substr(at, kCodeLength))) {
      codes.insert(name.substr(at, kCodeLength));
    }
  }
  std::vector<uint32_t> locales;
  for (const std::string& code : codes) {
    if (const auto locale = common::GetCodeLocale(code)) locales.push_back(*locale);
  }
  return locales;
}

}  // namespace

const ResourceModule* g_hinstResource = nullptr;

ResourceModule::ResourceModule(void* handle, const ResourceModule* english)
    : handle_(handle),
      english_(english),
      find_(reinterpret_cast<platform::FindResourceProc>(
          platform::FindModuleProcedure(handle, platform::kFindResource))) {}

std::string_view ResourceModule::Find(const char* name, uint32_t id) const {
  size_t size = 0;
  const uint8_t* bytes = find_ ? find_(name, id, &size) : nullptr;
  if (bytes && size > 0) return {reinterpret_cast<const char*>(bytes), size};
  return english_ ? english_->Find(name, id) : std::string_view();
}

const char* ResourceModule::FindString(uint32_t id) const {
  return Find(nullptr, id).data();  // every text in a module ends with a zero byte
}

const char* ResourceModule::GetString(uint32_t id) const {
  const char* text = FindString(id);
  return text ? text : kFallbackText;
}

std::string_view ResourceModule::Table(const char* name) const {
  return Find(name, 0);
}

const ResourceModule* LoadLocaleDLL(const void* moduleAddress, uint32_t locale, std::string_view pattern,
                                    std::string* file) {
  const std::string code = common::GetLocaleCode(locale);
  if (code.empty()) return nullptr;
  const std::string name = ModuleName(pattern, code);
  if (file) *file = GetFolder(moduleAddress) + "/" + name;
  void* handle = platform::LoadModule(name, moduleAddress);
  if (!handle) return nullptr;
  return Keep(handle, locale == common::kUsEnglish
                          ? nullptr
                          : LoadLocaleDLL(moduleAddress, common::kUsEnglish, pattern));
}

const ResourceModule* Locale_LoadResourceDLL(const void* moduleAddress, std::string_view key,
                                             std::string_view pattern, uint32_t* locale, std::string* error) {
  std::string file;
  const ResourceModule* module = nullptr;
  auto load = [&](uint32_t wanted) {
    return (module = LoadLocaleDLL(moduleAddress, wanted, pattern, &file));
  };
  auto choose = [&](uint32_t wanted) { return load(*locale = wanted); };

  if (load(*locale)) return module;
  if (!key.empty() && choose(static_cast<uint32_t>(Key(KeyRoot::kUser, key).ReadNumber("").value_or(0)))) {
    return module;
  }
  if (choose(common::GetSystemLocale())) return module;
  if (load(common::FindFallbackLocale(*locale, false).value_or(0)) || load(common::kUsEnglish)) return module;
  for (const uint32_t present : LocalesPresent(moduleAddress, pattern)) {
    if (choose(present)) return module;
  }
  if (error) {
    const std::string& reason = platform::GetModuleError();
    *error = "Unable to load the user interface resource library:\r\n" + file + "\r\n" +
             (reason.empty() ? platform::GetErrorText(platform::kFileNotFound) : reason);
  }
  return nullptr;
}

const char* FastString(uint32_t id) {
  return g_hinstResource ? g_hinstResource->GetString(id) : kFallbackText;
}

const char* FindString(uint32_t id) {
  return g_hinstResource ? g_hinstResource->FindString(id) : nullptr;
}

}  // namespace uikit
