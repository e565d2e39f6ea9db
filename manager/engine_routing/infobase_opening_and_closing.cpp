// Creates, finds, opens and closes infobases.
#include <cstring>

#include "common/infobase_locator.h"
#include "language/enu/strings.h"
#include "manager/engine_routing/infobase_filename.h"
#include "manager/engine_routing/system.h"
#include "platform/path.h"

using namespace engine_routing;

namespace {

std::string Resolve(tagSRVSESSION* session, const char* name) {
  CInfobaseFilename filename;
  filename.Construct(name, Get(session).folders);
  return filename.GetFileName();
}

CEngine& GetEngineForFile(tagSRVSESSION* session, const std::string& file) {
  if (!IsFile(file)) common::CException::Throw(TAV_NOT_FOUND, msg::kCannotOpen, {file});
  return CEngine::LoadServerFromUIL(Get(session), file);
}

// A shadow is a file with a reader's changes to an infobase, which is called its master. When the engine
// opens a shadow, it calls this function to find the master. The master is searched for like any other
// infobase.
int32_t LookupMasterInfobase(void* session, const tagTAVID*, const char* name, uint32_t skip, char* path,
                             const char*) {
  return RunApiCall(nullptr, [&]() -> int32_t {
    const std::string wanted = name && *name ? name : platform::GetFileName(path);
    CInfobaseFilename found;
    if (!found.Construct(wanted, Get(static_cast<tagSRVSESSION*>(session)).folders, skip)) return TAV_FAILED;
    if (found.GetFileName().size() >= TAV_PATH_SIZE) return TAV_FAILED;
    strcpy(path, found.GetFileName().c_str());
    return TAV_OK;
  });
}

// Copies the options. Older clients pass a structure that lacks the last member, which is then zero in the
// copy.
tagTAVOPENOPTIONSA CompleteOptions(const tagTAVOPENOPTIONSA& openOptions) {
  tagTAVOPENOPTIONSA options = {};
  memcpy(&options, &openOptions, std::min<size_t>(openOptions.size, sizeof options));
  options.size = sizeof options;
  return options;
}

}  // namespace

uint32_t Srv_GetFileVersion(tagSRVSESSION* session, const char* locator, char* error) {
  uint32_t version = 0;
  RunApiCall(error, [&] {
    const std::string file = Resolve(session, locator);
    CEngine& engine = GetEngineForFile(session, file);
    version =
        engine.GetEntryPoints().Srv_GetFileVersion(Get(session).GetSession(engine), file.c_str(), error);
    return TAV_OK;
  });
  return version;
}

// Deletes the file with exactly this path. Unlike the functions that open infobases, this function doesn't
// search other folders for the name.
int32_t Srv_DestroyInfobase(tagSRVSESSION* session, const char* locator, char* error) {
  return RunApiCall(error, [&] {
    const std::string file(GetLocatorPath(locator));
    CEngine& engine = GetEngineForFile(session, file);
    return engine.GetEntryPoints().Srv_DestroyInfobase(Get(session).GetSession(engine), file.c_str(), error);
  });
}

int32_t Srv_CreateInfobase(tagSRVSESSION* session, const char* locator, tagSRVTAV* master,
                           const tagTAVCREATEOPTIONSA* options, void* client, uint32_t* rights,
                           tagSRVTAV** infobaseHandle, uint32_t* changeVersion, char* error) {
  return RunApiCall(error, [&]() -> int32_t {
    if (master && Get(master).engine.id != CEngine::kCurrentEngineId) {
      common::CException::Throw(TAV_NOT_POSSIBLE, msg::kNoShadowOfOldInfobase);
    }
    CEngine* engine = CEngine::LoadServerFromID(CEngine::kCurrentEngineId, error);
    if (!engine) return TAV_NOT_FOUND;
    CSessionHndl& own = Get(session);
    tagSRVSESSION* engineSession = own.GetSession(*engine);
    return OpenHandle(std::make_unique<CInfobaseHndl>(own, *engine), own.infobases, infobaseHandle,
                      [&](tagSRVTAV** handle) {
                        return engine->GetEntryPoints().Srv_CreateInfobase(
                            engineSession, locator, GetEngineHandle(master), options, client, rights, handle,
                            changeVersion, error);
                      });
  });
}

int32_t Srv_OpenInfobase(tagSRVSESSION* session, const char* locator, const tagTAVOPENOPTIONSA* options,
                         void* client, SrvLocateProc locate, void* user, uint32_t* rights,
                         tagSRVTAV** infobaseHandle, uint32_t* changeVersion, char* error) {
  const tagRMOPT rightsOptions = {3, session};
  return Srv_OpenInfobaseEx(session, locator, options, client, locate, user, rights, infobaseHandle,
                            &rightsOptions, changeVersion, error);
}

// Masters are located by `LookupMasterInfobase`, so the client's function for this purpose is ignored.
int32_t Srv_OpenInfobaseEx(tagSRVSESSION* session, const char* locator, const tagTAVOPENOPTIONSA* options,
                           void* client, SrvLocateProc, void*, uint32_t* rights, tagSRVTAV** infobaseHandle,
                           const tagRMOPT* rightsOptions, uint32_t* changeVersion, char* error) {
  return RunApiCall(error, [&] {
    CSessionHndl& own = Get(session);
    const std::string file = Resolve(session, locator);
    CEngine& engine = CEngine::LoadServerFromUIL(own, file);
    own.RememberFolderOf(file);

    tagTAVOPENOPTIONSA complete;
    if (options) complete = CompleteOptions(*options);
    const tagTAVOPENOPTIONSA* openOptions = options ? &complete : nullptr;
    tagSRVSESSION* engineSession = own.GetSession(engine);
    const SrvTable& srv = engine.GetEntryPoints();
    return OpenHandle(
        std::make_unique<CInfobaseHndl>(own, engine), own.infobases, infobaseHandle, [&](tagSRVTAV** handle) {
          if (!srv.Srv_OpenInfobaseEx) {
            return srv.Srv_OpenInfobase(engineSession, file.c_str(), openOptions, client,
                                        LookupMasterInfobase, session, rights, handle, changeVersion, error);
          }
          return srv.Srv_OpenInfobaseEx(engineSession, file.c_str(), openOptions, client,
                                        LookupMasterInfobase, session, rights, handle, rightsOptions,
                                        changeVersion, error);
        });
  });
}

void Srv_CloseInfobase(tagSRVTAV* infobaseHandle) {
  CInfobaseHndl& infobase = Get(infobaseHandle);
  char error[SRV_ERROR_SIZE];
  while (!infobase.records.empty()) {
    Srv_CloseRecord(infobase.records.back().get(), nullptr, nullptr, 0, error);
  }
  while (!infobase.binders.empty()) Srv_DestroyBinder(infobase.binders.back().get());
  while (!infobase.objects.empty()) Srv_CloseObject(infobase.objects.back().get(), 0, error);
  infobase.srv.Srv_CloseInfobase(infobase.handle);
  RemoveHandle(infobase.session.infobases, infobase);
}

int32_t Srv_Validate(tagSRVTAV* infobaseHandle) {
  for (const auto& session : CSystem::Get().sessions) {
    for (const auto& infobase : session->infobases) {
      if (infobase.get() == infobaseHandle) return 1;
    }
  }
  return 0;
}
