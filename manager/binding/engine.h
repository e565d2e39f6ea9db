// The engines: each reads and writes the files of one format.
#pragma once

#include <string>

#include "manager/server_library.h"

namespace binding {

struct CSessionHndl;

class CEngine : public manager::CServerManagerDll {
 public:
  // The engine that makes new infobases.
  static constexpr char kCurrentEngineId[] = "1:Brixa 4 Infobase Server";

  explicit CEngine(std::string id) : id(std::move(id)) {}

  // Loads the engine when that has not happened yet. Null, with a text in `error`, when it can't be had.
  static CEngine* LoadServerFromID(const std::string& id, char* error);
  // The engine that reads this file. Throws when there is none.
  static CEngine& LoadServerFromUIL(CSessionHndl& session, const std::string& file);
  // Every engine that can be loaded.
  static void LoadAllServers();

  const std::string id;  // its name in the settings
};

}  // namespace binding
