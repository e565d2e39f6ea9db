#include "manager/session.h"

#include <algorithm>

#include "common/ascii_case.h"
#include "common/infobase_locator.h"
#include "language/enu/strings.h"
#include "manager/infobase.h"

namespace manager {

CServer::CServer(CSession& session, const CServerManagerDll& library)
    : session(session), srv(library.GetEntryPoints()) {}

CServer::~CServer() = default;

CSession& CSession::Create() {
  CSystem& system = CSystem::Get();
  if (!system.IsStarted()) {
    throw common::CException(TAV_FAILED, "The Infobase Manager has not been properly initialized");
  }
  return *system.sessions.emplace_back(std::make_unique<CSession>());
}

void CSession::Destroy(CSession& session) {
  CSystem& system = CSystem::Get();
  while (!session.servers.empty()) session.CloseServer(*session.servers.front());
  system.DestroyLater(TakeFromList(system.sessions, session));
}

void CSession::CloseServer(CServer& server) {
  CSystem& system = CSystem::Get();
  std::shared_ptr<CServer> closed = TakeFromList(servers, server);
  std::vector<CInfobase*> open;
  for (const auto& infobase : closed->infobases) open.push_back(infobase.get());
  for (CInfobase* infobase : open)
    if (!infobase->isClosed) infobase->MarkClosed();
  system.RunLater([closed] {
    if (closed->handle) closed->srv.Srv_DestroySession(closed->handle);
  });
  system.DestroyLater(closed);
}

CServer& CSession::FindServer(const std::string& locator) {
  const size_t end = locator.find('>', 1);
  if (locator.empty() || end == std::string::npos)
    common::CException::Throw(TAV_FAILED, msg::kInvalidLocator, {locator});
  const std::string key = locator.substr(1, end - 1);

  CServer* found = nullptr;
  for (const auto& server : servers) {
    if (!found && common::EqualIgnoringAsciiCase(server->key, key)) found = server.get();
  }
  for (size_t i = 0; i < servers.size();) {
    if (servers[i].get() != found && servers[i]->infobases.empty()) {
      CloseServer(*servers[i]);
    } else {
      ++i;
    }
  }
  return found ? *found : Connect(locator, key);
}

CServer& CSession::Connect(const std::string& locator, const std::string& key) {
  char name[TAV_NAME_SIZE] = "";
  char error[SRV_ERROR_SIZE] = "";
  const auto& libraries = CSystem::Get().servers;
  const auto library = std::find_if(libraries.begin(), libraries.end(), [&](const auto& candidate) {
    return candidate->GetEntryPoints().Srv_GetFullServerName(locator.c_str(), name, error) == 0;
  });
  if (library == libraries.end()) common::CException::Throw(TAV_FAILED, msg::kServerNotFound, {key});

  for (const auto& server : servers) {
    if (&server->srv == &(*library)->GetEntryPoints() &&
        common::EqualIgnoringAsciiCase(server->fullName, name))
      return *server;
  }
  auto server = std::make_unique<CServer>(*this, **library);
  const int32_t result = server->srv.Srv_CreateSession(name, nullptr, server.get(), &server->handle, error);
  if (result != 0) ThrowMarkedServerError(result, error);
  if (isContent_ && server->srv.Srv_SetContentSession) server->srv.Srv_SetContentSession(server->handle);
  server->key = key;
  server->fullName = name;
  return *servers.emplace_back(std::move(server));
}

void CSession::SetContentSession() {
  for (const auto& server : servers) {
    if (server->srv.Srv_SetContentSession) server->srv.Srv_SetContentSession(server->handle);
  }
  isContent_ = true;
}

std::string AddServerToLocator(const char* locator) {
  if (!*locator || common::DoesServerExist(locator)) return locator;
  return common::BuildUIL(locator, {.server = "."});
}

namespace {

struct VolumeSearch {
  CServer& server;
  TavInfobaseProc proc;
  void* user;
};

void OnVolume(void* context, tagSRVTAV* handle) {
  const auto& search = *static_cast<VolumeSearch*>(context);
  const auto& infobases = search.server.infobases;
  const auto found = std::find_if(infobases.begin(), infobases.end(),
                                  [&](const auto& infobase) { return infobase->handle == handle; });
  if (found != infobases.end() && search.proc) search.proc(search.user, found->get());
}

}  // namespace
}  // namespace manager

using namespace manager;

int32_t Tav_CreateSession(tagTAVSESSION** session) {
  return RunApiCallAnytime([&] { *session = &CSession::Create(); });
}

void Tav_DestroySession(tagTAVSESSION* session) {
  RunApiCall([&] { CSession::Destroy(Get(session)); });
}

int32_t Tav_ValidateSession(tagTAVSESSION*) {
  return 1;
}

void Tav_DumpSession(tagTAVSESSION* session) {
  RunApiCall([&] {
    for (const auto& server : Get(session).servers) server->srv.Srv_DumpSession(server->handle);
  });
}

void Tav_SetContentSession(tagTAVSESSION* session) {
  RunApiCall([&] { Get(session).SetContentSession(); });
}

int32_t Tav_EnumInfobasesOnVolumeA(tagTAVSESSION* session, const char* locator, const char* path,
                                   TavInfobaseProc proc, void* user) {
  return RunApiCall([&] {
    CServer& server = Get(session).FindServer(locator);
    VolumeSearch search{server, proc, user};
    server.CallServer(server.srv.Srv_EnumInfobasesOnVolume, path, OnVolume, &search);
  });
}

int32_t Tav_EnumLanguageModulesA(tagTAVSESSION* session, const char* locator, TavModuleProc proc,
                                 void* user) {
  return RunApiCall([&] {
    CServer& server = Get(session).FindServer(locator);
    server.CallServer(server.srv.Srv_EnumLanguageModules, proc, user);
  });
}

int32_t Tav_GetLanguageModuleInfoA(tagTAVSESSION* session, const char* locator, const char* module,
                                   char* file, uint32_t* locale, uint32_t* codePage) {
  return RunApiCall([&] {
    CServer& server = Get(session).FindServer(locator);
    server.CallServer(server.srv.Srv_GetLanguageModuleInfo, module, file, locale, codePage);
  });
}
