// An export filter that writes text without changes and passes all other codes on to the framework. It isn't
// registered as a tool.
#pragma once

#include "filters/kit/filter.h"

namespace html {

class HTMLToFilter final : public flt::FileWriter {
 public:
  static constexpr uint32_t kMode = FLTMODE_STREAM;
  using FileWriter::FileWriter;

 private:
  int32_t Write(const flt::Code& code) override {
    if (code.code != TF_TEXT) return TavFltWriteCode(code);
    out_ << code.Text();
    return 0;
  }
};

}  // namespace html
