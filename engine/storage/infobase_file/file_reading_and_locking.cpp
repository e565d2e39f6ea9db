/*
 * Turns failures of `platform::CFile` into exceptions that name the path and usually the byte
 * range, and implements locks that retry until a timeout. `CAFileLock::Acquire` makes an attempt,
 * then lets a `RetryTimer` pace the next ones. It remembers the file and range only after success,
 * so `Release` and the destructor undo just what was taken. The lock keeps a plain pointer, so the
 * `CEZFile` must outlive it.
 */
#include "engine/storage/infobase_file/file_reading_and_locking.h"

#include <algorithm>
#include <charconv>
#include <chrono>
#include <random>
#include <thread>
#include <utility>

#include "common/exception.h"
#include "common/registry_options.h"
#include "language/enu/strings.h"
#include "platform/clock.h"
#include "platform/error_text.h"

namespace storage {
namespace {

int64_t Now() {
  return static_cast<int64_t>(platform::GetMonotonicMicroseconds());
}

// Messages show 64-bit numbers as two halves: 0x500000003 becomes 5 and 3.
uint32_t High(uint64_t value) {
  return static_cast<uint32_t>(value >> 32);
}
uint32_t Low(uint64_t value) {
  return static_cast<uint32_t>(value);
}

// Throws an error after a failed write. If the disk is full, the message tells the user what to do.
[[noreturn]] void ThrowWriteFailed(const std::string& path, int error, uint64_t offset = 0,
                                   size_t count = 0) {
  if (error == platform::kDiskFull)
    common::CException::ThrowSystem(TAV_FAILED, error, msg::kDiskMayBeFull, {count, path});
  common::CException::ThrowSystem(TAV_FAILED, error, msg::kCannotWrite,
                                  {count, High(offset), Low(offset), path});
}

}  // namespace

uint32_t GetTimeoutMilliseconds() {
  // The setting is read at the first call only. Later changes have no effect until the program
  // restarts.
  static const uint32_t timeout = [] {
    const auto text =
        common::ReadOption(common::kBothRoots, "Software\\Brixa\\4\\Server", "TimeoutMilliseconds");
    uint32_t value = 0;
    // Text without a leading number, or with one that doesn't fit in 32 bits, leaves `value` at 0,
    // which selects the default. A configured 0 does the same.
    if (text) std::from_chars(text->data(), text->data() + text->size(), value);
    return value == 0 ? 30000 : value;
  }();
  return timeout;
}

RetryTimer::RetryTimer(uint32_t timeLimit, uint32_t maxPause)
    : end_(Now() + 1000 * int64_t{timeLimit}), maxPause_(1000 * int64_t{maxPause}) {}

bool RetryTimer::WaitForRetry() {
  const int64_t now = Now();
  if (now > end_) return false;
  // The length of the pause is random, so that two programs that block each other don't try again at the same
  // time.
  thread_local std::minstd_rand random(std::random_device{}());
  // The first `pause_` of 50 gives 25 to 74 microseconds. It then doubles up to `maxPause_`.
  const int64_t pause = pause_ / 2 + static_cast<int64_t>(random() % static_cast<uint64_t>(pause_));
  // The last sleep ends just after `end_`, so the caller gets one more attempt before the next
  // call returns false.
  std::this_thread::sleep_for(std::chrono::microseconds(std::min(pause, end_ - now + 1)));
  pause_ = std::min(2 * pause_, maxPause_);
  return true;
}

void CEZFile::ReadAt(uint64_t offset, void* buffer, size_t count) {
  if (file_.ReadAt(offset, buffer, count) == count) return;
  const int error = file_.SystemError();
  // A read can end early without a system error, at the end of the file. The message then needs a
  // substitute code.
  common::CException::ThrowSystem(TAV_FAILED, error ? error : platform::kFileIncomplete, msg::kCannotRead,
                                  {count, High(offset), Low(offset), GetPath()});
}

void CEZFile::WriteAt(uint64_t offset, const void* bytes, size_t count) {
  if (file_.WriteAt(offset, bytes, count)) return;
  ThrowWriteFailed(GetPath(), file_.SystemError(), offset, count);
}

uint64_t CEZFile::GetSize() {
  const uint64_t size = file_.GetSize();
  // An empty file also has size 0, so only the error code reveals a failure.
  if (size == 0 && file_.SystemError() != 0) {
    common::CException::ThrowSystem(TAV_FAILED, file_.SystemError(), msg::kCannotSeek, {0, 0, 2, GetPath()});
  }
  return size;
}

void CEZFile::SetSize(uint64_t size) {
  if (file_.ExpandSize(size)) return;
  common::CException::ThrowSystem(TAV_FAILED, file_.SystemError(), msg::kCannotResize,
                                  {High(size), Low(size), GetPath()});
}

void CEZFile::Flush() {
  if (int error = file_.Flush()) {
    ThrowWriteFailed(GetPath(), error);
  }
}

void CEZFile::FlushDirectory() {
  if (int error = platform::FlushDirectoryOf(GetPath())) {
    ThrowWriteFailed(GetPath(), error);
  }
}

void CEZFile::Unlock(uint64_t offset, uint64_t length) {
  if (TryUnlock(offset, length)) return;
  common::CException::ThrowSystem(TAV_FAILED, file_.SystemError(), msg::kCannotUnlock,
                                  {High(length), Low(length), High(offset), Low(offset), GetPath()});
}

void CAFileLock::Acquire(CEZFile& file, uint64_t offset, uint64_t length, Kind kind, uint32_t timeout) {
  Release();
  // `file_` stays null here. Otherwise, releasing this object would unlock bytes that an outer
  // lock still needs.
  if (!file.needsLocks_ || file.HoldsLock(offset, length)) return;
  auto take = [&] {
    return kind == kShared ? file.TryLockShared(offset, length) : file.TryLock(offset, length);
  };
  if (!take()) {
    // A closed file can't become lockable by waiting, so its time limit is 0.
    for (RetryTimer timer(file.IsOpen() ? timeout : 0); !take();) {
      if (timer.WaitForRetry()) continue;
      common::CException::ThrowSystem(TAV_FAILED, file.Get().SystemError(), msg::kCannotLock,
                                      {High(length), Low(length), High(offset), Low(offset), file.GetPath()});
    }
  }
  file_ = &file;
  offset_ = offset;
  length_ = length;
}

bool CAFileLock::TryAcquire(CEZFile& file, uint64_t offset, uint64_t length) {
  Release();
  if (!file.needsLocks_ || file.HoldsLock(offset, length)) return true;
  if (!file.TryLock(offset, length)) return false;
  file_ = &file;
  offset_ = offset;
  length_ = length;
  return true;
}

CAFileLock::~CAFileLock() {
  // A failure is ignored, because an exception that leaves a destructor ends the program.
  if (file_) file_->TryUnlock(offset_, length_);
}

void CAFileLock::Release() {
  // `file_` is cleared before unlocking, so a second call does nothing, and the destructor doesn't
  // try again if `Unlock` throws.
  if (CEZFile* file = std::exchange(file_, nullptr)) file->Unlock(offset_, length_);
}

}  // namespace storage
