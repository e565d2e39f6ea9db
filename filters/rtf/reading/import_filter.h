// Imports Rich Text Format. Paragraphs become records, outline numbers become levels, and footnotes and
// comments become popups.
#pragma once

#include "filters/kit/entry_point_macros.h"

namespace rtf {

class FromRTF : public flt::CFromFilter {
 public:
  using CFromFilter::CFromFilter;

  int32_t Parse(const std::string& path) override;
};

ISMYFILE IsRtfFile(const flt::FileCall& call);

}  // namespace rtf
