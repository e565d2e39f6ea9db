// Bytes that wait for their place in the output: in memory while they are few, else in a file that nobody can
// read. Whatever fails here fails the output.
#pragma once

#include <string>

#include "common/encrypted_temp_file.h"
#include "filters/kit/files.h"

namespace wp {

class WorkFile {
 public:
  explicit WorkFile(flt::OutputFile& output) : output_(output) {}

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
