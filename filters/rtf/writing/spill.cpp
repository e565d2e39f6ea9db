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

CBufferedTempStream::~CBufferedTempStream() {
  if (file_.IsOpen()) file_.Delete();  // else it goes with the folder
}

void CBufferedTempStream::Read(Range range, const Taker& take) {
  std::string block;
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
  if (!scratch_.HasFailed() && OpenFile() && !file_.WriteAt(spilled_, buffer_.data(), buffer_.size()))
    scratch_.Fail(file_.GetPath(), file_.SystemError());
  spilled_ += buffer_.size();
  buffer_.clear();
}

bool CBufferedTempStream::OpenFile() {
  if (file_.IsOpen()) return true;
  const std::string path = scratch_.NewPath();
  if (path.empty()) return false;
  const int error = file_.TryOpen(platform::kOpenWrite | platform::kOpenCreateNew, path);
  if (error) scratch_.Fail(path, error);
  return !error;
}

}  // namespace rtf
