// One open file: positioned reads and writes, byte-range locks and share modes.
#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <string>
#include <vector>

namespace platform {

enum OpenFlags : uint32_t {
  kOpenShared = 1,  // others may write the file too, and byte-range locks keep them apart
  kOpenWrite = 2,
  kOpenReplace = 16,           // create, replacing what is there
  kOpenFallBackToRead = 32,    // on a sharing or access failure open for reading only
  kOpenFallBackToShared = 64,  // on a sharing failure open shared
  kOpenCreateNew = 256,        // create, failing when the file exists
  kOpenRandom = 512,
  kOpenSequential = 1024,
  kOpenWriteThrough = 2048,
  kOpenUnnamed = 4096,  // a temporary file loses its name at once: a crash leaves nothing behind
  kOpenPrivate = 8192,  // only this user may open a new file, until `TakePermissionsOf`
  kOpenNoLink = 16384,  // fail if the name is a symbolic link, even if it became one just now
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

// No function throws. Those that return an int give 0 or a FileError. After any failure `SystemError` has the
// error number.
class CFile {
 public:
  CFile() = default;
  ~CFile();
  CFile(const CFile&) = delete;
  CFile& operator=(const CFile&) = delete;

  int TryOpen(uint32_t flags, const std::string& name);  // 0 or a FileError
  // Makes a new file, and deletes it when it is closed. Question marks in the pattern become random digits.
  // Never opens an existing file, nor follows a link.
  int CreateTemp(uint32_t flags, const std::string& pattern);
  // Opens the file again with other flags, which releases its locks. After an error the file stays open as it
  // was.
  int ChangeOpenType(uint32_t flags);
  // Says whether others may open the file to write. kSharingViolation: they may not, but somebody has it open
  // so already. Keeps all locks.
  int ChangeSharing(bool shared);
  // After the connection to a network folder broke, its open files can no longer be used. This opens the file
  // that has the name now, and takes the same locks on it. kLockViolation: another program has taken one of
  // them.
  int Reconnect();
  // Goes on with the file that `other` has open, and with its access. Releases all locks, and closes `other`.
  void TakeOverFrom(CFile& other);
  // Gives this file the permissions of another one, see `CopyPermissions`. `writersOnly`: users who may only
  // read that file get none.
  int CopyPermissionsFrom(const std::string& path, bool writersOnly = false);
  void Close();
  // Closes the file and deletes it. Returns kSharingViolation, and deletes nothing, when another file has its
  // name, when somebody else has it open, or when `confirm` returns false. During that call nobody can open
  // the file.
  int Delete(const std::function<bool()>& confirm = {});
  // Closes the file and renames `other` to its name, under the same conditions.
  int ReplaceWith(const std::string& other);

  bool IsOpen() const { return descriptor_ >= 0; }
  bool IsSameFile(const std::string& path) const;  // the path leads to this very file
  // The name no longer leads to this file: since it was opened, somebody has deleted, renamed, moved or
  // replaced it, or a folder above it.
  bool IsGone() const;
  bool IsReplaced() const;  // the same, and another file has the name
  // Another volume has the place of the one with the open file: a stick was pulled out and put back, too.
  bool IsVolumeReplaced() const;
  // A number that the file keeps when it is renamed or moved, and that its copies do not have. 0: the volume
  // has none.
  uint32_t GetFileId() const;
  // Changes `GetPath` to the present name of a file that was renamed or moved. False when the file was
  // deleted, or lies in a trash.
  bool FollowRename();
  const std::string& GetPath() const { return path_; }
  uint32_t GetOpenFlags() const { return flags_; }
  int SystemError() const { return error_; }

  size_t ReadAt(uint64_t offset, void* buffer, size_t count);  // bytes read; 0 on failure
  bool WriteAt(uint64_t offset, const void* buffer, size_t count);
  bool SetSize(uint64_t size);     // only ever cuts
  bool ExpandSize(uint64_t size);  // grows with reserved space, or cuts
  uint64_t GetSize();              // on failure 0, and SystemError is not 0
  // Returns when all writes are on the disk: 0, or the system's error. After an error any write since the
  // last successful flush may be lost, and flushing again does not bring it back.
  int Flush();
  // Drops what this machine has cached of a file in a network folder, so that the next reads see what other
  // machines have written.
  void DropCache();

  // ---- Byte-range locks. They belong to this object, and keep off other processes as well as other objects
  // of this one. None of these functions waits. A range that overlaps one that this object holds counts as
  // locked. `Unlock` takes only ranges that were locked as a whole. When two files that are open for reading
  // only lock one range at the same moment, both may be refused: wait for a random time before you try again.
  bool Lock(uint64_t offset, uint64_t length);
  bool LockShared(uint64_t offset, uint64_t length);
  bool Unlock(uint64_t offset, uint64_t length);
  bool IsLock(uint64_t offset, uint64_t length);  // anybody has locked some of it, this object included
  bool HoldsLock(uint64_t offset, uint64_t length) const;  // a lock of this object covers the whole range

 private:
  struct Range {
    uint64_t offset, length;
  };
  int OpenOnce(uint32_t flags, const std::string& path);
  int LockExclusively();
  int LockShareMode(int descriptor, uint32_t flags);
  bool LockRange(uint64_t offset, uint64_t length, bool shared);
  bool Overlaps(uint64_t offset, uint64_t length) const;
  bool Fail(int error);

  int descriptor_ = -1;
  std::string path_;
  uint32_t flags_ = 0;
  bool temporary_ = false;
  int error_ = 0;
  std::vector<Range> lockedRanges_;
};

// Deletes a file. Returns kSharingViolation, and deletes nothing, when somebody has it open.
int DeleteFile(const std::string& path);
// Counts the errors of this process that a broken connection to a network folder, or a broken disk, causes. A
// caller that compares two counts knows whether opening the file again may help.
uint32_t CountBrokenConnections();
// Flushes the directory of this file, so that a name that was created, changed or deleted there survives a
// power loss.
int FlushDirectoryOf(const std::string& path);

// Hears of every change of a file in this process before it happens. With it tests record the changes, let
// some of them fail, and replay a part of them, as a power loss would leave it.
class FileJournal {
 public:
  virtual ~FileJournal() = default;
  // Each returns 0, or an error: then nothing is changed, and the caller gets that error.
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
void SetFileJournal(FileJournal* journal);  // null: none

}  // namespace platform
