// Adapts `platform::CFile` to the storage engine: errors are thrown as exceptions with a numbered message,
// and locks wait for other programs.
#pragma once

#include <cstdint>
#include <string>

#include "engine/storage/infobase_file/file_owner_process.h"
#include "platform/file.h"

namespace storage {

// How long this program waits for others, in milliseconds. The setting "TimeoutMilliseconds" changes the
// default of 30000.
uint32_t GetTimeoutMilliseconds();

// Controls a loop that repeats an attempt until a time limit is reached. The pauses between the attempts
// start very short and get longer, up to `maxPause` milliseconds.
class RetryTimer {
 public:
  explicit RetryTimer(uint32_t timeLimit = GetTimeoutMilliseconds(), uint32_t maxPause = 10);
  bool WaitForRetry();  // pauses; returns false if the time limit was reached

 private:
  int64_t end_;
  int64_t maxPause_;
  int64_t pause_ = 50;
};

class CEZFile {
 public:
  // The flag kOpenRandom turns off read-ahead by the operating system. Read-ahead could load pages while
  // other programs are writing them. Some network folders would then show the old content to all programs on
  // this machine.
  int TryOpen(uint32_t flags, const std::string& name) {
    return file_.TryOpen(flags | platform::kOpenRandom, name);
  }
  int CreateTemp(uint32_t flags, const std::string& pattern) { return file_.CreateTemp(flags, pattern); }
  void Close() { file_.Close(); }
  bool IsOpen() const { return file_.IsOpen(); }
  // From now on, `CAFileLock` doesn't lock anything in this file. Use this for files that are never open in
  // more than one program.
  void DisableLocks() { needsLocks_ = false; }
  const std::string& GetPath() const { return file_.GetPath(); }
  uint32_t GetOpenFlags() const { return file_.GetOpenFlags(); }
  bool IsWritable() const { return file_.GetOpenFlags() & platform::kOpenWrite; }

  void ReadAt(uint64_t offset, void* buffer, size_t count);
  // Reads up to `count` bytes. Returns how many bytes were read, which is less at the end of the file.
  size_t ReadAvailable(uint64_t offset, void* buffer, size_t count) {
    return file_.ReadAt(offset, buffer, count);
  }
  void WriteAt(uint64_t offset, const void* bytes, size_t count);
  uint64_t GetSize();
  void SetSize(uint64_t size);  // reserves disk space if the file grows
  void Flush();
  void FlushDirectory();  // ensures that the name of a new file is still there after a power loss

  // If the file belongs to another process (see `FileOwnerProcess`), these functions do nothing and report
  // success. Otherwise, they would replace or release the locks of that process.
  bool TryLock(uint64_t offset, uint64_t length) { return owner_.IsOther() || file_.Lock(offset, length); }
  bool TryLockShared(uint64_t offset, uint64_t length) {
    return owner_.IsOther() || file_.LockShared(offset, length);
  }
  void Unlock(uint64_t offset, uint64_t length);
  bool TryUnlock(uint64_t offset, uint64_t length) {
    return owner_.IsOther() || file_.Unlock(offset, length);
  }

  bool IsLock(uint64_t offset, uint64_t length) { return file_.IsLock(offset, length); }
  bool HoldsLock(uint64_t offset, uint64_t length) const { return file_.HoldsLock(offset, length); }

  platform::CFile& Get() { return file_; }
  const platform::CFile& Get() const { return file_; }

 private:
  friend class CAFileLock;

  FileOwnerProcess owner_;
  platform::CFile file_;
  bool needsLocks_ = true;
};

// A lock on a range of bytes in a file. If another program has locked the range, this waits, and throws
// msg::kCannotLock after the timeout. If `file` already holds a lock on the entire range, or doesn't need any
// locks, this object neither locks nor unlocks anything.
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
  // Takes an exclusive lock without waiting. Returns false if others have locked a part of the range.
  bool TryAcquire(CEZFile& file, uint64_t offset, uint64_t length);
  void Release();

 private:
  CEZFile* file_ = nullptr;
  uint64_t offset_ = 0;
  uint64_t length_ = 0;
};

}  // namespace storage
