/*
 * Collects content of any length while keeping little of it in memory. Appended bytes gather in
 * `waiting_`; when that grows too large, all of it goes to the end of a temporary file. The
 * content is therefore the first `stored_` bytes from the file, followed by `waiting_`, and both
 * ways of reading join the two parts in this order.
 */
#include "engine/model/new_content.h"

#include <algorithm>

#include "common/exception.h"
#include "language/enu/strings.h"

namespace engine {

using common::CException;

namespace {

constexpr size_t kMostInMemory = 8 << 20;
constexpr char kPattern[] = "TavNew?????.tmp";

}  // namespace

void NewContent::Append(common::Bytes bytes) {
  if (failure_) std::rethrow_exception(failure_);
  try {
    waiting_.insert(waiting_.end(), bytes.begin(), bytes.end());
    // Exactly 8 MiB still stay in memory; one byte more moves the whole buffer.
    if (waiting_.size() > kMostInMemory) MoveToFile();
  } catch (...) {
    failure_ = std::current_exception();
    throw;
  }
}

void NewContent::MoveToFile() {
  if (!file_.IsOpen())
    if (const int error = file_.Create(kPattern))
      CException::ThrowSystem(TAV_FAILED, error, msg::kCannotCreateTemporaryFile, {kPattern});
  if (!file_.WriteAt(stored_, waiting_.data(), waiting_.size()))
    CException::ThrowSystem(TAV_FAILED, file_.SystemError(), msg::kDiskMayBeFull,
                            {waiting_.size(), file_.GetPath()});
  stored_ += waiting_.size();
  waiting_.clear();
}

void NewContent::Read(const Take& take) {
  if (failure_) std::rethrow_exception(failure_);
  std::vector<uint8_t> piece;
  for (uint64_t at = 0; at < stored_; at += piece.size()) {
    piece.resize(std::min<uint64_t>(stored_ - at, kMostInMemory));
    ReadAt(at, piece);
    take(piece);
  }
  take(waiting_);
}

size_t NewContent::ReadAt(uint64_t offset, std::span<uint8_t> out) {
  // Must come first: the subtraction below is unsigned and would wrap around for an offset past
  // the end.
  if (offset >= GetSize()) return 0;
  out = out.first(std::min<uint64_t>(out.size(), GetSize() - offset));
  // With 100 bytes in the file and 20 waiting, a read of 30 at offset 90 takes 10 from the file
  // and 20 from `waiting_`, starting at index 90 + 10 - 100 = 0.
  const size_t fromFile = offset < stored_ ? std::min<uint64_t>(out.size(), stored_ - offset) : 0;
  if (fromFile > 0 && file_.ReadAt(offset, out.data(), fromFile) != fromFile)
    CException::ThrowSystem(TAV_FAILED, file_.SystemError(), msg::kCannotOpen, {file_.GetPath()});
  if (const auto rest = out.subspan(fromFile); !rest.empty())
    std::copy_n(waiting_.begin() + (offset + fromFile - stored_), rest.size(), rest.begin());
  return out.size();
}

std::vector<uint8_t> NewContent::Read() {
  // After a failure this shortcut is skipped, so that the other `Read` throws the stored
  // exception.
  if (stored_ == 0 && !failure_) return waiting_;
  std::vector<uint8_t> content;
  content.reserve(GetSize());
  Read([&](common::Bytes piece) { content.insert(content.end(), piece.begin(), piece.end()); });
  return content;
}

}  // namespace engine
