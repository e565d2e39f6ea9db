// Writes the bytes of all text as they are, and hands every other code on. It is not registered.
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
