#include "manager/system.h"

#include <cstdlib>
#include <cstring>

#include "common/locale.h"
#include "common/options.h"
#include "manager/session.h"

namespace manager {
namespace {

constexpr char kPlugIns[] = "SOFTWARE\\Brixa\\4\\Server\\ClientPlugs";

void StopAtExit() {
  CServerManagerDll::KeepLoaded();
  while (CSystem::Get().IsStarted()) Tav_Terminate();
}

}  // namespace

CSystem& CSystem::Get() {
  static CSystem* system = new CSystem;
  return *system;
}

void CSystem::Start(uint32_t locale) {
  if (starts_ > 0) {
    ++starts_;
    return;
  }
  [[maybe_unused]] static const int registered = std::atexit(StopAtExit);
  common::SetMessageLocale(locale);
  if (!common::ReadOption(common::kBothRoots, kPlugIns, "BrixaServer")) {
    common::WriteOption(common::kBothRoots, kPlugIns, "BrixaServer", "tavsrv4.dll");
  }
  LoadServers(locale);
}

// A plug-in that can't be loaded undoes the start. One that loads and then refuses ends the walk with its own
// failure, and the manager counts as started with those before it.
void CSystem::LoadServers(uint32_t locale) {
  std::string name, library;
  char text[SRV_ERROR_SIZE] = "";
  int32_t result = 0;
  try {
    for (common::CRegistryIterator i(common::kBothRoots, kPlugIns); result == 0 && i.GetName(&name, &library);
         ++i) {
      auto server = std::make_unique<CServerManagerDll>();
      result = server->Construct(library, locale, text);
      if (result == 0) servers.push_back(std::move(server));
    }
  } catch (...) {
    servers.clear();
    throw;
  }
  ++starts_;
  if (result != 0) ThrowServerText(result, text);
}

void CSystem::Stop() {
  if (starts_ == 0 || --starts_ > 0) return;
  while (!sessions.empty()) CSession::Destroy(*sessions.front());
  Later([this] {
    if (starts_ == 0) servers.clear();
  });
}

void CSystem::FinishClosing() noexcept {
  while (!waiting_.empty()) {
    const auto work = std::move(waiting_);
    waiting_.clear();
    for (const auto& step : work) {
      try {
        step();
      } catch (const common::CException& failure) {
        TavMgr_Error(failure);
      } catch (const std::exception& failure) {
        TavMgr_Error(failure.what());
      }
    }
  }
  buried_.clear();
}

void TavMgr_Error(const char* text) {
  char* error = CSystem::Get().error;
  if (text != error) common::CopyErrorText(text, error, SRV_ERROR_SIZE);
}

int32_t TavMgr_Error(const common::CException& failure) {
  TavMgr_Error(failure.what());
  return failure.GetCode();
}

void ThrowServerText(int32_t code, const char* text) {
  throw common::CException(code, text);
}

void ThrowMarkedText(int32_t code, const char* text) {
  common::CException::ThrowText(code, 0, "%1!s!", {text});
}

}  // namespace manager

using namespace manager;

int32_t Tav_Initialize(uint32_t locale) {
  return Call([&] { CSystem::Get().Start(locale); });
}

void Tav_Terminate(void) {
  Call([] { CSystem::Get().Stop(); });
}

const char* Tav_GetErrorA(void) {
  return CSystem::Get().error;
}

uint32_t Tav_GetLibraryVersion(void) {
  return 1024;
}

void Tav_GetMemoryUsage(uint32_t, uint32_t) {}
