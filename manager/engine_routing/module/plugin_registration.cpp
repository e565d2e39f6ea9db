// Adds the binding to the settings as a plug-in, so that the manager loads it.
#include "common/registry_options.h"
#include "engine/engine_interface.h"

namespace {

constexpr char kServer[] = "Software\\Brixa\\4\\Server";
constexpr char kPlugIns[] = "Software\\Brixa\\4\\Server\\ClientPlugs";

}  // namespace

extern "C" {

SRV_EXPORT int32_t DllRegisterServer(void);
SRV_EXPORT int32_t DllUnregisterServer(void);

int32_t DllRegisterServer(void) {
  return common::WriteOption(common::kBothRoots, kPlugIns, "BrixaServer", "tavsrv4.dll") ? 0 : TAV_FAILED;
}

int32_t DllUnregisterServer(void) {
  common::DeleteOption(common::kMachineRoot, kPlugIns, "BrixaServer");
  common::DeleteOption(common::kBothRoots, kServer, "Lookup");
  return 0;
}
}
