// What a client writes into a record or an object. It stays outside of the infobase until the handle is
// closed, so that closing can begin again and a failure leaves the old content. What it reads of an object
// waits here, too: that need not be whole in memory.
#pragma once

#include <cstdint>
#include <exception>
#include <functional>
#include <span>
#include <vector>

#include "common/bytes.h"
#include "common/encrypted_temp_file.h"

namespace engine {

class NewContent {
 public:
  using ChunkHandler = std::function<void(common::Bytes)>;

  // Once this has failed the content is incomplete: later calls, `Read` too, throw the same again.
  void Append(common::Bytes bytes);
  uint64_t GetSize() const { return fileSize_ + buffer_.size(); }
  // In pieces, all but the last of them large.
  void Read(const ChunkHandler& handleChunk);
  std::vector<uint8_t> Read();
  // Fewer bytes only at the end.
  size_t ReadAt(uint64_t offset, std::span<uint8_t> out);

 private:
  void MoveToFile();

  std::vector<uint8_t> buffer_;
  common::EncryptedTempFile file_;  // what came before
  uint64_t fileSize_ = 0;
  std::exception_ptr failure_;
};

}  // namespace engine
