// `platform::CFile` as the storage engine uses it: a failure is thrown with its numbered message, and a lock
// waits for other programs.
#pragma once

#include <cstdint>
#include <string>

#include "platform/file.h"

namespace storage {

// How long others are waited for, in milliseconds: the option "TimeoutMilliseconds", or 30000.
uint32_t GetTimeoutMilliseconds();

// Tries again and again until a time is up, with pauses that grow from a moment to `longestPause`.
class RetryTimer {
 public:
  explicit RetryTimer(uint32_t timeLimit = GetTimeoutMilliseconds(), uint32_t maxPause = 10);
  bool WaitForRetry();  // false when the time is up

 private:
  int64_t end_;
  int64_t maxPause_;
  int64_t pause_ = 50;
};

class CEZFile {
 public:
  // Reads pages only when they are asked for: others may be writing those behind, and some network folders
  // then give everybody here the old content.
  int TryOpen(uint32_t flags, const std::string& name) {
    return file_.TryOpen(flags | platform::kOpenRandom, name);
  }
  int CreateTemp(uint32_t flags, const std::string& pattern) { return file_.CreateTemp(flags, pattern); }
  void Close() { file_.Close(); }
  bool IsOpen() const { return file_.IsOpen(); }
  // `CAFileLock` takes no locks on this file from now on. For files that only one program at a time has open.
  void DisableLocks() { needsLocks_ = false; }
  const std::string& GetPath() const { return file_.GetPath(); }
  uint32_t GetOpenFlags() const { return file_.GetOpenFlags(); }
  bool IsWritable() const { return file_.GetOpenFlags() & platform::kOpenWrite; }

  void ReadAt(uint64_t offset, void* buffer, size_t count);
  // The bytes that are there, at most `count`.
  size_t ReadAvailable(uint64_t offset, void* buffer, size_t count) {
    return file_.ReadAt(offset, buffer, count);
  }
  void WriteAt(uint64_t offset, const void* bytes, size_t count);
  uint64_t GetSize();
  void SetSize(uint64_t size);  // grows with reserved space, or cuts
  void Flush();
  void FlushDirectory();  // makes the name of a new file last

  bool TryLock(uint64_t offset, uint64_t length) { return file_.Lock(offset, length); }
  bool TryLockShared(uint64_t offset, uint64_t length) { return file_.LockShared(offset, length); }
  void Unlock(uint64_t offset, uint64_t length);
  bool TryUnlock(uint64_t offset, uint64_t length) { return file_.Unlock(offset, length); }
  bool IsLock(uint64_t offset, uint64_t length) { return file_.IsLock(offset, length); }
  bool HoldsLock(uint64_t offset, uint64_t length) const { return file_.HoldsLock(offset, length); }

  platform::CFile& Get() { return file_; }
  const platform::CFile& Get() const { return file_; }

 private:
  friend class CAFileLock;
  platform::CFile file_;
  bool needsLocks_ = true;
};

// A byte-range lock of a file. Waits for others up to the time-out, then throws msg::kCannotLock. Nothing is
// locked, and nothing given back, when the file already holds the whole range or needs no locks.
class CAFileLock {
 public:
  enum Kind { kExclusive, kShared };
  CAFileLock() = default;
  CAFileLock(CEZFile& file, uint64_t offset, uint64_t length, Kind kind = kExclusive) {
    Acquire(file, offset, length, kind);
  }
  ~CAFileLock();
  CAFileLock(const CAFileLock&) = delete;
  CAFileLock& operator=(const CAFileLock&) = delete;
  void Acquire(CEZFile& file, uint64_t offset, uint64_t length, Kind kind,
               uint32_t timeout = GetTimeoutMilliseconds());
  // An exclusive one, without waiting. False when others have locked some of it.
  bool TryAcquire(CEZFile& file, uint64_t offset, uint64_t length);
  void Release();

 private:
  CEZFile* file_ = nullptr;
  uint64_t offset_ = 0;
  uint64_t length_ = 0;
};

}  // namespace storage
