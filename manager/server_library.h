// One server plug-in or engine: a library that exports the entry points of engine/srv.h.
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

  // Loads, binds and starts the library. Returns what its start returned, with the text in `error`. Throws
  // when there is no such library or it lacks a required entry point.
  int32_t Construct(const std::string& library, uint32_t locale, char* error);

  const SrvTable& GetEntryPoints() const { return table_; }  // the optional ones may be null

  // While the process ends, libraries are stopped but stay loaded: others may still call into them.
  static void DisableUnloading();

 private:
  void Load(const std::string& library);

  void* module_ = nullptr;
  SrvTable table_ = {};
  bool started_ = false;
};

}  // namespace manager
