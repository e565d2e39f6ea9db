// Imports documents of WordPerfect 6 and later. Each paragraph outside a table becomes a record.
#pragma once

#include "filters/kit/entry_point_macros.h"

namespace wp::v6 {

class WP6xFromFilter : public flt::CFromFilter {
 public:
  using CFromFilter::CFromFilter;

  int32_t Parse(const std::string& path) override;

 private:
  int32_t LogAndReturn(uint32_t messageId, int32_t result, flt::Inserts inserts = {}) const;
};

ISMYFILE IsMyFile(const flt::FileCall& call);

}  // namespace wp::v6
