// Temporary storage for parts of the output. Small amounts of data are kept in memory, and larger ones in an
// encrypted file.
#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "common/encrypted_temp_file.h"
#include "filters/kit/file_and_path_utilities.h"
#include "platform/temp_folder.h"

namespace rtf {

// The temporary folder of a document. Errors in this folder are reported as errors in the output file.
class TemporaryFiles {
 public:
  explicit TemporaryFiles(flt::OutputFile& output) : output_(output) {}

  // Returns the path of a new file, or an empty string if the folder can't be created.
  std::string MakeTemporaryPath();
  void SetFailure(const std::string& path, int error) { output_.SetFileError(path, error); }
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
  using DataCallback = std::function<void(std::string_view)>;

  explicit CBufferedTempStream(TemporaryFiles& scratch) : scratch_(scratch) {}

  // Returns the position of the written bytes.
  Range Write(std::string_view bytes) {
    const uint64_t begin = Size();
    buffer_ += bytes;
    if (buffer_.size() >= kBlockSize) FlushToFile();
    return {begin, begin + bytes.size()};
  }
  uint64_t Size() const { return flushedSize_ + buffer_.size(); }
  void Reset() {
    buffer_.clear();
    flushedSize_ = 0;
  }
  // Passes the bytes to `onData` in blocks. Stops after an error.
  void Read(Range range, const DataCallback& onData);
  void CopyToFile(flt::OutputFile& output);

 private:
  static constexpr size_t kBlockSize = 64 << 10;
  void FlushToFile();

  TemporaryFiles& scratch_;
  common::EncryptedTempFile file_;
  std::string buffer_;
  uint64_t flushedSize_ = 0;
};

}  // namespace rtf
