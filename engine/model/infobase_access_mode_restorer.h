// Restores the open type of an infobase after an operation. The open type determines what this user and
// others can do, for example only read the infobase, or edit it exclusively.
#pragma once

#include "common/exception.h"
#include "engine/model/infobase.h"

namespace engine {

// Create this object before an operation that may need a higher open type than the current one, such as
// exclusive access. The destructor restores the old open type, so that others can edit the infobase again,
// unless `KeepAccess` was called.
class InfobaseAccessModeRestorer {
 public:
  explicit InfobaseAccessModeRestorer(CInfobase& infobase)
      : infobase_(infobase), originalAccess_(infobase.GetFileTransaction().GetAccess()) {}
  ~InfobaseAccessModeRestorer() {
    if (isKept_ || infobase_.GetFileTransaction().GetAccess() == originalAccess_) return;
    try {
      if (originalAccess_ == storage::kOpenForReading)
        // Changing to read-only access would discard unsaved changes. If there are any, this call throws, and
        // the open type isn't changed.
        infobase_.CheckIsSaved();
      infobase_.ChangeAccess(originalAccess_);
    } catch (const common::CException&) {  // the infobase keeps the higher open type until it is closed
    }
  }
  InfobaseAccessModeRestorer(const InfobaseAccessModeRestorer&) = delete;
  InfobaseAccessModeRestorer& operator=(const InfobaseAccessModeRestorer&) = delete;

  void KeepAccess() { isKept_ = true; }  // keeps the new open type until the infobase is saved

 private:
  CInfobase& infobase_;
  const storage::TAV_OPENTYPE originalAccess_;
  bool isKept_ = false;
};

}  // namespace engine
