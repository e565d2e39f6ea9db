#include "platform/dynamic_library_loading.h"

#include <dlfcn.h>
#include <link.h>
#include <unistd.h>

#include <climits>
#include <cstdio>
#include <cstdlib>

#include "platform/path.h"

namespace platform {
namespace {

// The error text of this thread, or null if there is none. It is not freed when the thread ends, because
// other libraries still load modules while the process exits. This wastes hardly any memory, because only
// threads that have tried to load a broken library have an error text.
thread_local std::string* lastError = nullptr;

void SetLastError(std::string_view text) {
  delete lastError;
  lastError = text.empty() ? nullptr : new std::string(text);
}

const void* GetOwnAddress() {
  return reinterpret_cast<const void*>(&GetOwnAddress);
}

void* Open(const std::string& path) {
  void* module = dlopen(path.c_str(), RTLD_NOW | RTLD_LOCAL);
  if (!module) {
    const char* reason = dlerror();
    const std::string_view text = reason ? reason : "";
    if (reason && getenv("BRIXA_TRACE")) fprintf(stderr, "%s\n", reason);
    SetLastError(text.starts_with(path + ": cannot open shared object file: No such file") ? "" : text);
  }
  return module;
}

}  // namespace

std::string MakeModuleFileName(const std::string& name) {
  std::string file = name;
  for (char& c : file) {
    if (c >= 'A' && c <= 'Z') c = static_cast<char>(c - 'A' + 'a');
  }
  if (file.ends_with(".dll")) file.resize(file.size() - 4);
  if (!file.ends_with(".so")) file += ".so";
  return file;
}

void* LoadModule(const std::string& name, const void* nearAddress, bool searchSystem) {
  size_t slash = name.find_last_of("/\\");
  if (slash != std::string::npos) {
    return Open(ToNativePath(name.substr(0, slash + 1)) + MakeModuleFileName(name.substr(slash + 1)));
  }
  std::string file = MakeModuleFileName(name);
  std::string folder = GetModulePathAt(nearAddress);
  folder.resize(folder.rfind('/') + 1);
  if (!folder.empty()) {
    // If the library exists but is broken, loading must fail. Otherwise, an older version from another folder
    // might be used.
    const std::string path = folder + file;
    if (access(path.c_str(), F_OK) == 0) return Open(path);
  }
  if (searchSystem) return Open(file);
  SetLastError("");
  return nullptr;
}

void FreeModule(void* module) {
  if (module) dlclose(module);
}

void* FindModuleProcedure(void* module, const char* name) {
  return dlsym(module, name);
}

const std::string& GetModuleError() {
  static const std::string none;
  return lastError ? *lastError : none;
}

std::string GetModulePathAt(const void* address) {
  Dl_info info;
  if (!dladdr(address ? address : GetOwnAddress(), &info) || !info.dli_fname) return GetProgramPath();
  // For the program itself, `dladdr` returns the name that was used to start it, which may not contain the
  // folder.
  char resolved[PATH_MAX];
  if (info.dli_fname[0] != '/' || !realpath(info.dli_fname, resolved)) return GetProgramPath();
  return resolved;
}

std::string GetModulePath(void* module) {
  link_map* map = nullptr;
  if (dlinfo(module, RTLD_DI_LINKMAP, &map) != 0 || !map->l_name || !*map->l_name) return GetProgramPath();
  return map->l_name;
}

std::string GetProgramPath() {
  char path[PATH_MAX];
  ssize_t length = readlink("/proc/self/exe", path, sizeof path);
  return length > 0 ? std::string(path, static_cast<size_t>(length)) : std::string();
}

}  // namespace platform
