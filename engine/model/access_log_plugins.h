// Log drivers are installed libraries that are notified when a client reads records or runs queries.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "common/shared_library_loader.h"
#include "common/tavid.h"

namespace engine {

// Functions that a log driver exports. They return 0 if they succeed.
extern "C" {
using Log_InitializeProc = int32_t(uint32_t locale);
using Log_TerminateProc = void();
using Log_GetErrorProc = const char*();
using Log_OpenInfobaseProc = int32_t(const char* path, const tagTAVID* infobase, void** handle);
using Log_CloseInfobaseProc = void(void* handle);
using Log_QueryProc = int32_t(void* handle, const char* query);
using Log_RecordProc = int32_t(void* handle, uint32_t kind, const tagTAVID* record, const char* text);
}

class CLogManagerDll {
 public:
  CLogManagerDll(const std::string& library, uint32_t locale);  // throws if the library can't be loaded
  ~CLogManagerDll();

  std::string GetError() const;

 private:
  common::CSharedLibrary library_;  // must be the first member, so that the library is unloaded last
  Log_InitializeProc* initialize_;
  Log_TerminateProc* terminate_;
  Log_GetErrorProc* getError_;
  bool isInitialized_ = false;

 public:
  Log_OpenInfobaseProc* const openInfobase;
  Log_CloseInfobaseProc* const closeInfobase;
  Log_QueryProc* const query;
  Log_RecordProc* const record;
};

using LogDrivers = std::vector<std::shared_ptr<CLogManagerDll>>;  // in the order in which they were loaded
LogDrivers LoadLogDrivers(uint32_t locale);

// The log driver for an open infobase. If several drivers accept the infobase, the one that was loaded last
// is used. If the driver reports an error, these functions throw TAV_REFUSED with the driver's message.
class LogBinding {
 public:
  LogBinding(const LogDrivers& drivers, const std::string& path, const STAVID& infobase);
  ~LogBinding();
  LogBinding(const LogBinding&) = delete;
  LogBinding& operator=(const LogBinding&) = delete;

  void LogRecord(uint32_t eventKind, const STAVID& record, const std::string& text) const;
  void LogQuery(const std::string& text) const;

 private:
  std::shared_ptr<CLogManagerDll> driver_;
  void* handle_ = nullptr;
};

}  // namespace engine
