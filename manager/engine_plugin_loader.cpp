/*
 * Loads a library, fills a table with its functions and starts it. Construct does this in order: a
 * missing required function stops it before Srv_Initialize, while a missing optional one leaves a
 * null entry. The destructor reverses the steps, and stops the library only if it was started.
 * Because Construct runs on a complete object, the destructor also runs when Construct throws.
 */
#include "manager/engine_plugin_loader.h"

#include "common/exception.h"
#include "language/enu/strings.h"
#include "platform/dynamic_library_loading.h"

namespace manager {
namespace {

// Shared by all instances in the process; nothing resets it.
bool keepLoaded = false;

// Returns the name that is tried if the library can't be loaded under its own name, such as "tavsrv4b.dll"
// for "tavsrv4.dll".
std::string MakeAlternativeName(std::string name) {
  const size_t dot = name.rfind('.');
  return name.insert(dot == std::string::npos ? name.size() : dot, "b");
}

template <class Entry>
void Bind(void* module, const char* name, Entry& entry) {
  entry = reinterpret_cast<Entry>(platform::FindModuleProcedure(module, name));
}

}  // namespace

void CServerManagerDll::DisableUnloading() {
  keepLoaded = true;
}

void CServerManagerDll::Load(const std::string& library) {
  // Both names are tried without a search before either is tried with one: "tavsrv4.dll",
  // "tavsrv4b.dll", then the same two again.
  for (bool search : {false, true}) {
    for (const std::string& name : {library, MakeAlternativeName(library)}) {
      module_ = platform::LoadModule(name, nullptr, search);
      if (module_) return;
    }
  }
  common::CException::Throw(TAV_FAILED, msg::kCannotLoadLibrary, {library});
}

int32_t CServerManagerDll::Construct(const std::string& library, uint32_t locale, char* error) {
  Load(library);
#define BIND_REQUIRED(name)          \
  Bind(module_, #name, table_.name); \
  if (!table_.name) common::CException::Throw(TAV_FAILED, msg::kMissingProcedure, {#name, library});
#define BIND_OPTIONAL(name) Bind(module_, #name, table_.name);
  SRV_REQUIRED(BIND_REQUIRED)
  SRV_OPTIONAL(BIND_OPTIONAL)
#undef BIND_REQUIRED
#undef BIND_OPTIONAL
  const int32_t result = table_.Srv_Initialize(locale, error);
  // Only a result of 0 counts as started, so Srv_Terminate isn't called after a failed start.
  started_ = result == 0;
  return result;
}

CServerManagerDll::~CServerManagerDll() {
  if (started_) table_.Srv_Terminate();
  if (!keepLoaded) platform::FreeModule(module_);
}

}  // namespace manager
