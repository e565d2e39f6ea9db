// One open file: positioned reads and writes, byte-range locks and share modes.
#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <string>
#include <vector>

namespace platform {

enum OpenFlags : uint32_t {
  kOpenShared = 1,  // others may read and write; byte-range locks are used
  kOpenWrite = 2,
  kOpenReplace = 16,           // create, replacing what is there
  kOpenFallBackToRead = 32,    // on a sharing or access failure open for reading only
  kOpenFallBackToShared = 64,  // on a sharing failure open shared
  kOpenCreateNew = 256,        // create, failing when the file exists
  kOpenRandom = 512,
  kOpenSequential = 1024,
  kOpenWriteThrough = 2048,
  kOpenNameless = 4096,  // a temporary file loses its name at once: a crash leaves nothing behind
  kOpenPrivate = 8192,   // a new file is this user's alone until it takes the permissions of another
};

// The error numbers that callers compare and messages show. Others are the system's own plus 1000.
enum FileError : int {
  kFileNotFound = 2,
  kPathNotFound = 3,
  kAccessDenied = 5,
  kSharingViolation = 32,
  kLockViolation = 33,
  kFileExists = 80,
  kDiskFull = 112,
};

// No operation throws. What fails says so by its result, and `SystemError` has the number.
class CFile {
 public:
  CFile() = default;
  ~CFile();
  CFile(const CFile&) = delete;
  CFile& operator=(const CFile&) = delete;

  int TryOpen(uint32_t flags, const std::string& name);  // 0 or a FileError
  // Makes a new file from a pattern whose question marks become random digits. Never opens, follows or
  // replaces what exists. Deleted when closed.
  int CreateTemp(uint32_t flags, const std::string& pattern);
  // Opens the file again with other flags, which ends its locks: 0, or an error, and it stays as it is.
  int ChangeOpenType(uint32_t flags);
  // Lets others write, or keeps them from it (kSharingViolation when somebody does): 0 or an error. The file
  // stays open and keeps its locks.
  int ChangeSharing(bool shared);
  // For a network folder whose connection broke, which ends for good whatever was open there: goes on with
  // the file that has the name now, and keeps the locks. 0 or an error.
  int Reconnect();
  // Whoever may read or write that file may do the same with this one; or only those who may write it.
  int TakePermissionsOf(const std::string& path, bool writersOnly = false);
  void Close();
  // Closes the file and deletes it, this very one and no other that has got its name since. Not when somebody
  // else has it open (kSharingViolation), or when `confirm`, asked once nobody can open it, says no.
  int Delete(const std::function<bool()>& confirm = {});
  // Closes the file and lets another one take its name, under the same conditions.
  int ReplaceWith(const std::string& other);

  bool IsOpen() const { return descriptor_ >= 0; }
  bool IsAt(const std::string& path) const;  // the path leads to this very file
  // Its name no longer leads here: somebody has deleted, renamed, moved or replaced the file, or a folder
  // above it, while it was open here.
  bool IsGone() const;
  bool IsReplaced() const;  // another file has its name
  // Tells this file from its copies, also when it is renamed or moved. 0: the volume can't tell.
  uint32_t GetMark() const;
  // Goes on under the name that the file has got since. False when it has none, or lies in a trash.
  bool Follow();
  const std::string& GetPath() const { return path_; }
  uint32_t GetOpenFlags() const { return flags_; }
  int SystemError() const { return error_; }

  size_t ReadAt(uint64_t offset, void* buffer, size_t count);  // bytes read; 0 on failure
  bool WriteAt(uint64_t offset, const void* buffer, size_t count);
  bool SetSize(uint64_t size);     // only ever cuts
  bool ExpandSize(uint64_t size);  // grows with reserved space, or cuts
  uint64_t GetSize();              // on failure 0, and SystemError is not 0
  // 0, or the system's error. After an error nothing is known of the writes since the last good flush.
  int Flush();
  // The next reads see what other machines have written by now, also where a network folder's content is
  // remembered here.
  void ForgetCached();

  // Locks belong to this handle, between processes and within one. They never wait. A range that overlaps
  // one that this handle holds counts as locked. Only exact ranges are unlocked. Two handles that only read
  // and ask for the same range at the same moment may both be refused, so that whoever tries again waits a
  // little, and not always the same time.
  bool Lock(uint64_t offset, uint64_t length);
  bool LockShared(uint64_t offset, uint64_t length);
  bool Unlock(uint64_t offset, uint64_t length);
  bool IsLock(uint64_t offset, uint64_t length);       // held by anybody, this handle too; takes nothing
  bool Holds(uint64_t offset, uint64_t length) const;  // this handle's own lock covers the whole range

 private:
  struct Range {
    uint64_t offset, length;
  };
  int OpenOnce(uint32_t flags, const std::string& path);
  int ClaimName();
  int TakeShareMode(int descriptor, uint32_t flags);
  bool TakeRange(uint64_t offset, uint64_t length, bool shared);
  bool Overlaps(uint64_t offset, uint64_t length) const;
  bool Fail(int error);

  int descriptor_ = -1;
  std::string path_;
  uint32_t flags_ = 0;
  bool temporary_ = false;
  int error_ = 0;
  std::vector<Range> held_;
};

// Deletes a file that nobody has open: 0, or kSharingViolation when somebody has, or another error.
int DeleteFile(const std::string& path);
// How often it looked to this process as if a connection to a network folder, or a disk, had broken.
uint32_t CountBrokenConnections();
// Makes a created, renamed or deleted name in this file's directory survive a power loss.
int FlushDirectoryOf(const std::string& path);

// Told of every change before it happens, process-wide. Tests record the changes, replay any part of them
// and let them fail.
class FileJournal {
 public:
  virtual ~FileJournal() = default;
  // Each returns 0, or the error with which the operation fails instead.
  virtual int OnCreate(const std::string& path) = 0;
  virtual int OnWrite(const std::string& path, uint64_t offset, const void* bytes, size_t count) = 0;
  virtual int OnResize(const std::string& path, uint64_t size) = 0;
  virtual int OnFlush(const std::string& path) = 0;
  virtual int OnFlushDirectory(const std::string& path) = 0;
  virtual int OnDelete(const std::string& path) = 0;
};
void SetFileJournal(FileJournal* journal);  // null: none

}  // namespace platform
