// A client's session and its connections to servers.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "manager/system.h"

namespace manager {

class CInfobase;

// The part of a session that one server plug-in serves.
class CServer {
 public:
  CServer(CSession& session, const CServerManagerDll& library);
  ~CServer();

  // Calls an entry point with the session's handle in front and the error text behind; throws its failure.
  template <class Entry, class... Arguments>
  void CallServer(Entry entry, Arguments... arguments) {
    char error[SRV_ERROR_SIZE] = "";
    const int32_t result = entry(handle, arguments..., error);
    if (result != 0) ThrowServerError(result, error);
  }

  CSession& session;
  const SrvTable& srv;
  tagSRVSESSION* handle = nullptr;
  std::string key;       // the server part of the locator that made the connection
  std::string fullName;  // as the plug-in says it
  std::vector<std::unique_ptr<CInfobase>> infobases;
};

class CSession : public tagTAVSESSION {
 public:
  static CSession& Create();
  static void Destroy(CSession& session);

  // The connection for a locator with a server part. Makes it when there is none, and ends those without an
  // open infobase. Throws when no plug-in knows the server.
  CServer& FindServer(const std::string& locator);
  void SetContentSession();

  std::vector<std::unique_ptr<CServer>> servers;

 private:
  void CloseServer(CServer& server);
  CServer& Connect(const std::string& locator, const std::string& key);

  bool isContent_ = false;
};

inline CSession& Get(tagTAVSESSION* session) {
  return GetObjectFromHandle<CSession>(session);
}

// A locator without a server part belongs to the local server.
std::string AddServerToLocator(const char* locator);

}  // namespace manager
