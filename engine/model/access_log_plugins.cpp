/*
 * Connects an open infobase to an installed log driver. `LoadLogDrivers` loads a library for each
 * registry entry, and a `LogBinding` then offers its infobase to these libraries in turn and keeps
 * a handle from the last one that accepts it. Reads and queries go to that driver, and a nonzero
 * result stops the caller with TAV_REFUSED.
 */
#include "engine/model/access_log_plugins.h"

#include "common/exception.h"
#include "common/registry_options.h"

namespace engine {

namespace {

constexpr char kDrivers[] = "Software\\Brixa\\4\\Server\\LogDrivers";

}  // namespace

CLogManagerDll::CLogManagerDll(const std::string& library, uint32_t locale)
    : library_(library),
      initialize_(library_.FindProcedure<Log_InitializeProc>("Log_Initialize")),
      terminate_(library_.FindProcedure<Log_TerminateProc>("Log_Terminate")),
      getError_(library_.FindProcedure<Log_GetErrorProc>("Log_GetErrorA")),
      openInfobase(library_.FindProcedure<Log_OpenInfobaseProc>("Log_OpenInfobaseA")),
      closeInfobase(library_.FindProcedure<Log_CloseInfobaseProc>("Log_CloseInfobase")),
      query(library_.FindProcedure<Log_QueryProc>("Log_QueryA")),
      record(library_.FindProcedure<Log_RecordProc>("Log_RecordA")) {
  isInitialized_ = initialize_(locale) == 0;
}

CLogManagerDll::~CLogManagerDll() {
  // Only a successful initialization is balanced by a termination.
  if (isInitialized_) terminate_();
}

std::string CLogManagerDll::GetError() const {
  // A driver may return null, from which no std::string can be constructed.
  const char* text = getError_();
  return text ? text : "";
}

LogDrivers LoadLogDrivers(uint32_t locale) {
  LogDrivers drivers;
  std::string name, library;
  for (common::CRegistryIterator driver(common::kBothRoots, kDrivers); driver.GetName(&name, &library);
       ++driver)
    drivers.push_back(std::make_shared<CLogManagerDll>(library, locale));
  return drivers;
}

LogBinding::LogBinding(const LogDrivers& drivers, const std::string& path, const STAVID& infobase) {
  for (const auto& driver : drivers) {
    void* handle = nullptr;
    if (driver->openInfobase(path.c_str(), &infobase, &handle) != 0) continue;
    // Only one handle is kept. If drivers A and B both accept, A's handle is closed by A before
    // B's replaces it.
    if (driver_) driver_->closeInfobase(handle_);
    driver_ = driver;
    handle_ = handle;
  }
}

LogBinding::~LogBinding() {
  // `driver_` shares ownership, so the library is still loaded here.
  if (driver_) driver_->closeInfobase(handle_);
}

void LogBinding::LogRecord(uint32_t eventKind, const STAVID& record, const std::string& text) const {
  if (driver_ && driver_->record(handle_, eventKind, &record, text.c_str()) != 0)
    throw common::CException(TAV_REFUSED, driver_->GetError());
}

void LogBinding::LogQuery(const std::string& text) const {
  if (driver_ && driver_->query(handle_, text.c_str()) != 0)
    throw common::CException(TAV_REFUSED, driver_->GetError());
}

}  // namespace engine
