#include "platform/file.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <sys/statvfs.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <chrono>
#include <filesystem>
#include <thread>
#include <utility>

#include "platform/error_text.h"
#include "platform/file_lock_visibility.h"
#include "platform/file_permissions.h"
#include "platform/path.h"
#include "platform/random_bytes.h"

namespace platform {
namespace {

// Share modes are implemented as read locks on three bytes, at offsets that no file reaches. When a file is
// opened, the process first locks its own bytes and then checks whether others hold conflicting locks. If two
// processes open the file at the same moment with conflicting share modes, at least one of them therefore
// fails.
constexpr uint64_t kIsOpen = 0x7FFFFFFFFFFFFF00;
constexpr uint64_t kIsWriting = kIsOpen + 1;
constexpr uint64_t kDeniesWriting = kIsOpen + 2;

// Operations are repeated after errors that may be temporary. For example, another process may be changing
// its share mode, or a network volume may fail briefly.
constexpr int kMaxTries = 10;

std::atomic<FileJournal*> journal = nullptr;
std::atomic<uint32_t> brokenConnections = 0;

FileJournal* Journal() {
  return journal.load(std::memory_order_acquire);
}

// Opens a file. If it is a pipe, doesn't wait for the other end. If a file server has leased a regular file
// to another computer, waits until the lease ends. Some network folders return ENOTSUP for files that can't
// be changed there; this is reported as EROFS.
int Open(const std::string& path, int mode, mode_t permissions = 0) {
  mode |= O_CLOEXEC | O_NOCTTY;
  const int descriptor = open(path.c_str(), mode | O_NONBLOCK, permissions);
  struct stat status;
  if (descriptor < 0 && errno == ENOTSUP && mode & O_RDWR) errno = EROFS;
  if (descriptor >= 0 || errno != EWOULDBLOCK) return descriptor;
  if (stat(path.c_str(), &status) == 0 && S_ISREG(status.st_mode))
    return open(path.c_str(), mode, permissions);
  errno = EWOULDBLOCK;
  return -1;
}

struct flock MakeLock(short type, uint64_t offset, uint64_t length) {
  struct flock lock = {};
  lock.l_type = type;
  lock.l_whence = SEEK_SET;
  lock.l_start = static_cast<off_t>(offset ^ GetMachineLockOffset());
  lock.l_len = static_cast<off_t>(length);
  return lock;
}

// Sets, changes or releases a lock. Returns 0 or an `errno` value.
int SetLock(int descriptor, short type, uint64_t offset, uint64_t length) {
  struct flock lock = MakeLock(type, offset, length);
  while (fcntl(descriptor, F_OFD_SETLK, &lock) != 0) {
    if (errno != EINTR) return errno;
  }
  return 0;
}

// Returns whether another handle holds any lock in this range. Also returns true if that can't be determined.
bool HasLocksOfOthers(int descriptor, uint64_t offset, uint64_t length) {
  struct flock lock = MakeLock(F_WRLCK, offset, length);
  return fcntl(descriptor, F_OFD_GETLK, &lock) != 0 || lock.l_type != F_UNLCK;
}

int ToFileError(int number) {
  if (number == EIO || number == ENOTCONN || number == ESTALE || number == ECONNABORTED) ++brokenConnections;
  return ErrorFromErrno(number);
}

int ToLockError(int number) {
  return number == EAGAIN || number == EACCES ? static_cast<int>(kLockViolation) : ToFileError(number);
}

// Locks the file against others. Returns 0 if nobody else has it open. If this descriptor can write, nobody
// else can then open the file until the descriptor is closed or its lock is released. If the descriptor is
// read-only, others can still open the file afterward.
int LockAgainstOthers(int descriptor) {
  int lockError = SetLock(descriptor, F_WRLCK, kIsOpen, 1);
  if (lockError == EBADF) {  // the file is open for reading only
    lockError = SetLock(descriptor, F_RDLCK, kIsOpen, 1);
    if (lockError == 0 && HasLocksOfOthers(descriptor, kIsOpen, 1)) lockError = EAGAIN;
  }
  int error = ToLockError(lockError);
  return lockError == 0 ? 0 : error == kLockViolation ? static_cast<int>(kSharingViolation) : error;
}

bool AreSame(const struct stat& a, const struct stat& b) {
  return a.st_ino == b.st_ino && a.st_dev == b.st_dev;
}

// Returns whether the path still leads to the open file, which may have been deleted or replaced since it was
// opened.
bool IsFileAtPath(int descriptor, const std::string& path) {
  struct stat opened, named;
  return fstat(descriptor, &opened) == 0 && stat(path.c_str(), &named) == 0 && AreSame(opened, named);
}

// Deletes an open file. In some network folders, open files can't be deleted. In this case, the file is
// renamed, so that its old name becomes available for another file, and the destructor deletes the renamed
// file. The file must be closed before the destructor runs.
//
// If somebody else still has the file open, or if this program crashes, the renamed file remains in the
// folder. When another file with the original name is deleted later, that file gets the same new name and
// replaces the remaining one.
class Deletion {
 public:
  Deletion() = default;
  ~Deletion() {
    if (!renamedPath_.empty()) unlink(renamedPath_.c_str());
  }
  Deletion(const Deletion&) = delete;
  Deletion& operator=(const Deletion&) = delete;

