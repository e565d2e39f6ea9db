// The bytes of a text file in blocks, as Windows-1252.
#pragma once

#include <string>

#include "filters/kit/filter.h"

namespace plain {

class TextInput {
 public:
  // A file that is UTF-8 throughout is converted, unless the options say what its bytes mean.
  TextInput(const flt::CFilter& reader, uikit::IZRStream& stream);

  // Empty at the end. Throws TFERR_FILE when the stream ends early.
  std::string_view Next();
  uint32_t GetPercent() const { return static_cast<uint32_t>(read_ * 100 / (size_ + 1)); }

 private:
  bool ReadBlock();
  bool IsUtf8();

  const flt::CFilter& reader_;
  uikit::IZRStream& stream_;
  const uint64_t size_;
  uint64_t read_ = 0;
  bool isUtf8_ = false;
  std::string bytes_, carried_, converted_;
};

// A control character that old word processors wrote for the section sign.
constexpr char kOldSectionSign = 21, kSectionSign = '\xA7';
constexpr uint32_t kNotText = 2016;

}  // namespace plain
