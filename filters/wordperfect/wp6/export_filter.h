// Exports documents of WordPerfect 6 and later.
#pragma once

#include "filters/wordperfect/writing/export_filter_base.h"

namespace wp::v6 {

class WP6xToFilter : public Writer {
 public:
  using Writer::Writer;

 private:
  std::unique_ptr<DocumentEncoderBase> MakeEncoder() override;
};

}  // namespace wp::v6
