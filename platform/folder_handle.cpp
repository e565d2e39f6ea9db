/*
 * Opens a folder one path step at a time, so that a link anywhere in the path is refused instead
 * of followed. Each step starts from the handle of the previous one, so replacing a folder that
 * was already passed has no effect.
 */
#include "platform/folder_handle.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <filesystem>

#include "platform/error_text.h"

namespace platform {
namespace {

// O_NOFOLLOW only guards the last part of a path, hence the single steps.
constexpr int kStep = O_PATH | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC;

bool IsLink(int folder, const char* name) {
  struct stat status;
  return fstatat(folder, name, &status, AT_SYMLINK_NOFOLLOW) == 0 && S_ISLNK(status.st_mode);
}

}  // namespace

FolderHandle::~FolderHandle() {
  if (IsOpen()) close(descriptor_);
}

int FolderHandle::Open(const std::string& path, bool* wasCreated) {
  FolderHandle reached;
  const std::filesystem::path full(path);
  for (auto step = full.begin(); step != full.end(); ++step) {
    FolderHandle next;
    const bool isLast = std::next(step) == full.end();
    const int above = reached.IsOpen() ? reached.descriptor_ : AT_FDCWD;
    // If the folder exists, mkdirat fails and the folder is simply opened.
    if (isLast && wasCreated) *wasCreated = mkdirat(above, step->c_str(), 0777) == 0;
    next.descriptor_ = openat(above, step->c_str(), kStep);
    if (!next.IsOpen()) {
      // Saved first, because `IsLink` may change errno.
      const int error = ErrorFromErrno(errno);
      return IsLink(above, step->c_str()) ? kIsLink : error;
    }
    reached = std::move(next);
  }
  *this = std::move(reached);
  return IsOpen() ? 0 : ErrorFromErrno(ENOENT);
}

// The path still leads to this folder after a rename, but only while the handle is open.
std::string FolderHandle::GetPath() const {
  return "/proc/" + std::to_string(getpid()) + "/fd/" + std::to_string(descriptor_);
}

}  // namespace platform
