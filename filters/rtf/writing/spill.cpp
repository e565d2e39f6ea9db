/*
 * Names temporary files and keeps the bytes of a stream in two parts: the first spilled_ bytes in
 * a file, the later ones in buffer_. Offsets run through both, so a Range stays valid when its
 * bytes move to the file. A failure is passed to the output, and streams give nothing after it.
 */
#include "filters/rtf/writing/spill.h"

#include <algorithm>

namespace rtf {

std::string Scratch::NewPath() {
  if (const int error = folder_.Create()) {
    Fail("RTF", error);
    return {};
  }
  // Such a name is not taken for that of an object's original file.
  return folder_.GetPath() + "/TMF" + std::to_string(++files_);
}

void CBufferedTempStream::Read(Range range, const Taker& take) {
  std::string block;
  // With spilled_ at 70000, reading 60000 to 70500 takes 10000 bytes from the file here and 500
  // from buffer_ below.
  while (range.begin < std::min(range.end, spilled_) && !scratch_.HasFailed()) {
    block.resize(std::min<uint64_t>(std::min(range.end, spilled_) - range.begin, kBlockSize));
    if (file_.ReadAt(range.begin, block.data(), block.size()) != block.size())
      return scratch_.Fail(file_.GetPath(), file_.SystemError());
    take(block);
    range.begin += block.size();
  }
  if (range.begin < range.end && !scratch_.HasFailed())
    take(std::string_view(buffer_).substr(range.begin - spilled_, range.end - range.begin));
}

void CBufferedTempStream::CopyToFile(flt::OutputFile& output) {
  Read({0, Size()}, [&](std::string_view bytes) { output.Write(bytes); });
}

void CBufferedTempStream::Spill() {
  if (!scratch_.HasFailed()) {
    constexpr char kPattern[] = "BrixaRtf.???";
    const int error = file_.IsOpen() ? 0 : file_.Create(kPattern);
    if (error)
      scratch_.Fail(kPattern, error);
    else if (!file_.WriteAt(spilled_, buffer_.data(), buffer_.size()))
      scratch_.Fail(file_.GetPath(), file_.SystemError());
  }
  // This happens even after a failure, so that Size stays consistent and the buffer doesn't grow.
  spilled_ += buffer_.size();
  buffer_.clear();
}

}  // namespace rtf
