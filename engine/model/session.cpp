/*
 * Owns a client's open infobases through a list of handles. Add puts a new handle at the front,
 * and destroying a handle, by Close or with the session, marks its infobase as closed.
 */
#include "engine/model/session.h"

#include <algorithm>

#include "engine/model/infobase.h"

// Other holders of the shared pointer can keep the infobase alive beyond this handle.
tagSRVTAV::~tagSRVTAV() {
  if (infobase) infobase->MarkClosed();
}

namespace engine {

CSession::CSession() = default;

// Removes from the front, so that a shadow goes before its master.
CSession::~CSession() {
  while (!infobases_.empty()) infobases_.pop_front();
}

tagSRVTAV* CSession::Add(std::unique_ptr<CInfobase> infobase) {
  auto tav = std::make_unique<tagSRVTAV>();
  tav->session = this;
  tav->infobase = std::move(infobase);
  infobases_.push_front(std::move(tav));
  return infobases_.front().get();
}

void CSession::Close(tagSRVTAV* tav) {
  auto found =
      std::find_if(infobases_.begin(), infobases_.end(), [tav](const auto& own) { return own.get() == tav; });
  // A handle that isn't in this session is ignored.
  if (found != infobases_.end()) infobases_.erase(found);
}

bool CSession::InfobaseIsOpen(const std::string& path) const {
  return std::any_of(infobases_.begin(), infobases_.end(), [&path](const auto& tav) {
    return tav->infobase->GetView().GetFile().IsSameFile(path);
  });
}

}  // namespace engine
