// The new content of a record or an object that a client is writing. It is not stored in the infobase until
// the client closes the handle. Therefore, the old content is kept if anything fails, and closing can be
// repeated. Objects that a client reads are stored here as well, so that large ones don't have to fit into
// memory.
#pragma once

#include <cstdint>
#include <exception>
#include <functional>
#include <span>
#include <vector>

#include "common/byte_reader_and_writer.h"
#include "common/encrypted_temp_file.h"

namespace engine {

class DiskBackedBuffer {
 public:
  using ChunkHandler = std::function<void(common::Bytes)>;

  // If this fails, the content is incomplete. All later calls to `Append` and `Read` then throw the same
  // exception.
  void Append(common::Bytes bytes);
  uint64_t GetSize() const { return fileSize_ + buffer_.size(); }
  // Passes the content to `handleChunk` in large pieces. Only the last piece may be small.
  void Read(const ChunkHandler& handleChunk);
  std::vector<uint8_t> Read();
  // Returns the number of bytes that were read. This is less than requested only at the end of the content.
  size_t ReadAt(uint64_t offset, std::span<uint8_t> out);

 private:
  void MoveToTemporaryFile();

  std::vector<uint8_t> buffer_;
  common::EncryptedTempFile file_;  // contains everything before `buffer_`
  uint64_t fileSize_ = 0;
  std::exception_ptr failure_;
};

}  // namespace engine
