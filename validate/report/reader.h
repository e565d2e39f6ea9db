// The From filter of the report step. Its one file is the validation directory; it checks what is recorded
// there, writes the rest of the report, and saves what it has found bad.
#pragma once

#include "filters/kit/filter.h"

namespace validate {

class FrCheckLks : public flt::CFromFilter {
 public:
  using CFromFilter::CFromFilter;
  // TFERR_STEP_TEST when the option "Stop" is set and there are failures or errors.
  int32_t Parse(const std::string& directory) override;
};

}  // namespace validate
