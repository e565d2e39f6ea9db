#include "manager/engine_routing/system.h"

#include <cstdlib>
#include <cstring>

#include "common/infobase_locator.h"
#include "common/locale.h"

namespace engine_routing {

CSystem& CSystem::Get() {
  static CSystem* system = new CSystem;
  return *system;
}

void CSystem::Start(uint32_t locale) {
  if (startCount_ == 0) {
    [[maybe_unused]] static const int registered = std::atexit(manager::CServerManagerDll::DisableUnloading);
    common::SetMessageLocale(locale);
    this->locale = locale;
  }
  ++startCount_;
}

void CSystem::Stop() {
  if (startCount_ == 0 || --startCount_ > 0) return;
  while (!sessions.empty()) Srv_DestroySession(sessions.front().get());
  engines.clear();
  waitProc = nullptr;
}

}  // namespace engine_routing

using engine_routing::CSystem;

uint32_t Srv_GetServerVersion(void) {
  return 1024;
}

int32_t Srv_Initialize(uint32_t locale, char* error) {
  return engine_routing::RunApiCall(error, [&] {
    CSystem::Get().Start(locale);
    return TAV_OK;
  });
}

void Srv_Terminate(void) {
  engine_routing::RunApiCall(nullptr, [] {
    CSystem::Get().Stop();
    return TAV_OK;
  });
}

// Supports only the server on this computer, whose name is ".". Returns TAV_NOT_FOUND for any other server.
int32_t Srv_GetFullServerName(const char* locator, char* name, char*) {
  const common::InfobaseLocator parts = common::SplitUIL(locator);
  if (parts.server != "." || !parts.second.empty() || !parts.third.empty()) return TAV_NOT_FOUND;
  strcpy(name, "<.//>");
  return TAV_OK;
}

void Srv_MemoryUsage(uint32_t, uint32_t) {}

void Srv_SetWaitProc(TavWaitProc proc, void* user) {
  CSystem& system = CSystem::Get();
  system.waitProc = proc;
  system.waitUser = user;
  for (const auto& engine : system.engines)
    if (engine->GetEntryPoints().Srv_SetWaitProc) engine->GetEntryPoints().Srv_SetWaitProc(proc, user);
}
