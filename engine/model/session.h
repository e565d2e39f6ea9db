// What the handles of engine/srv.h stand for.
#pragma once

#include <list>
#include <memory>
#include <string>

#include "engine/srv.h"

namespace engine {

class CInfobase;

// A client's infobases. The one opened last stands first, a shadow before its master.
class CSession {
 public:
  CSession();
  ~CSession();  // closes the infobases without saving

  tagSRVTAV* Add(std::unique_ptr<CInfobase> infobase);
  void Close(tagSRVTAV* tav);
  const std::list<std::unique_ptr<tagSRVTAV>>& GetInfobases() const { return infobases_; }
  bool InfobaseIsOpen(const std::string& path) const;

  // A content session shares the processor less, and its queries may run beside others.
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
