// The manager's state in this process, and the frame around every exported function.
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
#include "manager/handles.h"
#include "manager/record_cache.h"
#include "manager/server_library.h"

namespace manager {

class CSession;

// One for the process, made on first use and never destroyed.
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

  // Clients close handles from inside callbacks, while calls further out still use them. What closing does
  // beyond unlinking waits here until the outermost call returns; the memory goes after all of it.
  void RunLater(std::function<void()> work) { pendingWork_.push_back(std::move(work)); }
  void DestroyLater(std::shared_ptr<void> object) { pendingDeletions_.push_back(std::move(object)); }
  bool IsNested() const { return callDepth_ > 1; }

 private:
  friend class CallScope;
  void FinishClosing() noexcept;
  void LoadServers(uint32_t locale);

  std::recursive_timed_mutex callMutex_;  // of the thread whose call is worked on
  uint32_t startCount_ = 0;
  int processId_ = 0;
  int callDepth_ = 0;
  std::vector<std::function<void()>> pendingWork_;
  std::vector<std::shared_ptr<void>> pendingDeletions_;
};

// Record a failure as the text that Tav_GetErrorA gives.
void TavMgr_Error(const char* text);
int32_t TavMgr_Error(const common::CException& failure);
int32_t TavMgr_CallbackError();  // a client's function has thrown something that has no text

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

// Runs the work of an exported function that returns a result code, or nothing.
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

// The same for all that needs a started manager: with its last stop every handle has gone, and other threads
// of a program that ends may still be at work.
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

// Runs the work of an exported function that returns a value, and gives `otherwise` when it fails.
template <class Value, class Work>
Value RunApiCallWithDefault(Value defaultValue, Work&& work) noexcept {
  RunApiCall([&] { defaultValue = work(); });
  return defaultValue;
}

// What a client's handle points to. Throws when there is none.
template <class Object, class Handle>
Object& GetObjectFromHandle(Handle* handle) {
  if (!handle) common::CException::Throw(TAV_FAILED, msg::kInvalidArgument, {1});
  return *static_cast<Object*>(handle);
}

// Takes an object out of its owner's list.
template <class Object>
std::unique_ptr<Object> TakeFromList(std::vector<std::unique_ptr<Object>>& list, const Object& object) {
  const auto at =
      std::find_if(list.begin(), list.end(), [&](const auto& item) { return item.get() == &object; });
  if (at == list.end()) return nullptr;
  std::unique_ptr<Object> taken = std::move(*at);
  list.erase(at);
  return taken;
}

// Throws a server's failure with its text as it stands.
[[noreturn]] void ThrowServerError(int32_t code, const char* text);
// The same, with the manager's own mark behind a text that has none.
[[noreturn]] void ThrowMarkedServerError(int32_t code, const char* text);

}  // namespace manager
