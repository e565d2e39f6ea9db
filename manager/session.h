// A client's session, and its connections to servers. Servers are plug-ins that manage infobases.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "manager/system.h"

namespace manager {

class CInfobase;

// The connection between a session and a server plug-in.
class CServer {
 public:
  CServer(CSession& session, const CServerManagerDll& library);
  ~CServer();

  // Calls a server function, with the session's handle before the arguments and the error buffer after them.
  // Throws an exception if the call fails.
  template <class Entry, class... Arguments>
  void CallServer(Entry entry, Arguments... arguments) {
    char error[SRV_ERROR_SIZE] = "";
    const int32_t result = entry(handle, arguments..., error);
    if (result != 0) ThrowServerError(result, error);
  }

  CSession& session;
  const SrvTable& srv;
  tagSRVSESSION* handle = nullptr;
  std::string key;       // server part of the locator that was used to connect
  std::string fullName;  // the plug-in's name for the server
  std::vector<std::unique_ptr<CInfobase>> infobases;
};

class CSession : public tagTAVSESSION {
 public:
  static CSession& Create();
  static void Destroy(CSession& session);

  // Returns the connection for a locator that contains a server part. Connects if necessary, and closes other
  // connections that have no open infobase. Throws an exception if no plug-in supports this server.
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

// Adds the local server to a locator that doesn't contain a server.
std::string AddServerToLocator(const char* locator);

}  // namespace manager
