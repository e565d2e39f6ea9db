// Merges a record that was changed both in a shadow (by a reader) and in its master (by the publisher). The
// result is a single text that contains all versions, so that the user can choose between them.
//
// The versions come one after another, beginning with the shadow's version. Each one is in a field that has
// the name of the version. These fields are created if the infobase doesn't have them yet.
#pragma once

#include <array>

#include "common/tavid.h"
#include "language/record_merging/record_text_merging_interface.h"

namespace language {

class RecordVersionMerger {
 public:
  // Finds or creates the fields for the versions that `options` selects. This function and Write throw
  // common::CException after an error.
  RecordVersionMerger(RECONCILECALLBACK& callbacks, uint32_t options);

  void Write(RECONCILECALLBACK& callbacks) const;

 private:
  std::array<STAVID, 3> fields_{};  // in the order of the versions; zero if a version isn't needed
};

}  // namespace language
