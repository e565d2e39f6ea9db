// The reader of the report step. Its input is the validation directory. It checks the names that were saved
// there, writes the rest of the report, and marks the bad names in the directory.
#pragma once

#include "filters/kit/filter.h"

namespace validate {

class FrCheckLks : public flt::CFromFilter {
 public:
  using CFromFilter::CFromFilter;
  // Returns TFERR_STEP_TEST if the option "Stop" is set and the validation has found failures or errors.
  int32_t Parse(const std::string& directory) override;
};

}  // namespace validate
