#include "manager/system.h"

#include <pthread.h>
#include <unistd.h>

#include <chrono>
#include <cstdlib>
#include <cstring>

#include "common/locale.h"
#include "common/registry_options.h"
#include "manager/session.h"

namespace manager {
namespace {

constexpr char kPlugIns[] = "SOFTWARE\\Brixa\\4\\Server\\ClientPlugs";

// Returns the buffer for the calling thread's last error message. It isn't a thread_local variable, because
// the main thread's buffer would then be destroyed before the sessions are closed at exit.
char* GetErrorBuffer() {
  static const pthread_key_t key = [] {
    pthread_key_t made;
    pthread_key_create(&made, free);
    return made;
  }();
  if (!pthread_getspecific(key)) pthread_setspecific(key, calloc(1, SRV_ERROR_SIZE));
  return static_cast<char*>(pthread_getspecific(key));
}

}  // namespace

CSystem& CSystem::Get() {
  static CSystem* system = new CSystem;
  return *system;
}

void CSystem::Start(uint32_t locale) {
  if (startCount_ > 0) {
    ++startCount_;
    return;
  }
  [[maybe_unused]] static const int registered = std::atexit([] { Get().StopAtExit(); });
  processId_ = getpid();
  common::SetMessageLocale(locale);
  if (!common::ReadOption(common::kBothRoots, kPlugIns, "BrixaServer")) {
    common::WriteOption(common::kBothRoots, kPlugIns, "BrixaServer", "tavsrv4.dll");
  }
  LoadServers(locale);
}

// If a plug-in can't be loaded, the manager isn't started. If a plug-in can be loaded but reports an error
// when it is started, no further plug-ins are loaded. The manager is then started with the previous ones, and
// the error is returned.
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
  ++startCount_;
  if (result != 0) ThrowServerError(result, text);
}

void CSystem::Stop() {
  if (startCount_ == 0 || --startCount_ > 0) return;
  while (!sessions.empty()) CSession::Destroy(*sessions.front());
  RunLater([this] {
    if (startCount_ == 0) servers.clear();
  });
}

// A forked copy of the process must not close anything, because it shares the open files and their locks with
// the original.
void CSystem::StopAtExit() {
  if (getpid() != processId_) return;
  // Wait at most one second for a call in another thread. If the call takes longer, it is aborted when the
  // process exits.
  if (!callMutex_.try_lock_for(std::chrono::seconds(1))) return;
  CServerManagerDll::DisableUnloading();
  while (IsStarted()) Tav_Terminate();
  callMutex_.unlock();
}

void CSystem::FinishClosing() noexcept {
  while (!pendingWork_.empty()) {
    const auto work = std::move(pendingWork_);
    pendingWork_.clear();
    for (const auto& step : work) {
      try {
        step();
      } catch (const common::CException& failure) {
        TavMgr_Error(failure);
      } catch (const std::exception& failure) {
        TavMgr_Error(failure.what());
      } catch (...) {
        TavMgr_CallbackError();
      }
    }
  }
  pendingDeletions_.clear();
}

void TavMgr_Error(const char* text) {
  char* error = GetErrorBuffer();
  if (text != error) common::CopyErrorText(text, error, SRV_ERROR_SIZE);
}

int32_t TavMgr_Error(const common::CException& failure) {
  TavMgr_Error(failure.what());
  return failure.GetCode();
}

int32_t TavMgr_CallbackError() {
  return common::SetErrorString(GetErrorBuffer(), SRV_ERROR_SIZE, TAV_FAILED, msg::kCallbackFailed);
}

void ThrowServerError(int32_t code, const char* text) {
  throw common::CException(code, text);
}

void ThrowMarkedServerError(int32_t code, const char* text) {
  common::CException::ThrowText(code, 0, "%1!s!", {text});
}

}  // namespace manager

using namespace manager;

int32_t Tav_Initialize(uint32_t locale) {
  return RunApiCallAnytime([&] { CSystem::Get().Start(locale); });
}

void Tav_Terminate(void) {
  RunApiCallAnytime([] { CSystem::Get().Stop(); });
}

const char* Tav_GetErrorA(void) {
  return GetErrorBuffer();
}

uint32_t Tav_GetLibraryVersion(void) {
  return 1024;
}

void Tav_SetWaitProc(TavWaitProc proc, void* user) {
  const CallScope scope;
  for (const auto& server : CSystem::Get().servers)
    if (server->GetEntryPoints().Srv_SetWaitProc) server->GetEntryPoints().Srv_SetWaitProc(proc, user);
}

void Tav_GetMemoryUsage(uint32_t, uint32_t) {}
