#include "engine/maintenance/access_rights_plugin_loader.h"

#include <cstring>

#include "common/exception.h"
#include "common/registry_options.h"
#include "engine/model/global_engine_state.h"
#include "language/enu/strings.h"

namespace engine {

using common::CException;

namespace {

constexpr char kServers[] = "Software\\Brixa\\4\\Server\\RightsManager";
constexpr char kServer[] = "RMServe";
constexpr char kDefaultLibrary[] = "grantsrv4.dll";

[[maybe_unused]] const bool registered = [] {
  storage::SetRightsServerLoader(LoadRightsServer);
  return true;
}();

}  // namespace

CRightsManagerDll::CRightsManagerDll(const std::string& library, uint32_t locale)
    : library_(library), permission_(library_.FindProcedure<const tagRMPERMISSION>("RM_Permission")) {
  if (permission_->size < sizeof *permission_ || permission_->RMPM_Initialize(locale) != 0)
    CException::Throw(TAV_FAILED, msg::kRightsManagerNotStarted);
}

CRightsManagerDll::~CRightsManagerDll() {
  permission_->RMPM_Terminate();
}

storage::RightsServer::AccessGrant CRightsManagerDll::RequestAccess(const AccessRequest& request) {
  common::ByteReader identity(request.identity), callerFields(request.fields);
  tagTAVID infobase;
  for (uint32_t* word : {&infobase.serial, &infobase.second, &infobase.replicaLow, &infobase.replicaHigh})
    *word = identity.ReadU32();

  tagRMOPENINFOA rights{};
  rights.size = sizeof rights;
  rights.options.kind = callerFields.ReadU32();
  rights.options.session = reinterpret_cast<tagSRVSESSION*>(static_cast<uintptr_t>(callerFields.ReadU64()));
  rights.isContentSession = callerFields.ReadU32();
  rights.userPassPhrase = request.passPhrase.c_str();

  void* handle = nullptr;
  if (permission_->RMPM_RequestInfobaseOpenA(&infobase, request.infoBlock.data(), request.fileName.c_str(),
                                             &rights, &handle) != 0) {
    const char* text = permission_->RMPM_GetErrorA();
    throw CException(TAV_REFUSED, text ? text : "");
  }
  AccessGrant grant;
  grant.ticket = reinterpret_cast<uintptr_t>(handle);
  grant.privileges = rights.privileges;
  grant.secondPrivileges = rights.secondPrivileges;
  grant.userName.assign(rights.userName, strnlen(rights.userName, sizeof rights.userName));
  std::memcpy(grant.block.data(), rights.passPhrase.bytes, grant.block.size());
  return grant;
}

void CRightsManagerDll::ReleaseTicket(uintptr_t ticket) noexcept {
  permission_->RMPM_RequestInfobaseClose(reinterpret_cast<void*>(ticket));
}

std::unique_ptr<storage::RightsServer> LoadRightsServer() {
  std::string library = common::ReadOption(common::kBothRoots, kServers, kServer).value_or("");
  if (library.empty()) {
    library = kDefaultLibrary;
    common::WriteOption(common::kBothRoots, kServers, kServer, library);
  }
  return std::make_unique<CRightsManagerDll>(library, GetStartLocale());
}

}  // namespace engine
