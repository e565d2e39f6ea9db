/*
 * Keeps one block of bytes either in `memory_` or in `file_`, and decides which by asking whether
 * the file is open. SetSize is the place where content moves from memory to the file; Write grows
 * the content through it before storing anything. Nothing moves the content back, even if it
 * shrinks below the limit. `size_` is the valid length in both cases, and Read clips to it.
 */
#include "manager/embedded_object_edit_buffer.h"

#include <algorithm>
#include <cstring>

#include "common/exception.h"
#include "engine/srv_records.h"
#include "language/enu/strings.h"

namespace manager {
namespace {

constexpr char kPattern[] = "TMRES??.???";

}  // namespace

void EmbeddedObjectEditBuffer::MoveToFile() {
  if (const int error = file_.Create(kPattern)) {
    common::CException::ThrowSystem(TAV_FAILED, error, msg::kCannotCreateTemporaryFile, {kPattern});
  }
  // There is nothing to copy if the first SetSize on an empty buffer already exceeds the limit.
  if (!memory_.empty() && !file_.WriteAt(0, memory_.data(), memory_.size())) {
    // Fetched before Close, so that the code of the failed write is the one reported.
    const int error = file_.SystemError();
    // With the file closed, the other functions use `memory_` again, which still holds the whole
    // content.
    file_.Close();
    common::CException::ThrowSystem(TAV_FAILED, error, msg::kDiskMayBeFull, {memory_.size(), kPattern});
  }
  memory_ = {};
}

void EmbeddedObjectEditBuffer::SetSize(uint32_t size) {
  // With the default limit, 1,048,576 bytes stay in memory and 1,048,577 go to the file.
  if (!file_.IsOpen() && size > maxMemorySize_) MoveToFile();
  if (!file_.IsOpen()) {
    memory_.resize(size);
  } else if (!file_.SetSize(size)) {
    common::CException::ThrowSystem(TAV_FAILED, file_.SystemError(), msg::kCannotResize,
                                    {0, size, file_.GetPath()});
  }
  // Set last, so the old size remains valid if a step above throws.
  size_ = size;
}

void EmbeddedObjectEditBuffer::Write(uint32_t offset, const void* bytes, uint32_t count) {
  if (count == 0) return;
  // In 32 bits, offset 4,294,967,290 plus 10 would wrap to 4 and pass as a short write.
  const uint64_t end = uint64_t{offset} + count;
  if (end > UINT32_MAX) common::CException::Throw(TAV_FAILED, msg::kInvalidArgument, {3});
  if (end > size_) SetSize(static_cast<uint32_t>(end));
  if (!file_.IsOpen()) {
    memcpy(memory_.data() + offset, bytes, count);
  } else if (!file_.WriteAt(offset, bytes, count)) {
    common::CException::ThrowSystem(TAV_FAILED, file_.SystemError(), msg::kDiskMayBeFull,
                                    {count, file_.GetPath()});
  }
}

uint32_t EmbeddedObjectEditBuffer::Read(uint32_t offset, void* buffer, uint32_t count) {
  if (offset >= size_) return 0;
  // With size 12, offset 10 and count 5, this gives 2. The test above keeps the subtraction from
  // wrapping.
  count = std::min(count, size_ - offset);
  if (!file_.IsOpen()) {
    if (count > 0) memcpy(buffer, memory_.data() + offset, count);
  } else if (file_.ReadAt(offset, buffer, count) != count) {
    common::CException::ThrowSystem(TAV_FAILED, file_.SystemError(), msg::kCannotRead,
                                    {count, 0, offset, file_.GetPath()});
  }
  return count;
}

}  // namespace manager
