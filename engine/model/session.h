// The objects to which the session and infobase handles of engine/engine_interface.h refer.
#pragma once

#include <list>
#include <memory>
#include <string>

#include "engine/engine_interface.h"

namespace engine {

class CInfobase;

// The open infobases of a client. The one that was opened last comes first, so a shadow comes before its
// master.
class CSession {
 public:
  CSession();
  ~CSession();  // closes the infobases without saving

  tagSRVTAV* Add(std::unique_ptr<CInfobase> infobase);
  void Close(tagSRVTAV* tav);
  const std::list<std::unique_ptr<tagSRVTAV>>& GetInfobases() const { return infobases_; }
  bool InfobaseIsOpen(const std::string& path) const;

  // In a content session, long queries leave less processor time to other threads. Srv_BeginAsyncQuery can
  // also be used for infobases that can be edited, and not only for read-only ones.
  bool IsContentSession() const { return isContentSession_; }
  void SetContentSession() { isContentSession_ = true; }

 private:
  std::list<std::unique_ptr<tagSRVTAV>> infobases_;
  bool isContentSession_ = false;
};

}  // namespace engine

struct tagSRVSESSION {
  engine::CSession session;
};

struct tagSRVTAV {
  engine::CSession* session = nullptr;
  std::shared_ptr<engine::CInfobase> infobase;

  ~tagSRVTAV();
};
