// Reads and writes an open file at given offsets. Files have byte-range locks and share modes, which control
// whether several processes may write to a file.
#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <string>
#include <vector>

namespace platform {

enum OpenFlags : uint32_t {
  kOpenShared = 1,  // others may write to the file at the same time, coordinated by byte-range locks
  kOpenWrite = 2,
  kOpenReplace = 16,           // creates the file, or truncates an existing one
  kOpenFallBackToRead = 32,    // if the file can't be opened for writing, opens it as read-only
  kOpenFallBackToShared = 64,  // opens the file as shared after a sharing violation
  kOpenCreateNew = 256,        // creates the file, and fails if it already exists
  kOpenRandom = 512,
  kOpenSequential = 1024,
  kOpenWriteThrough = 2048,
  kOpenUnnamed = 4096,  // deletes a temporary file's name immediately, so nothing remains after a crash
  kOpenPrivate = 8192,  // only this user can open a new file, until `CopyPermissionsFrom` is called
  kOpenNoLink = 16384,  // fails if the path is a symbolic link, even if it has just become one
};

// The error numbers that callers check for. They also appear in messages. Other errors have the number
// `errno` + 1000.
enum FileError : int {
  kFileNotFound = 2,
  kPathNotFound = 3,
  kAccessDenied = 5,
  kSharingViolation = 32,
  kLockViolation = 33,
  kFileExists = 80,
  kDiskFull = 112,
};

// None of these functions throws. Functions that return an int return 0 or a FileError. After any failure,
// `SystemError` returns the error number.
class CFile {
 public:
  CFile() = default;
  ~CFile();
  CFile(const CFile&) = delete;
  CFile& operator=(const CFile&) = delete;

  int TryOpen(uint32_t flags, const std::string& filePath);  // returns 0 or a FileError
  // Creates a temporary file, which is deleted when it is closed. Question marks in the pattern are replaced
  // with random digits. Never opens an existing file and never follows a link.
  int CreateTemp(uint32_t flags, const std::string& pathPattern);
  // Opens the file again with other flags, which releases all its locks. After an error, the file remains
  // open as before.
  int ChangeOpenType(uint32_t flags);
  // Changes whether others may open the file for writing. Returns kSharingViolation if somebody has already
  // opened the file for writing and `shared` is false. Keeps all locks.
  int ChangeSharing(bool shared);
  // If the connection to a network folder was interrupted, files that were open can no longer be used. This
  // function restores access: it opens the file that now has this path, and locks the same ranges again.
  // Returns kLockViolation if another program has locked one of them in the meantime.
  int Reconnect();
  // Closes this object's file, which releases all its locks, and takes over the open file from `other`,
  // including its access mode. `other` is closed afterward.
  void MoveFrom(CFile& other);
  // Gives this file the permissions of another one (see `CopyPermissions`). If `writersOnly` is true, users
  // who can only read the other file get no access.
  int CopyPermissionsFrom(const std::string& sourcePath, bool writersOnly = false);
  void Close();
  // Closes the file and deletes it. Returns kSharingViolation and deletes nothing if the path now leads to
  // another file, if somebody else has the file open, or if `confirmDeletion` returns false. While
  // `confirmDeletion` is running, nobody else can open the file.
  int Delete(const std::function<bool()>& confirmDeletion = {});
  // Closes the file, and replaces it with the file at `replacementPath`, which is renamed. Fails in the same
  // cases as `Delete`.
  int ReplaceWith(const std::string& replacementPath);

  bool IsOpen() const { return descriptor_ >= 0; }
  bool IsSameFile(const std::string& path) const;  // whether this path leads to the open file, not to a copy
  // Returns whether the path no longer leads to this file, because somebody has deleted, renamed, moved or
  // replaced the file or one of its parent folders.
  bool IsNoLongerAtPath() const;
  bool IsReplaced() const;  // whether the file was moved or deleted, and another one now has its path
  // Returns whether another volume has been mounted in place of the one that contains the open file. This
  // also happens when a USB drive is unplugged and plugged in again.
  bool IsVolumeReplaced() const;
  // Returns a number that stays the same when the file is renamed or moved, but is different for copies of
  // the file. Returns 0 if the file system doesn't support this.
  uint32_t GetFileId() const;
  // If the file was renamed or moved, updates the result of `GetPath`. Returns false if the file was deleted
  // or is in the trash.
  bool FollowRename();
  const std::string& GetPath() const { return path_; }
  uint32_t GetOpenFlags() const { return flags_; }
  int SystemError() const { return error_; }

