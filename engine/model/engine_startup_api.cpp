// Entry points that start and stop the engine, or return information about it.
#include <cstring>
#include <mutex>

#include "common/exception.h"
#include "common/infobase_locator.h"
#include "common/locale.h"
#include "engine/model/global_engine_lock.h"
#include "engine/model/global_engine_state.h"
#include "engine/model/infobase.h"
#include "engine/model/session.h"
#include "engine/storage/infobase_file/page_file_view.h"

namespace engine {

namespace {

struct Server {
  std::mutex mutex;
  uint32_t starts = 0;
  uint32_t locale = 0;
  LogDrivers drivers;
};

Server& GetServer() {
  static auto* server = new Server;
  return *server;
}

}  // namespace

LogDrivers GetLogDrivers() {
  const std::lock_guard lock(GetServer().mutex);
  return GetServer().drivers;
}

uint32_t GetStartLocale() {
  const std::lock_guard lock(GetServer().mutex);
  return GetServer().locale;
}

}  // namespace engine

using engine::GetServer;

uint32_t Srv_GetServerVersion() {
  return engine::kServerVersion;
}

int32_t Srv_Initialize(uint32_t locale, char* error) {
  const std::lock_guard lock(GetServer().mutex);
  if (GetServer().starts != 0) {
    ++GetServer().starts;
    return TAV_OK;
  }
  try {
    common::SetMessageLocale(locale);
    GetServer().drivers = engine::LoadLogDrivers(locale);
    GetServer().locale = locale;
    GetServer().starts = 1;
    return TAV_OK;
  } catch (const common::CException& failure) {
    if (error) common::CopyErrorText(failure.GetText(), error, SRV_ERROR_SIZE);
    return failure.GetCode();
  } catch (const std::exception& failure) {
    if (error) common::CopyErrorText(failure.what(), error, SRV_ERROR_SIZE);
    return TAV_NOT_STARTED;
  }
}

void Srv_Terminate() {
  const std::lock_guard lock(GetServer().mutex);
  if (GetServer().starts != 0 && --GetServer().starts == 0) GetServer().drivers.clear();
}

int32_t Srv_GetFullServerName(const char* locator, char* name, char* error) {
  if (error) *error = 0;
  const common::InfobaseLocator parts = common::SplitUIL(locator ? locator : "");
  if (parts.server != "." || !parts.second.empty() || !parts.third.empty()) return TAV_NOT_FOUND;
  std::strcpy(name, "<.//>");
  return TAV_OK;
}

int32_t Srv_SetReportFunc(void (*)(const char*)) {
  return TAV_OK;
}

void* Srv_GetClientParam(tagSRVTAV* infobaseHandle) {
  return infobaseHandle ? infobaseHandle->infobase->GetClientParam() : nullptr;
}

void Srv_MemoryUsage(uint32_t, uint32_t) {}

void Srv_SetWaitProc(TavWaitProc proc, void* user) {
  const engine::ServerScope lock;
  const auto ask = [=](const std::string& path) { return proc(user, path.c_str()) != 0; };
  storage::SetWaitCallback(proc ? ask : storage::WaitCallback());
}
