// The content of an object while a client works on it: in memory, or when it grows large in a temporary file
// that only its owner can read.
#pragma once

#include <cstdint>
#include <vector>

#include "common/encrypted_temp_file.h"

namespace manager {

class ObjectCopy {
 public:
  explicit ObjectCopy(size_t maxMemorySize = 1 << 20) : maxMemorySize_(maxMemorySize) {}

  uint32_t GetSize() const { return size_; }
  // These throw when the temporary file fails. What grows is filled with zero bytes.
  void SetSize(uint32_t size);
  void Write(uint32_t offset, const void* bytes, uint32_t count);
  // The number of bytes read; fewer at the end.
  uint32_t Read(uint32_t offset, void* buffer, uint32_t count);

 private:
  void MoveToFile();

  size_t maxMemorySize_;
  uint32_t size_ = 0;
  std::vector<uint8_t> memory_;
  common::EncryptedTempFile file_;  // open once the content has left the memory
};

}  // namespace manager
