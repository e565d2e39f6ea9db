// Loads the rights server, which is a library that decides who can open rights-managed infobases.
#pragma once

#include <memory>
#include <string>

#include "common/shared_library_loader.h"
#include "engine/maintenance/access_rights_plugin_interface.h"
#include "engine/storage/infobase_file/page_encryption.h"

namespace engine {

class CRightsManagerDll final : public storage::RightsServer {
 public:
  CRightsManagerDll(const std::string& library, uint32_t locale);  // throws if the server can't start
  ~CRightsManagerDll() override;

  AccessGrant RequestAccess(const AccessRequest& request) override;
  void ReleaseTicket(uintptr_t ticket) noexcept override;

 private:
  common::CSharedLibrary library_;
  const tagRMPERMISSION* permission_;
};

// Loads the rights server that is specified in the settings, even if the infobase specifies a different one.
std::unique_ptr<storage::RightsServer> LoadRightsServer();

}  // namespace engine
