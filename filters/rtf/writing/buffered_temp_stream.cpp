#include "filters/rtf/writing/buffered_temp_stream.h"

#include <algorithm>

namespace rtf {

std::string TemporaryFiles::MakeTemporaryPath() {
  if (const int error = folder_.Create()) {
    SetFailure("RTF", error);
    return {};
  }
  // Other filters recognize "TMF" as the start of a temporary name, so they don't store it as the original
  // name of an object's file.
  return folder_.GetPath() + "/TMF" + std::to_string(++files_);
}

void CBufferedTempStream::Read(Range range, const DataCallback& onData) {
  std::string block;
  while (range.begin < std::min(range.end, flushedSize_) && !scratch_.HasFailed()) {
    block.resize(std::min<uint64_t>(std::min(range.end, flushedSize_) - range.begin, kBlockSize));
    if (file_.ReadAt(range.begin, block.data(), block.size()) != block.size())
      return scratch_.SetFailure(file_.GetPath(), file_.SystemError());
    onData(block);
    range.begin += block.size();
  }
  if (range.begin < range.end && !scratch_.HasFailed())
    onData(std::string_view(buffer_).substr(range.begin - flushedSize_, range.end - range.begin));
}

void CBufferedTempStream::CopyToFile(flt::OutputFile& output) {
  Read({0, Size()}, [&](std::string_view bytes) { output.Write(bytes); });
}

void CBufferedTempStream::FlushToFile() {
  if (!scratch_.HasFailed()) {
    constexpr char kPattern[] = "BrixaRtf.???";
    const int error = file_.IsOpen() ? 0 : file_.Create(kPattern);
    if (error)
      scratch_.SetFailure(kPattern, error);
    else if (!file_.WriteAt(flushedSize_, buffer_.data(), buffer_.size()))
      scratch_.SetFailure(file_.GetPath(), file_.SystemError());
  }
  flushedSize_ += buffer_.size();
  buffer_.clear();
}

}  // namespace rtf
