// The content of an object while a client is changing it. Small objects are kept in memory, and large ones in
// an encrypted temporary file.
#pragma once

#include <cstdint>
#include <vector>

#include "common/encrypted_temp_file.h"

namespace manager {

class EmbeddedObjectEditBuffer {
 public:
  explicit EmbeddedObjectEditBuffer(size_t maxMemorySize = 1 << 20) : maxMemorySize_(maxMemorySize) {}

  uint32_t GetSize() const { return size_; }
  // These functions throw an exception if the temporary file can't be created or written. If the content
  // becomes longer, new bytes are zero until they are written.
  void SetSize(uint32_t size);
  void Write(uint32_t offset, const void* bytes, uint32_t count);
  // Returns the number of bytes read, which is less than `count` at the end of the content.
  uint32_t Read(uint32_t offset, void* buffer, uint32_t count);

 private:
  void MoveToFile();

  size_t maxMemorySize_;
  uint32_t size_ = 0;
  std::vector<uint8_t> memory_;
  common::EncryptedTempFile file_;  // open as soon as the content has exceeded `maxMemorySize_`
};

}  // namespace manager