  int Delete(const std::string& path) {
    if (unlink(path.c_str()) == 0) return 0;
    const std::string renamedPath = path + "~deleted";
    if (errno != EBUSY || rename(path.c_str(), renamedPath.c_str()) != 0) return ToFileError(errno);
    renamedPath_ = renamedPath;
    return 0;
  }

 private:
  std::string renamedPath_;
};

// Returns whether the file is in the trash. Trash folders contain a .trashinfo file for each deleted file,
// which stores its original location.
bool IsInTrash(const std::string& path) {
  constexpr std::string_view kFiles = "/files/";
  for (size_t at = 0; (at = path.find(kFiles, at)) != std::string::npos; ++at) {
    const size_t name = at + kFiles.size();
    const std::string deletedName = path.substr(name, path.find('/', name) - name);
    if (access((path.substr(0, at) + "/info/" + deletedName + ".trashinfo").c_str(), F_OK) == 0) return true;
  }
  return false;
}

void PauseBriefly() {
  uint8_t random = 0;
  if (!FillRandomBytes(&random, 1)) random = 0;
  std::this_thread::sleep_for(std::chrono::microseconds(500 + 15 * random));
}

}  // namespace

CFile::~CFile() {
  Close();
}

bool CFile::FailWith(int error) {
  error_ = error;
  return false;
}

int CFile::TryOpen(uint32_t flags, const std::string& filePath) {
  Close();
  const std::string path = ToNativePath(filePath);
  const bool creates = flags & (kOpenReplace | kOpenCreateNew);
  if (flags & kOpenReplace) flags |= kOpenWrite;
  for (int tries = 0;;) {
    error_ = OpenOnce(flags, path);
    if (error_ == 0) return 0;
    if (error_ == kSharingViolation && (flags & kOpenFallBackToShared) && !(flags & kOpenShared)) {
      flags |= kOpenShared;
    } else if ((error_ == kSharingViolation || error_ == kAccessDenied) && (flags & kOpenFallBackToRead) &&
               (flags & kOpenWrite) && !creates) {
      flags &= ~kOpenWrite;
    } else if (error_ == kSharingViolation && ++tries < kMaxTries) {
      PauseBriefly();
    } else {
      return error_;
    }
  }
}

int CFile::OpenOnce(uint32_t flags, const std::string& path) {
  int mode = flags & kOpenWrite ? O_RDWR : O_RDONLY;
  if (flags & kOpenWriteThrough) mode |= O_DSYNC;
  if (flags & kOpenNoLink) mode |= O_NOFOLLOW;

  // Open and create the file in separate steps instead of using O_TRUNC, because an existing file may only be
  // truncated if nobody else uses it.
  int descriptor = -1;
  bool existed = true;
  if (!(flags & kOpenCreateNew) || (flags & kOpenReplace)) {
    descriptor = Open(path, mode);
    if (descriptor < 0 && (errno != ENOENT || !(flags & kOpenReplace))) return ToFileError(errno);
  } else if (struct stat existing; lstat(path.c_str(), &existing) == 0) {
    return kFileExists;
  }
  if (descriptor < 0) {
    existed = false;
    if (FileJournal* listener = Journal()) {
      if (int error = listener->OnCreate(path)) return error;
    }
    descriptor = Open(path, mode | O_CREAT | O_EXCL, flags & kOpenPrivate ? 0600 : 0666);
    if (descriptor < 0) {
      // Somebody else created the file a moment ago. The caller tries again after this error.
      if (errno == EEXIST && (flags & kOpenReplace)) return kSharingViolation;
      return errno == ENOENT ? int{kPathNotFound} : ToFileError(errno);
    }
  }

  int error = 0;
  struct stat status;
  if (fstat(descriptor, &status) != 0) {
    error = ToFileError(errno);
  } else if (!S_ISREG(status.st_mode)) {
    error = kAccessDenied;
  } else {
    if (existed && (flags & kOpenReplace)) {
      error = LockAgainstOthers(descriptor);
      // If the file was renamed or replaced in the meantime, the open file is the wrong one to truncate.
      if (error == 0 && !IsFileAtPath(descriptor, path)) error = kSharingViolation;
      if (error == 0 && Journal()) error = Journal()->OnCreate(path);
      if (error == 0 && ftruncate(descriptor, 0) != 0) error = ToFileError(errno);
    }
    if (error == 0) error = LockShareMode(descriptor, flags);
    if (error == 0 && !IsFileAtPath(descriptor, path)) error = kSharingViolation;
  }
  if (error != 0) {
    close(descriptor);
    return error;
  }

  if (flags & kOpenRandom) posix_fadvise(descriptor, 0, 0, POSIX_FADV_RANDOM);
  if (flags & kOpenSequential) posix_fadvise(descriptor, 0, 0, POSIX_FADV_SEQUENTIAL);
  descriptor_ = descriptor;
  flags_ = flags & ~(kOpenFallBackToRead | kOpenFallBackToShared);
  if (!GetFullPath(path, &path_)) path_ = path;
  return 0;
}

int CFile::LockShareMode(int descriptor, uint32_t flags) {
  const bool writes = flags & kOpenWrite;
  const bool denies = !(flags & kOpenShared);
  int lockError = SetLock(descriptor, F_RDLCK, kIsOpen, 1);
  if (lockError == 0 && writes) lockError = SetLock(descriptor, F_RDLCK, kIsWriting, 1);
  if (lockError == 0 && denies) lockError = SetLock(descriptor, F_RDLCK, kDeniesWriting, 1);
  if (lockError != 0) {
    int error = ToLockError(lockError);
    return error == kLockViolation ? static_cast<int>(kSharingViolation) : error;
  }
  if (writes && HasLocksOfOthers(descriptor, kDeniesWriting, 1)) return kSharingViolation;
  if (denies && HasLocksOfOthers(descriptor, kIsWriting, 1)) return kSharingViolation;
  return 0;
}

int CFile::ChangeSharing(bool shared) {
  if (!IsOpen()) return error_ = kAccessDenied;
  if (shared == static_cast<bool>(flags_ & kOpenShared)) return error_ = 0;
  if (shared) {
    error_ = ToLockError(SetLock(descriptor_, F_UNLCK, kDeniesWriting, 1));
    if (error_ == 0) flags_ |= kOpenShared;
    return error_;
  }
  for (int tries = 0;;) {
    error_ = LockShareMode(descriptor_, flags_ & ~kOpenShared);
    if (error_ == 0) {
      flags_ &= ~kOpenShared;
      return 0;
    }
    SetLock(descriptor_, F_UNLCK, kDeniesWriting, 1);
    if (error_ != kSharingViolation || ++tries == kMaxTries) return error_;
    PauseBriefly();
  }
}

// Prevents everybody else from opening the file. Returns an error if somebody else already has it open, or if
// the path no longer leads to this file.
int CFile::LockExclusively() {
  if (!IsOpen()) return kAccessDenied;
  int error = LockAgainstOthers(descriptor_);
  for (int tries = 1; error == kSharingViolation && tries < kMaxTries; ++tries) {
    PauseBriefly();
    error = LockAgainstOthers(descriptor_);
  }
  return error == 0 && !IsFileAtPath(descriptor_, path_) ? kSharingViolation : error;
}

int CFile::ReplaceWith(const std::string& replacementPath) {
  int error = LockExclusively();
  if (error == 0 && rename(replacementPath.c_str(), path_.c_str()) != 0) error = ToFileError(errno);
  Close();
  return error_ = error;
}

int CFile::Delete(const std::function<bool()>& confirmDeletion) {
  Deletion deletion;
  int error = LockExclusively();
  if (error == 0 && confirmDeletion && !confirmDeletion()) error = kSharingViolation;
  if (error == 0 && Journal()) error = Journal()->OnDelete(path_);
  if (error == 0) error = deletion.Delete(path_);
  Close();
  return error_ = error;
}

int CFile::CopyPermissionsFrom(const std::string& sourcePath, bool writersOnly) {
  if (!IsOpen()) return error_ = kAccessDenied;
  return error_ = ToFileError(CopyPermissions(ToNativePath(sourcePath), descriptor_, writersOnly));
}

int CFile::CreateTemp(uint32_t flags, const std::string& pathPattern) {
  constexpr int kMaxDigits = 12;
  constexpr int kMissesBeforeMoreDigits = 100;
  Close();
  std::string wanted = ToNativePath(pathPattern);
  if (wanted.find('/') == std::string::npos && !wanted.starts_with('.'))
    wanted = GetLargeTempPath() + '/' + wanted;
  const size_t nameStart = wanted.rfind('/') + 1;
  flags = (flags | kOpenWrite | kOpenCreateNew) & ~kOpenReplace;

  for (int misses = 0;;) {
    std::string path = wanted;
    int digits = 0;
    for (size_t i = nameStart; i < path.size() && digits < kMaxDigits; ++i) {
      if (path[i] != '?') continue;
      uint32_t random;
      if (!FillRandomBytes(&random, sizeof random)) return error_ = kAccessDenied;
      path[i] = static_cast<char>('0' + random % 10);
      ++digits;
    }
    if (FileJournal* listener = Journal()) {
      if (int error = listener->OnCreate(path)) return error_ = error;
    }
    int mode = O_CREAT | O_EXCL | O_RDWR | O_CLOEXEC | (flags & kOpenWriteThrough ? O_DSYNC : 0);
    int descriptor = open(path.c_str(), mode, 0600);
    if (descriptor >= 0) {
      if (int error = LockShareMode(descriptor, flags)) {
        close(descriptor);
        unlink(path.c_str());
        return error_ = error;
      }
      descriptor_ = descriptor;
      flags_ = flags & ~(kOpenFallBackToRead | kOpenFallBackToShared);
      if (!GetFullPath(path, &path_)) path_ = path;
      temporary_ = true;
      if (flags & kOpenUnnamed && unlink(path.c_str()) != 0)
        flags_ &= ~kOpenUnnamed;  // the name couldn't be
                                  // deleted now, so `Close`
                                  // must delete the file
      return error_ = 0;
    }
    if (errno != EEXIST) return error_ = ToFileError(errno);
    if (++misses < kMissesBeforeMoreDigits && digits > 0) continue;
    if (digits >= kMaxDigits) return error_ = kFileExists;
    misses = 0;
    size_t dot = wanted.rfind('.');
    wanted.insert(dot == std::string::npos || dot <= nameStart ? wanted.size() : dot, "?");
  }
}

bool CFile::IsSameFile(const std::string& path) const {
  return IsOpen() && IsFileAtPath(descriptor_, ToNativePath(path));
}

// If a network folder doesn't respond, returns false, because the file may still exist.
bool CFile::IsNoLongerAtPath() const {
  if (!IsOpen()) return false;
  struct stat opened, named;
  if (stat(path_.c_str(), &named) != 0) return errno == ENOENT || errno == ENOTDIR;
  return fstat(descriptor_, &opened) == 0 ? !AreSame(opened, named) : errno == ESTALE;
}

bool CFile::IsVolumeReplaced() const {
  struct stat opened, named;
  return IsOpen() && stat(path_.c_str(), &named) == 0 &&
         (fstat(descriptor_, &opened) != 0 || opened.st_dev != named.st_dev);
}

bool CFile::IsReplaced() const {
  return IsNoLongerAtPath() && access(path_.c_str(), F_OK) == 0;
}

// The ID also depends on the creation time, because a new file may reuse the inode number of a deleted one.
uint32_t CFile::GetFileId() const {
  struct statx status = {};
  if (statx(descriptor_, "", AT_EMPTY_PATH, STATX_INO | STATX_BTIME, &status) != 0) return 0;
  uint64_t mark = status.stx_ino;
  for (const uint64_t part :
       {static_cast<uint64_t>(status.stx_btime.tv_sec), uint64_t{status.stx_btime.tv_nsec}})
    mark = mark * 0x9E3779B97F4A7C15 + part;
  return static_cast<uint32_t>(mark >> 32 ^ mark);
}

bool CFile::FollowRename() {
  std::error_code error;
  const std::string now =
      std::filesystem::read_symlink("/proc/self/fd/" + std::to_string(descriptor_), error);
  if (error || !IsSameFile(now) || IsInTrash(now)) return false;
  path_ = now;
  return true;
}

int CFile::ChangeOpenType(uint32_t flags) {
  if (!IsOpen() || temporary_) return error_ = kAccessDenied;
  CFile file;
  if ((error_ = file.TryOpen(flags, path_)) != 0) return error_;
  struct stat before, now;
  if (fstat(descriptor_, &before) != 0 || fstat(file.descriptor_, &now) != 0 || !AreSame(before, now)) {
    if (IsVolumeReplaced()) ++brokenConnections;
    return error_ = kFileNotFound;  // the path now leads to another file
  }
  MoveFrom(file);
  return 0;
}

void CFile::MoveFrom(CFile& other) {
  std::swap(descriptor_, other.descriptor_);
  std::swap(flags_, other.flags_);
  lockedRanges_.clear();
  other.Close();
}

int CFile::Reconnect() {
  if (!IsOpen()) return error_ = kAccessDenied;
  const int reopened = Open(path_, flags_ & kOpenWrite ? O_RDWR : O_RDONLY);
  if (reopened < 0) return error_ = ToFileError(errno);
  const auto lockAll = [this](int descriptor, short type) {
    int error = 0;
    for (size_t i = 0; i < lockedRanges_.size() && error == 0; ++i)
      error = ToLockError(SetLock(descriptor, type, lockedRanges_[i].offset, lockedRanges_[i].length));
    return error;
  };
  // Both descriptors hold shared locks for a moment, so that the ranges are never unlocked in between.
  lockAll(descriptor_, F_RDLCK);
  lockAll(reopened, F_RDLCK);
  close(std::exchange(descriptor_, reopened));
  error_ = lockAll(descriptor_, F_WRLCK);
  return error_ ? error_ : error_ = LockShareMode(descriptor_, flags_);
}

void CFile::Close() {
  if (descriptor_ < 0) return;
  Deletion deletion;
  // Delete the file before closing it. Once it is closed, its path could already lead to somebody else's
  // file.
  if (temporary_ && !(flags_ & kOpenUnnamed) && IsFileAtPath(descriptor_, path_)) {
    FileJournal* listener = Journal();
    if (!listener || listener->OnDelete(path_) == 0) deletion.Delete(path_);
  }
  close(descriptor_);
  descriptor_ = -1;
  path_.clear();
  flags_ = 0;
  temporary_ = false;
  lockedRanges_.clear();
}

size_t CFile::ReadAt(uint64_t offset, void* buffer, size_t count) {
  error_ = 0;
  size_t done = 0;
  for (int failures = 0; done < count;) {
    ssize_t readBytes = pread(descriptor_, static_cast<char*>(buffer) + done, count - done,
                              static_cast<off_t>(offset + done));
    if (readBytes == 0) break;
    if (readBytes > 0) {
      done += static_cast<size_t>(readBytes);
    } else if (errno != EINTR && ++failures == kMaxTries) {
      FailWith(ToFileError(errno));
      return 0;
    }
  }
  return done;
}

bool CFile::WriteAt(uint64_t offset, const void* buffer, size_t count) {
  error_ = 0;
  if (FileJournal* listener = Journal()) {
    if (int error = listener->OnWrite(path_, offset, buffer, count)) return FailWith(error);
  }
  size_t done = 0;
  for (int failures = 0; done < count;) {
    ssize_t writtenBytes = pwrite(descriptor_, static_cast<const char*>(buffer) + done, count - done,
                                  static_cast<off_t>(offset + done));
    if (writtenBytes >= 0) {
      done += static_cast<size_t>(writtenBytes);
    } else if (errno != EINTR && ++failures == kMaxTries) {
      return FailWith(ToFileError(errno));
    }
  }
  return true;
}

void CFile::DropCache() {
  if (!IsOpen()) return;
  // In some network folders, the file size is only updated when the file is opened, so open it again.
  const int reopened = Open(path_, O_RDONLY);
  if (reopened >= 0) close(reopened);
  struct statx status;
  statx(descriptor_, "", AT_EMPTY_PATH | AT_STATX_FORCE_SYNC, STATX_BASIC_STATS, &status);
  posix_fadvise(descriptor_, 0, 0, POSIX_FADV_DONTNEED);
}

uint64_t CFile::GetSize() {
  struct stat status;
  if (fstat(descriptor_, &status) != 0) {
    FailWith(ToFileError(errno));
    return 0;
  }
  error_ = 0;
  return static_cast<uint64_t>(status.st_size);
}

bool CFile::SetSize(uint64_t size) {
  uint64_t now = GetSize();
  if (error_ != 0) return false;
  return size >= now || ExpandSize(size);
}

bool CFile::ExpandSize(uint64_t size) {
  uint64_t now = GetSize();
  if (error_ != 0) return false;
  if (size == now) return true;
  if (size > INT64_MAX) return FailWith(kDiskFull);
  if (FileJournal* listener = Journal()) {
    if (int error = listener->OnResize(path_, size)) return FailWith(error);
  }
  int result;
  if (size < now) {
    do result = ftruncate(descriptor_, static_cast<off_t>(size));
    while (result != 0 && errno == EINTR);
    return result == 0 || FailWith(ToFileError(errno));
  }
  // If the disk gets full during the allocation, ext4 keeps the space that it has reserved so far, and nobody
  // else could write to the disk anymore. So check the free space first. Volumes that can't determine their
  // free space report 0.
  struct statvfs volume {};
  if (fstatvfs(descriptor_, &volume) == 0 && volume.f_bavail != 0 && volume.f_frsize != 0 &&
      (size - now) / volume.f_frsize > volume.f_bavail)
    return FailWith(kDiskFull);
  // Reserves the space before changing the size, so that a full disk leaves the file unchanged. Unlike
  // `ftruncate`, `fallocate` never cuts off data that another process has just appended.
  const off_t from = static_cast<off_t>(now), more = static_cast<off_t>(size - now);
  do result = fallocate(descriptor_, FALLOC_FL_KEEP_SIZE, from, more);
  while (result != 0 && errno == EINTR);
  if (result == 0) {
    do result = fallocate(descriptor_, 0, from, more);
    while (result != 0 && errno == EINTR);
  } else if (errno == EOPNOTSUPP || errno == ENOSYS) {  // the file system can't reserve space
    result = ftruncate(descriptor_, static_cast<off_t>(size));
    // In KDE's SFTP folders, `ftruncate` also sets the file's time, which only the owner may do. For other
    // users, enlarge the file by writing its last byte.
    if (result != 0 && errno == EPERM)
      result = pwrite(descriptor_, "", 1, static_cast<off_t>(size) - 1) == 1 ? 0 : -1;
  }
  return result == 0 || FailWith(ToFileError(errno));
}

int CFile::Flush() {
  if (FileJournal* listener = Journal()) {
    if (int error = listener->OnFlush(path_)) return error_ = error;
  }
  // Don't repeat this after a failure: the system discards the pages that it could not write, so a second
  // call would report success.
  return error_ = fdatasync(descriptor_) == 0 ? 0 : ToFileError(errno);
}

bool CFile::Overlaps(uint64_t offset, uint64_t length) const {
  for (const Range& range : lockedRanges_) {
    if (offset < range.offset + range.length && range.offset < offset + length) return true;
  }
  return false;
}

bool CFile::LockRange(uint64_t offset, uint64_t length, bool shared) {
  if (!IsOpen()) return FailWith(kAccessDenied);
  if (length == 0 || offset >= kIsOpen || length > kIsOpen - offset) return FailWith(ToFileError(EINVAL));
  if (Overlaps(offset, length)) return FailWith(kLockViolation);

  // Write locks require write access. Without it, set a read lock, and then check whether others hold any
  // lock.
  const bool checksOthers = !shared && !(flags_ & kOpenWrite);
  int lockError = SetLock(descriptor_, shared || checksOthers ? F_RDLCK : F_WRLCK, offset, length);
  if (lockError == 0 && checksOthers && HasLocksOfOthers(descriptor_, offset, length)) {
    SetLock(descriptor_, F_UNLCK, offset, length);
    lockError = EAGAIN;
  }
  if (lockError != 0) return FailWith(ToLockError(lockError));
  lockedRanges_.push_back({offset, length});
  return true;
}

bool CFile::Lock(uint64_t offset, uint64_t length) {
  return LockRange(offset, length, false);
}
bool CFile::LockShared(uint64_t offset, uint64_t length) {
  return LockRange(offset, length, true);
}

bool CFile::Unlock(uint64_t offset, uint64_t length) {
  if (!IsOpen()) return FailWith(kAccessDenied);
  for (size_t i = 0; i < lockedRanges_.size(); ++i) {
    if (lockedRanges_[i].offset != offset || lockedRanges_[i].length != length) continue;
    if (int lockError = SetLock(descriptor_, F_UNLCK, offset, length))
      return FailWith(ToLockError(lockError));
    lockedRanges_[i] = lockedRanges_.back();
    lockedRanges_.pop_back();
    return true;
  }
  return FailWith(kLockViolation);
}

bool CFile::IsLock(uint64_t offset, uint64_t length) {
  if (length == 0 || offset >= kIsOpen || length > kIsOpen - offset) return true;
  return Overlaps(offset, length) || HasLocksOfOthers(descriptor_, offset, length);
}

bool CFile::HoldsLock(uint64_t offset, uint64_t length) const {
  if (!IsOpen()) return false;
  for (const Range& range : lockedRanges_) {
    if (offset >= range.offset && length <= range.length && offset - range.offset <= range.length - length) {
      return true;
    }
  }
  return false;
}

int DeleteFile(const std::string& name) {
  const std::string path = ToNativePath(name);
  for (int tries = 0;; ++tries) {
    Deletion deletion;
    int descriptor = Open(path, O_RDWR);
    if (descriptor < 0 && (errno == EACCES || errno == EROFS || errno == ETXTBSY)) {
      descriptor = Open(path, O_RDONLY);
    }
    if (descriptor < 0) return ToFileError(errno);
    // Anybody who opens the file now has to wait for this lock, and then finds that the path no longer
    // exists.
    int error = LockAgainstOthers(descriptor);
    if (error == 0 && !IsFileAtPath(descriptor, path)) error = kSharingViolation;
    if (error == 0 && Journal()) error = Journal()->OnDelete(path);
    if (error == 0) error = deletion.Delete(path);
    close(descriptor);
    if (error != kSharingViolation || tries + 1 == kMaxTries) return error;
    PauseBriefly();
  }
}

uint32_t CountBrokenConnections() {
  return brokenConnections;
}

int FlushDirectoryOf(const std::string& name) {
  const std::string path = ToNativePath(name);
  if (FileJournal* listener = Journal()) {
    if (int error = listener->OnFlushDirectory(path)) return error;
  }
  size_t slash = path.rfind('/');
  const std::string directory = slash == std::string::npos ? "." : path.substr(0, slash + 1);
  constexpr int kMode = O_RDONLY | O_DIRECTORY | O_CLOEXEC;
  int descriptor = open(directory.c_str(), kMode);
  // In KDE's WebDAV folders, a folder seems to be missing the first time it is opened after files were moved
  // into it.
  if (descriptor < 0 && errno == ENOENT) descriptor = open(directory.c_str(), kMode);
  if (descriptor < 0) return ToFileError(errno);
  int error = fsync(descriptor) == 0 ? 0 : ToFileError(errno);
  close(descriptor);
  return error;
}

void SetFileJournal(FileJournal* listener) {
  journal.store(listener, std::memory_order_release);
}

}  // namespace platform
