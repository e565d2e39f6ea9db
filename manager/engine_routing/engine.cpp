#include "manager/engine_routing/engine.h"

#include <algorithm>

#include "common/registry_options.h"
#include "language/enu/strings.h"
#include "manager/engine_routing/system.h"

namespace engine_routing {
namespace {

// The settings key that lists the installed engines. Only the installation's settings are used. Settings of
// individual users are ignored, because they must not determine which code opens a file.
constexpr char kServers[] = "Software\\Brixa\\4\\Server\\Servers";

CEngine* LoadServerFromName(const std::string& library, const std::string& id, char* error) {
  CSystem& system = CSystem::Get();
  auto engine = std::make_unique<CEngine>(id);
  const int32_t result = RunApiCall(error, [&] { return engine->Construct(library, system.locale, error); });
  if (result != TAV_OK) return nullptr;
  if (engine->GetEntryPoints().Srv_SetWaitProc)
    engine->GetEntryPoints().Srv_SetWaitProc(system.waitProc, system.waitUser);
  return system.engines.emplace_back(std::move(engine)).get();
}

}  // namespace

CEngine* CEngine::LoadServerFromID(const std::string& id, char* error) {
  const auto& engines = CSystem::Get().engines;
  const auto loaded = std::ranges::find(engines, id, [](const auto& engine) { return engine->id; });
  if (loaded != engines.end()) return loaded->get();
  const auto library = common::ReadOption(common::kMachineRoot, kServers, id);
  if (library) return LoadServerFromName(*library, id, error);
  common::SetErrorString(error, SRV_ERROR_SIZE, TAV_NOT_FOUND, msg::kCannotLoadLibrary, {id});
  return nullptr;
}

CEngine& CEngine::LoadServerFromUIL(CSessionHndl& session, const std::string& file) {
  std::string reason;  // the first error message, which normally comes from the engine for the current file
                       // format
  std::string id;
  for (common::CRegistryIterator i(common::kMachineRoot, kServers); i.GetName(&id); ++i) {
    char error[SRV_ERROR_SIZE] = "";
    CEngine* engine = LoadServerFromID(id, error);
    uint32_t version = 0;
    RunApiCall(error, [&] {
      if (engine)
        version =
            engine->GetEntryPoints().Srv_GetFileVersion(session.GetSession(*engine), file.c_str(), error);
      return TAV_OK;
    });
    if (version != 0) return *engine;
    if (reason.empty()) reason = error;
  }
  if (reason.empty()) common::CException::Throw(TAV_NOT_FOUND, msg::kCannotOpen, {file});
  throw common::CException(TAV_NOT_FOUND, reason);
}

void CEngine::LoadAllServers() {
  std::string id;
  for (common::CRegistryIterator i(common::kMachineRoot, kServers); i.GetName(&id); ++i) {
    char error[SRV_ERROR_SIZE];
    LoadServerFromID(id, error);
  }
}

}  // namespace engine_routing
