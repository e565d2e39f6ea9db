// Where an index update puts what does not fit into memory.
#pragma once

#include <cstdint>
#include <span>

#include "common/bytes.h"
#include "common/encrypted_temp_file.h"

namespace engine {

// It is made with the first bytes, in the folder that the settings name, and has no name that others could
// open: nothing of it is left when the process ends, however it ends.
class CIndexFile {
 public:
  uint64_t Append(common::Bytes bytes);                // returns where they begin
  void Read(uint64_t offset, std::span<uint8_t> out);  // all of it, or an exception

 private:
  common::EncryptedTempFile file_;
};

}  // namespace engine
