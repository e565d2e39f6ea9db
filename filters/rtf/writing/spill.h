// Bytes that wait for their place in the output: in memory while they are few, else in a file that nobody can
// read.
#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "common/secret_file.h"
#include "filters/kit/files.h"
#include "platform/temp_folder.h"

namespace rtf {

// The private folder of one document. Whatever fails in it fails the output.
class Scratch {
 public:
  explicit Scratch(flt::OutputFile& output) : output_(output) {}

  // A name that no file has. Empty when the folder can't be made.
  std::string NewPath();
  void Fail(const std::string& path, int error) { output_.FailWith(path, error); }
  bool HasFailed() const { return output_.GetResult() != 0; }

 private:
  flt::OutputFile& output_;
  platform::TempFolder folder_;
  uint64_t files_ = 0;
};

struct Range {
  uint64_t begin = 0, end = 0;
};

class CBufferedTempStream {
 public:
  using Taker = std::function<void(std::string_view)>;

  explicit CBufferedTempStream(Scratch& scratch) : scratch_(scratch) {}

  // Gives where the bytes lie.
  Range Write(std::string_view bytes) {
    const uint64_t begin = Size();
    buffer_ += bytes;
    if (buffer_.size() >= kBlockSize) Spill();
    return {begin, begin + bytes.size()};
  }
  uint64_t Size() const { return spilled_ + buffer_.size(); }
  void Reset() {
    buffer_.clear();
    spilled_ = 0;
  }
  // In pieces. Nothing is given after a failure.
  void Read(Range range, const Taker& take);
  void CopyToFile(flt::OutputFile& output);

 private:
  static constexpr size_t kBlockSize = 64 << 10;
  void Spill();

  Scratch& scratch_;
  common::SecretFile file_;
  std::string buffer_;
  uint64_t spilled_ = 0;
};

}  // namespace rtf
