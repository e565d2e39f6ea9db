// Sessions, and functions that don't require an open infobase.
#include <algorithm>
#include <filesystem>

#include "manager/engine_routing/system.h"
#include "platform/path.h"

namespace engine_routing {

// Infobases are closed before the engine sessions in which they were opened. The loop takes the
// first entry again and again, so it relies on Srv_CloseInfobase to remove that entry from
// `infobases`.
CSessionHndl::~CSessionHndl() {
  while (!infobases.empty()) Srv_CloseInfobase(infobases.front().get());
  for (const auto& [engine, session] : engineSessions_) engine->GetEntryPoints().Srv_DestroySession(session);
}

// Engines are compared by address. A session is recorded only after it has been created, so a
// failed attempt is repeated on the next call.
tagSRVSESSION* CSessionHndl::GetSession(const CEngine& engine) {
  for (const auto& [known, session] : engineSessions_) {
    if (known == &engine) return session;
  }
  tagSRVSESSION* session = nullptr;
  // Starts empty, so that the exception below gets a valid string even if the engine stores no
  // message.
  char error[SRV_ERROR_SIZE] = "";
  const int32_t result = engine.GetEntryPoints().Srv_CreateSession("", proc, user, &session, error);
  if (result != TAV_OK) throw common::CException(result, error);
  engineSessions_.emplace_back(&engine, session);
  return session;
}

void CSessionHndl::RememberFolderOf(const std::string& file) {
  // The absolute path keeps its meaning if the current directory changes later.
  std::string folder = std::filesystem::absolute(platform::ToNativePath(file)).parent_path();
  if (std::ranges::find(folders, folder) == folders.end()) folders.push_back(std::move(folder));
}

namespace {

// Calls `visit` for each installed engine, with the engine's functions and the client's session in this
// engine. Engines that refuse to create a session are skipped.
template <class Visit>
void ForEachEngine(CSessionHndl& session, Visit&& visit) {
  // This must come before the loop: loading appends to `engines`, which would invalidate the
  // iterators of a running loop.
  CEngine::LoadAllServers();
  for (const auto& engine : CSystem::Get().engines) {
    tagSRVSESSION* handle = nullptr;
    // GetSession throws if the engine refuses. `handle` then stays null, and the test below skips
    // this engine.
    RunApiCall(nullptr, [&] {
      handle = session.GetSession(*engine);
      return TAV_OK;
    });
    if (handle) visit(engine->GetEntryPoints(), handle);
  }
}

// Carries the client's procedure and its argument through the single context pointer that OnVolume
// receives.
struct VolumeSearch {
  CSessionHndl& session;
  SrvInfobaseProc proc;
  void* user;
};

// The engine reports its own handle, which the client doesn't know. This finds the client's handle
// for it; infobases that aren't open in this client session are not reported.
void OnVolume(void* context, tagSRVTAV* handle) {
  const auto& [session, proc, user] = *static_cast<VolumeSearch*>(context);
  const auto found =
      std::ranges::find(session.infobases, handle, [](const auto& infobase) { return infobase->handle; });
  if (found != session.infobases.end()) proc(user, found->get());
}

// Calls a function of the engine for the current file format. This engine also manages the language modules.
template <class Entry, class... Arguments>
int32_t CallCurrentEngine(Entry SrvTable::*entry, tagSRVSESSION* session, char* error,
                          Arguments... arguments) {
  return RunApiCall(error, [&]() -> int32_t {
    const CEngine* engine = CEngine::LoadServerFromID(CEngine::kCurrentEngineId, error);
    // LoadServerFromID has already stored the message in `error`.
    if (!engine) return TAV_FAILED;
    // `error` goes last, after the caller's arguments, so this helper suits only functions with
    // that parameter order.
    return (engine->GetEntryPoints().*entry)(Get(session).GetSession(*engine), arguments..., error);
  });
}

}  // namespace
}  // namespace engine_routing

using namespace engine_routing;

// The first parameter is ignored. No engine is contacted yet; GetSession creates the engine
// sessions when they are first needed.
int32_t Srv_CreateSession(const char*, SrvSessionProc proc, void* user, tagSRVSESSION** session,
                          char* error) {
  return RunApiCall(error, [&] {
    auto& sessions = CSystem::Get().sessions;
    *session = sessions.emplace_back(std::make_unique<CSessionHndl>(proc, user)).get();
    return TAV_OK;
  });
}

// Destroying the handle also closes its infobases and ends its engine sessions.
void Srv_DestroySession(tagSRVSESSION* session) {
  RemoveHandle(CSystem::Get().sessions, Get(session));
}

// Returns 1 for a known session and 0 for others, not a TAV result code. Only addresses are
// compared, so the pointer is never followed and may belong to a session that is already gone.
int32_t Srv_ValidateSession(tagSRVSESSION* session) {
  return std::ranges::any_of(CSystem::Get().sessions,
                             [&](const auto& known) { return known.get() == session; });
}

void Srv_DumpSession(tagSRVSESSION* session) {
  RunApiCall(nullptr, [&] {
    ForEachEngine(Get(session),
                  [](const SrvTable& srv, tagSRVSESSION* handle) { srv.Srv_DumpSession(handle); });
    return TAV_OK;
  });
}

void Srv_SetContentSession(tagSRVSESSION* session) {
  RunApiCall(nullptr, [&] {
    ForEachEngine(Get(session), [](const SrvTable& srv, tagSRVSESSION* handle) {
      // Engines without this optional function are passed over.
      if (srv.Srv_SetContentSession) srv.Srv_SetContentSession(handle);
    });
    return TAV_OK;
  });
}

int32_t Srv_EnumInfobasesOnVolume(tagSRVSESSION* session, const char* path, SrvInfobaseProc proc, void* user,
                                  char* error) {
  return RunApiCall(error, [&] {
    VolumeSearch search{Get(session), proc, user};
    int32_t result = TAV_OK;
    ForEachEngine(search.session, [&](const SrvTable& srv, tagSRVSESSION* handle) {
      // After the first failure, the remaining engines are not asked, and the result and message
      // of the failed one are kept. `search` is a local variable, so the engine may use it only
      // during this call.
      if (result == TAV_OK) result = srv.Srv_EnumInfobasesOnVolume(handle, path, OnVolume, &search, error);
    });
    return result;
  });
}

int32_t Srv_EnumLanguageModules(tagSRVSESSION* session, SrvModuleProc proc, void* user, char* error) {
  return CallCurrentEngine(&SrvTable::Srv_EnumLanguageModules, session, error, proc, user);
}

int32_t Srv_GetLanguageModuleInfo(tagSRVSESSION* session, const char* module, char* file, uint32_t* locale,
                                  uint32_t* codePage, char* error) {
  return CallCurrentEngine(&SrvTable::Srv_GetLanguageModuleInfo, session, error, module, file, locale,
                           codePage);
}
