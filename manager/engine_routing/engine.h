// An engine is a library that reads and writes infobases of one file format.
#pragma once

#include <string>

#include "manager/engine_plugin_loader.h"

namespace engine_routing {

struct CSessionHndl;

class CEngine : public manager::CServerManagerDll {
 public:
  // The engine that creates new infobases.
  static constexpr char kCurrentEngineId[] = "1:Brixa 4 Infobase Server";

  explicit CEngine(std::string id) : id(std::move(id)) {}

  // Returns the engine with this ID and loads it if necessary. If this fails, returns null and stores a
  // message in `error`.
  static CEngine* LoadServerFromID(const std::string& id, char* error);
  // Returns the engine that can read this file. Throws an exception if there is none.
  static CEngine& LoadServerFromUIL(CSessionHndl& session, const std::string& file);
  // Loads all installed engines. Those that can't be loaded are ignored.
  static void LoadAllServers();

  const std::string id;  // name of the engine in the settings
};

}  // namespace engine_routing
