#include "engine/model/new_content.h"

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

std::vector<uint8_t> NewContent::Read() {
  if (failure_) std::rethrow_exception(failure_);
  if (stored_ == 0) return waiting_;
  std::vector<uint8_t> content(stored_);
  if (file_.ReadAt(0, content.data(), content.size()) != content.size())
    CException::ThrowSystem(TAV_FAILED, file_.SystemError(), msg::kCannotOpen, {file_.GetPath()});
  content.insert(content.end(), waiting_.begin(), waiting_.end());
  return content;
}

}  // namespace engine
