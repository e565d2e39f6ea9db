#include "filters/wordperfect/writing/output_buffer.h"

#include <algorithm>

namespace wp {
namespace {

constexpr size_t kBlockSize = 64 << 10;
constexpr char kPattern[] = "BrixaTxt.???";

}  // namespace

void OutputBuffer::Write(std::string_view bytes) {
  buffer_ += bytes;
  if (buffer_.size() < kBlockSize || output_.GetResult()) return;
  if (const int error = file_.IsOpen() ? 0 : file_.Create(kPattern))
    return output_.SetFileError(kPattern, error);
  // Only write complete blocks. Otherwise, the start of the last block would have to be encrypted again when
  // its rest is written.
  const size_t whole = buffer_.size() / kBlockSize * kBlockSize;
  if (!file_.WriteAt(stored_, buffer_.data(), whole))
    return output_.SetFileError(file_.GetPath(), file_.SystemError());
  stored_ += whole;
  buffer_.erase(0, whole);
}

void OutputBuffer::CopyToOutput() {
  std::string block;
  for (uint64_t at = 0; at < stored_ && !output_.GetResult(); at += block.size()) {
    block.resize(std::min<uint64_t>(stored_ - at, kBlockSize));
    if (file_.ReadAt(at, block.data(), block.size()) != block.size())
      return output_.SetFileError(file_.GetPath(), file_.SystemError());
    output_.Write(block);
  }
  output_.Write(buffer_);
}

}  // namespace wp
