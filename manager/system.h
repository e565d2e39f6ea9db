// The global data of the manager, and the error handling of its exported functions.
#pragma once

#include <algorithm>
#include <functional>
#include <memory>
#include <mutex>
#include <type_traits>
#include <utility>
#include <vector>

#include "common/exception.h"
#include "language/enu/strings.h"
#include "manager/engine_plugin_loader.h"
#include "manager/opaque_api_handle_types.h"
#include "manager/record_cache.h"

namespace manager {

class CSession;

// There is only one such object in the process. It is created on first use and never destroyed.
class CSystem {
 public:
  static CSystem& Get();

  bool IsStarted() const { return startCount_ > 0; }
  void Start(uint32_t locale);
  void Stop();
  void StopAtExit();

  std::vector<std::unique_ptr<CServerManagerDll>> servers;  // in the order in which they were loaded
  std::vector<std::unique_ptr<CSession>> sessions;
  std::unique_ptr<RecordCache> records = std::make_unique<RecordCache>();

  // Clients can close handles in callbacks, while outer calls still use the objects behind them. A closed
  // object is therefore removed from its list immediately, but everything else is postponed until the
  // outermost call returns. At that point, the functions passed to RunLater are called, and then the objects
  // passed to DestroyLater are released.
  void RunLater(std::function<void()> work) { pendingWork_.push_back(std::move(work)); }
  void DestroyLater(std::shared_ptr<void> object) { pendingDeletions_.push_back(std::move(object)); }
  bool IsNested() const { return callDepth_ > 1; }

 private:
  friend class CallScope;
  void FinishClosing() noexcept;
  void LoadServers(uint32_t locale);

  std::recursive_timed_mutex callMutex_;  // held by the thread whose call is running
  uint32_t startCount_ = 0;
  int processId_ = 0;
  int callDepth_ = 0;
  std::vector<std::function<void()>> pendingWork_;
  std::vector<std::shared_ptr<void>> pendingDeletions_;
};

// Store a message that `Tav_GetErrorA` returns.
void TavMgr_Error(const char* text);
int32_t TavMgr_Error(const common::CException& failure);
// Must be called if a client's callback has thrown an exception without a message. Stores a general message,
// and returns TAV_FAILED.
int32_t TavMgr_CallbackError();

// Exists during each call of an exported function. Calls from different threads wait for each other.
class CallScope {
 public:
  CallScope() : system_(CSystem::Get()), turn_(system_.callMutex_) { ++system_.callDepth_; }
  ~CallScope() {
    if (system_.callDepth_ == 1) system_.FinishClosing();
    --system_.callDepth_;
  }
  CallScope(const CallScope&) = delete;
  CallScope& operator=(const CallScope&) = delete;

 private:
  CSystem& system_;
  const std::lock_guard<std::recursive_timed_mutex> turn_;
};

// Runs the body of an exported function that returns a result code or nothing, and converts exceptions to a
// result code. Also works if the manager isn't started.
template <class Work>
int32_t RunApiCallAnytime(Work&& work) noexcept {
  CallScope scope;
  try {
    if constexpr (std::is_void_v<decltype(work())>) {
      work();
      return TAV_OK;
    } else {
      return work();
    }
  } catch (const common::CException& failure) {
    return TavMgr_Error(failure);
  } catch (const std::exception& failure) {
    TavMgr_Error(failure.what());
    return TAV_FAILED;
  } catch (...) {
    return TavMgr_CallbackError();
  }
}

// Like `RunApiCallAnytime`, but for functions that require a started manager. After the last Tav_Terminate,
// all handles are invalid, but other threads may still call functions while the program exits. These calls
// return TAV_NOT_STARTED.
template <class Work>
int32_t RunApiCall(Work&& work) noexcept {
  return RunApiCallAnytime([&]() -> int32_t {
    if (!CSystem::Get().IsStarted()) common::CException::Throw(TAV_NOT_STARTED, msg::kManagerNotStarted);
    if constexpr (std::is_void_v<decltype(work())>) {
      work();
      return TAV_OK;
    } else {
      return work();
    }
  });
}

// Runs the body of an exported function that returns a value. If it fails, returns `defaultValue`.
template <class Value, class Work>
Value RunApiCallWithDefault(Value defaultValue, Work&& work) noexcept {
  RunApiCall([&] { defaultValue = work(); });
  return defaultValue;
}

// Returns the object behind a client's handle. Throws an exception if the handle is null.
template <class Object, class Handle>
Object& GetObjectFromHandle(Handle* handle) {
  if (!handle) common::CException::Throw(TAV_FAILED, msg::kInvalidArgument, {1});
  return *static_cast<Object*>(handle);
}

// Removes an object from its owner's list and returns it.
template <class Object>
std::unique_ptr<Object> TakeFromList(std::vector<std::unique_ptr<Object>>& list, const Object& object) {
  const auto at =
      std::find_if(list.begin(), list.end(), [&](const auto& item) { return item.get() == &object; });
  if (at == list.end()) return nullptr;
  std::unique_ptr<Object> taken = std::move(*at);
  list.erase(at);
  return taken;
}

// Throws an exception with the server's unchanged message.
[[noreturn]] void ThrowServerError(int32_t code, const char* text);
// Like `ThrowServerError`, but adds a suffix such as "(113,1)" (source line and result code) if the message
// has none.
[[noreturn]] void ThrowMarkedServerError(int32_t code, const char* text);

}  // namespace manager
