// Imports documents of WordPerfect 5.0 and 5.1. Every hard return ends a record.
#pragma once

#include "filters/kit/entry_point_macros.h"

namespace wp::v5 {

class Fr5xFilter : public flt::CFromFilter {
 public:
  using CFromFilter::CFromFilter;

  int32_t Parse(const std::string& path) override;
};

ISMYFILE IsMyFile(const flt::FileCall& call);

}  // namespace wp::v5
