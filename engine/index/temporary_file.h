// A temporary file for data that doesn't fit into memory during an index update.
#pragma once

#include <cstdint>
#include <span>

#include "common/byte_reader_and_writer.h"
#include "common/encrypted_temp_file.h"

namespace engine {

// A temporary file. It is created when the first bytes are written, in the folder that the settings specify.
// It has no name, so that other programs can't open it. Even if this program crashes, the file disappears.
class CIndexFile {
 public:
  uint64_t Append(common::Bytes bytes);                // returns the offset of these bytes
  void Read(uint64_t offset, std::span<uint8_t> out);  // throws if not all bytes can be read

 private:
  common::EncryptedTempFile file_;
};

}  // namespace engine
