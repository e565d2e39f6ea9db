// One text of all versions of a record, for its user to choose from.
//
// The versions follow each other, the shadow's first, each in a field that is named after it. The fields are
// made when the infobase does not have them.
#pragma once

#include <array>

#include "common/tavid.h"
#include "language/reconcile/srv_rec.h"

namespace language {

class VersionMerger {
 public:
  // Finds the fields of the versions that `options` asks for. Throws common::CException; so does Write.
  VersionMerger(RECONCILECALLBACK& table, uint32_t options);

  void Write(RECONCILECALLBACK& table) const;

 private:
  std::array<STAVID, 3> fields_{};  // in the order of the texts; zero: not asked for
};

}  // namespace language
