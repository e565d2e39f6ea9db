#include "platform/atomic_text_file.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <cerrno>
#include <filesystem>

#include "platform/file.h"

namespace platform {
namespace {

struct Descriptor {
  int number;
  ~Descriptor() {
    if (number >= 0) close(number);
  }
};

bool SameFile(const struct stat& a, const struct stat& b) {
  auto same = [](const timespec& x, const timespec& y) {
    return x.tv_sec == y.tv_sec && x.tv_nsec == y.tv_nsec;
  };
  return a.st_dev == b.st_dev && a.st_ino == b.st_ino && a.st_size == b.st_size &&
         same(a.st_mtim, b.st_mtim) && same(a.st_ctim, b.st_ctim);
}

// If `path` is a link, returns the path of the actual file, even if that file doesn't exist yet. Some people
// keep their settings in another folder, and put a link to it in the usual folder.
std::string ResolveLinks(const std::string& path) {
  constexpr int kMaxLinks = 40;
  std::filesystem::path file = path;
  std::error_code error;
  for (int i = 0; i < kMaxLinks; ++i) {
    const std::filesystem::path target = std::filesystem::read_symlink(file, error);
    if (error) break;
    file = file.parent_path() / target;
  }
  return file;
}

bool Replace(const std::string& path, const std::string& text, mode_t mode) {
  const std::string newPath = path + ".new";
  unlink(newPath.c_str());
  Descriptor file{open(newPath.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, mode)};
  if (file.number < 0) return false;
  // `open` has removed the permissions that the umask forbids. Add them again, because other users must be
  // able to read shared settings.
  fchmod(file.number, mode);
  size_t writtenBytes = 0;
  while (writtenBytes < text.size()) {
    const ssize_t count = write(file.number, text.data() + writtenBytes, text.size() - writtenBytes);
    if (count < 0 && errno == EINTR) continue;
    if (count < 0) break;
    writtenBytes += static_cast<size_t>(count);
  }
  if (writtenBytes == text.size() && fdatasync(file.number) == 0 &&
      rename(newPath.c_str(), path.c_str()) == 0) {
    FlushDirectoryOf(path);
    return true;
  }
  unlink(newPath.c_str());
  return false;
}

}  // namespace

bool AtomicTextFile::Refresh() {
  struct stat now = {};
  if (stat(path_.c_str(), &now) != 0) now = {};
  if (read_ && SameFile(now, status_)) return false;
  if (!Load()) {  // discard a text that was read only in part, because callers would take it for the whole
                  // file; the next call tries again
    text_.clear();
    status_ = {};
  }
  read_ = true;
  return true;
}

// Returns false if the file exists but can't be read.
bool AtomicTextFile::Load() {
  text_.clear();
  status_ = {};
  Descriptor file{open(path_.c_str(), O_RDONLY | O_CLOEXEC)};
  if (file.number < 0) return errno == ENOENT || errno == ENOTDIR;
  char buffer[1 << 14];
  for (;;) {
    const ssize_t got = read(file.number, buffer, sizeof buffer);
    if (got < 0 && errno == EINTR) continue;
    if (got < 0 || fstat(file.number, &status_) != 0) return false;
    if (got == 0) return true;
    text_.append(buffer, static_cast<size_t>(got));
  }
}

bool AtomicTextFile::ChangeText(mode_t mode, const std::function<std::string(const std::string&)>& editText) {
  const std::string file = ResolveLinks(path_);
  // Only the process that has locked this file may change the text file. Unlike the text file, the lock file
  // is never replaced.
  Descriptor lockFile{open((file + ".lock").c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0644)};
  if (lockFile.number < 0) return false;
  while (flock(lockFile.number, LOCK_EX) != 0) {
    if (errno != EINTR) return false;
  }
  read_ = false;
  return Load() && Replace(file, editText(text_), mode);
}

}  // namespace platform
