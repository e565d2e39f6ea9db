// Functions that register this engine in the system-wide settings, or remove it from them. The manager, which
// loads the engines, finds it there.
#include "common/registry_options.h"
#include "engine/engine_interface.h"
#include "platform/dynamic_library_loading.h"
#include "platform/path.h"

namespace {

constexpr char kServer[] = "Software\\Brixa\\4\\Server";
constexpr char kServers[] = "Software\\Brixa\\4\\Server\\Servers";
constexpr char kName[] = "1:Brixa 4 Infobase Server";

}  // namespace

extern "C" {

SRV_EXPORT int32_t DllRegisterServer(void);
SRV_EXPORT int32_t DllUnregisterServer(void);

int32_t DllRegisterServer(void) {
  const std::string path = platform::GetModulePathAt(reinterpret_cast<void*>(&DllRegisterServer));
  const std::string file = std::string(platform::FindPathComponents(path).name) + ".dll";
  return common::WriteOption(common::kMachineRoot, kServers, kName, file) ? 0 : 1;
}

int32_t DllUnregisterServer(void) {
  common::DeleteOption(common::kBothRoots, kServers, kName);
  for (const char* setting : {"Index", "Ranking", "SwapPath", "MaxRAMUsage", "MinReadCacheBytes",
                              "MinWriteCacheBytes", "MaxCacheBytes", "RightsManager", "LogDrivers"})
    common::DeleteOption(common::kBothRoots, kServer, setting);
  return 0;
}
}
