// Puts back what an infobase was open for.
#pragma once

#include "common/exception.h"
#include "engine/model/infobase.h"

namespace engine {

// Made before something asks for more: others are kept out no longer than it takes, unless it is kept.
class RestoreAccessScope {
 public:
  explicit RestoreAccessScope(CInfobase& infobase)
      : infobase_(infobase), originalAccess_(infobase.GetFileTransaction().GetAccess()) {}
  ~RestoreAccessScope() {
    if (isKept_ || infobase_.GetFileTransaction().GetAccess() == originalAccess_) return;
    try {
      if (originalAccess_ == storage::kOpenForReading)
        infobase_.CheckIsSaved();  // reading drops what was changed
      infobase_.ChangeAccess(originalAccess_);
    } catch (const common::CException&) {  // then the file stays with us until the infobase is closed
    }
  }
  RestoreAccessScope(const RestoreAccessScope&) = delete;
  RestoreAccessScope& operator=(const RestoreAccessScope&) = delete;

  void KeepAccess() { isKept_ = true; }  // until the infobase is saved

 private:
  CInfobase& infobase_;
  const storage::TAV_OPENTYPE originalAccess_;
  bool isKept_ = false;
};

}  // namespace engine