  size_t ReadAt(uint64_t offset, void* buffer, size_t count);  // the number of bytes read; 0 on failure
  bool WriteAt(uint64_t offset, const void* buffer, size_t count);
  bool SetSize(uint64_t size);     // truncates the file, but never enlarges it
  bool ExpandSize(uint64_t size);  // truncates the file, or enlarges it and reserves the disk space
  uint64_t GetSize();              // returns 0 on failure; `SystemError` is then not 0
  // Waits until all writes are on the disk. Returns 0 or a FileError. After an error, any write since the
  // last successful flush may be lost, and flushing again doesn't restore it.
  int Flush();
  // Discards the cached content of a file in a network folder, so that the next reads return what other
  // computers have written.
  void DropCache();

  // ---- Byte-range locks. A lock belongs to this object. It keeps out other processes, and also other
  // objects in this process. None of these functions waits. A range can't be locked if this object has
  // already locked any part of it. `Unlock` accepts only the offset and length of a previous lock.
  //
  // If two objects have opened the file for reading only and lock the same range at the same moment, both may
  // fail. In this case, wait for a random time before you try again.
  bool Lock(uint64_t offset, uint64_t length);
  bool LockShared(uint64_t offset, uint64_t length);
  bool Unlock(uint64_t offset, uint64_t length);
  // Returns whether anybody, including this object, has locked any part of the range.
  bool IsLock(uint64_t offset, uint64_t length);
  // Returns whether this object holds a single lock that covers the whole range.
  bool HoldsLock(uint64_t offset, uint64_t length) const;

 private:
  struct Range {
    uint64_t offset, length;
  };
  int OpenOnce(uint32_t flags, const std::string& path);
  int LockExclusively();
  int LockShareMode(int descriptor, uint32_t flags);
  bool LockRange(uint64_t offset, uint64_t length, bool shared);
  bool Overlaps(uint64_t offset, uint64_t length) const;
  bool FailWith(int error);

  int descriptor_ = -1;
  std::string path_;
  uint32_t flags_ = 0;
  bool temporary_ = false;
  int error_ = 0;
  std::vector<Range> lockedRanges_;
};

// Deletes a file. Returns kSharingViolation and deletes nothing if somebody has it open.
int DeleteFile(const std::string& path);
// Returns how many errors in this process were caused by a broken connection to a network folder or by a
// defective disk. If the number has increased during an operation that failed, opening the file again may
// help.
uint32_t CountBrokenConnections();
// Flushes the folder that contains this file. After that, names that were created, changed or deleted in the
// folder survive a power failure.
int FlushDirectoryOf(const std::string& path);

// A listener that is notified before this process changes any file. Tests use it to record the changes, to
// make some of them fail, and to simulate a power failure by repeating only some of them.
class FileJournal {
 public:
  virtual ~FileJournal() = default;
  // Each function returns 0 or an error. After an error, the file isn't changed, and the operation that would
  // have changed it fails with this error.
  virtual int OnCreate(const std::string& /*path*/) { return 0; }
  virtual int OnWrite(const std::string& /*path*/, uint64_t /*offset*/, const void* /*bytes*/,
                      size_t /*count*/) {
    return 0;
  }
  virtual int OnResize(const std::string& /*path*/, uint64_t /*size*/) { return 0; }
  virtual int OnFlush(const std::string& /*path*/) { return 0; }
  virtual int OnFlushDirectory(const std::string& /*path*/) { return 0; }
  virtual int OnDelete(const std::string& /*path*/) { return 0; }
};
void SetFileJournal(FileJournal* journal);  // null removes the journal

}  // namespace platform
