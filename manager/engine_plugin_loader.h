// A library that exports the functions in engine/engine_interface.h. The manager loads such libraries as
// server plug-ins, and the binding loads them as engines.
#pragma once

#include <string>

#include "engine/engine_interface.h"

namespace manager {

class CServerManagerDll {
 public:
  CServerManagerDll() = default;
  ~CServerManagerDll();  // stops the library and unloads it
  CServerManagerDll(const CServerManagerDll&) = delete;
  CServerManagerDll& operator=(const CServerManagerDll&) = delete;

  // Loads the library, finds its functions and starts it. If the library can't be started, returns its result
  // code and stores its message in `error`. Throws an exception if the library doesn't exist or lacks a
  // required function.
  int32_t Construct(const std::string& library, uint32_t locale, char* error);

  const SrvTable& GetEntryPoints() const { return table_; }  // optional functions may be null

  // After this call, libraries are stopped but no longer unloaded. This is necessary when the process exits,
  // because other code may still call them.
  static void DisableUnloading();

 private:
  void Load(const std::string& library);

  void* module_ = nullptr;
  SrvTable table_ = {};
  bool started_ = false;
};

}  // namespace manager
