/*
 * Collects bytes in memory and moves them to an encrypted temporary file whenever more than 8 MiB
 * have gathered. The content is always the file followed by `buffer_`, and `fileSize_` marks the
 * border between them, which the reading functions use to join both parts.
 */
#include "engine/model/disk_backed_buffer.h"

#include <algorithm>

#include "common/exception.h"
#include "language/enu/strings.h"

namespace engine {

using common::CException;

namespace {

constexpr size_t kMaxInMemory = 8 << 20;
constexpr char kPattern[] = "TavNew?????.tmp";

}  // namespace

void DiskBackedBuffer::Append(common::Bytes bytes) {
  if (failure_) std::rethrow_exception(failure_);
  try {
    buffer_.insert(buffer_.end(), bytes.begin(), bytes.end());
    // The limit is checked after the insertion, so a large piece is in memory as a whole before it
    // is moved.
    if (buffer_.size() > kMaxInMemory) MoveToTemporaryFile();
  } catch (...) {
    failure_ = std::current_exception();
    throw;
  }
}

void DiskBackedBuffer::MoveToTemporaryFile() {
  if (!file_.IsOpen())
    if (const int error = file_.Create(kPattern))
      CException::ThrowSystem(TAV_FAILED, error, msg::kCannotCreateTemporaryFile, {kPattern});
  if (!file_.WriteAt(fileSize_, buffer_.data(), buffer_.size()))
    CException::ThrowSystem(TAV_FAILED, file_.SystemError(), msg::kDiskMayBeFull,
                            {buffer_.size(), file_.GetPath()});
  // Both parts change only after the write has succeeded, and the size must be added before
  // `buffer_` is cleared.
  fileSize_ += buffer_.size();
  buffer_.clear();
}

void DiskBackedBuffer::Read(const ChunkHandler& handleChunk) {
  if (failure_) std::rethrow_exception(failure_);
  std::vector<uint8_t> chunk;
  for (uint64_t at = 0; at < fileSize_; at += chunk.size()) {
    chunk.resize(std::min<uint64_t>(fileSize_ - at, kMaxInMemory));
    ReadAt(at, chunk);
    handleChunk(chunk);
  }
  // This call is made even if `buffer_` is empty, so empty content gives one empty piece.
  handleChunk(buffer_);
}

size_t DiskBackedBuffer::ReadAt(uint64_t offset, std::span<uint8_t> out) {
  if (offset >= GetSize()) return 0;
  out = out.first(std::min<uint64_t>(out.size(), GetSize() - offset));
  // Example: with 100 bytes in the file and 20 in `buffer_`, a request for 50 at offset 90 is cut
  // to 30. 10 come from the file and 20 from the start of `buffer_`, since 90 + 10 - 100 = 0.
  const size_t fromFile = offset < fileSize_ ? std::min<uint64_t>(out.size(), fileSize_ - offset) : 0;
  if (fromFile > 0 && file_.ReadAt(offset, out.data(), fromFile) != fromFile)
    CException::ThrowSystem(TAV_FAILED, file_.SystemError(), msg::kCannotOpen, {file_.GetPath()});
  if (const auto rest = out.subspan(fromFile); !rest.empty())
    std::copy_n(buffer_.begin() + (offset + fromFile - fileSize_), rest.size(), rest.begin());
  return out.size();
}

std::vector<uint8_t> DiskBackedBuffer::Read() {
  // After a failure the shortcut is skipped, so that the other `Read` throws the stored exception.
  if (fileSize_ == 0 && !failure_) return buffer_;
  std::vector<uint8_t> content;
  content.reserve(GetSize());
  Read([&](common::Bytes chunk) { content.insert(content.end(), chunk.begin(), chunk.end()); });
  return content;
}

}  // namespace engine
