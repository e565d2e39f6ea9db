#include "common/shared_library_loader.h"

#include <utility>

#include "common/exception.h"
#include "language/enu/strings.h"
#include "platform/dynamic_library_loading.h"
#include "platform/path.h"

namespace common {

CSharedLibrary::CSharedLibrary(const std::string& name, const void* nearAddress, bool searchSystem)
    : module_(platform::LoadModule(name, nearAddress, searchSystem)) {
  if (!module_) {
    const std::string& reason = platform::GetModuleError();
    CException::Throw(TAV_FAILED, msg::kCannotLoadLibrary,
                      {reason.empty() ? name : name + " (" + reason + ")"});
  }
  path_ = platform::GetModulePath(module_);
}

CSharedLibrary::~CSharedLibrary() {
  platform::FreeModule(module_);
}

CSharedLibrary::CSharedLibrary(CSharedLibrary&& other) noexcept
    : module_(std::exchange(other.module_, nullptr)), path_(std::exchange(other.path_, {})) {}

CSharedLibrary& CSharedLibrary::operator=(CSharedLibrary&& other) noexcept {
  std::swap(module_, other.module_);
  std::swap(path_, other.path_);
  return *this;
}

void* CSharedLibrary::Find(const char* name) const {
  return module_ ? platform::FindModuleProcedure(module_, name) : nullptr;
}

void* CSharedLibrary::FindOrThrow(const char* name) const {
  void* procedure = Find(name);
  if (!procedure) CException::Throw(TAV_FAILED, msg::kMissingProcedure, {name, platform::GetFileName(path_)});
  return procedure;
}

}  // namespace common
