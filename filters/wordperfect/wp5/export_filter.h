// Exports documents of WordPerfect 5.1.
#pragma once

#include "filters/wordperfect/writing/export_filter_base.h"

namespace wp::v5 {

class WP5xToFilter : public Writer {
 public:
  using Writer::Writer;

 private:
  std::unique_ptr<DocumentEncoderBase> MakeEncoder() override;
};

}  // namespace wp::v5
