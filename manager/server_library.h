// A server plug-in or an engine. Both are libraries that export the functions in engine/srv.h.
#pragma once

#include <string>

#include "engine/srv.h"

namespace manager {

class CServerManagerDll {
 public:
  CServerManagerDll() = default;
  ~CServerManagerDll();  // stops the library and unloads it
  CServerManagerDll(const CServerManagerDll&) = delete;
  CServerManagerDll& operator=(const CServerManagerDll&) = delete;

  // Loads the library, finds its functions and starts it. Returns the result of the start, with a message in
  // `error`. Throws an exception if the library doesn't exist or lacks a required function.
  int32_t Construct(const std::string& library, uint32_t locale, char* error);

  const SrvTable& GetEntryPoints() const { return table_; }  // optional functions may be null

  // From now on, libraries are stopped but not unloaded. This is necessary when the process exits, because
  // others may still call them.
  static void DisableUnloading();

 private:
  void Load(const std::string& library);

  void* module_ = nullptr;
  SrvTable table_ = {};
  bool started_ = false;
};

}  // namespace manager
