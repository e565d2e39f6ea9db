// Data that is written to the output later. Small amounts are kept in memory, and larger ones in an encrypted
// temporary file. Errors are reported as errors in the output file.
#pragma once

#include <string>

#include "common/encrypted_temp_file.h"
#include "filters/kit/file_and_path_utilities.h"

namespace wp {

class OutputBuffer {
 public:
  explicit OutputBuffer(flt::OutputFile& output) : output_(output) {}

  void Write(std::string_view bytes);
  uint64_t Size() const { return stored_ + buffer_.size(); }
  void CopyToOutput();

 private:
  flt::OutputFile& output_;
  common::EncryptedTempFile file_;
  std::string buffer_;
  uint64_t stored_ = 0;
};

}  // namespace wp
