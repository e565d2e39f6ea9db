// Puts back what an infobase was open for.
#pragma once

#include "common/exception.h"
#include "engine/model/infobase.h"

namespace engine {

// Made before something asks for more: others are kept out no longer than it takes, unless it is kept.
class AccessScope {
 public:
  explicit AccessScope(CInfobase& infobase)
      : infobase_(infobase), before_(infobase.GetFileTransaction().GetAccess()) {}
  ~AccessScope() {
    if (isKept_ || infobase_.GetFileTransaction().GetAccess() == before_) return;
    try {
      if (before_ == storage::kOpenForReading) infobase_.CheckIsSaved();  // reading drops what was changed
      infobase_.ChangeAccess(before_);
    } catch (const common::CException&) {  // then the file stays with us until the infobase is closed
    }
  }
  AccessScope(const AccessScope&) = delete;
  AccessScope& operator=(const AccessScope&) = delete;

  void Keep() { isKept_ = true; }  // until the infobase is saved

 private:
  CInfobase& infobase_;
  const storage::TAV_OPENTYPE before_;
  bool isKept_ = false;
};

}  // namespace engine
