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
    if (file_.ReadAt(at, piece.data(), piece.size()) != piece.size())
      CException::ThrowSystem(TAV_FAILED, file_.SystemError(), msg::kCannotOpen, {file_.GetPath()});
    take(piece);
  }
  take(waiting_);
}

std::vector<uint8_t> NewContent::Read() {
  if (stored_ == 0 && !failure_) return waiting_;
  std::vector<uint8_t> content;
  content.reserve(GetSize());
  Read([&](common::Bytes piece) { content.insert(content.end(), piece.begin(), piece.end()); });
  return content;
}

}  // namespace engine
