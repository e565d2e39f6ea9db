/*
 * Opens a folder one path component at a time without following links, and then keeps its
 * descriptor. Each component is looked up in the folder opened before it, so renaming a folder
 * that was already passed can't redirect the rest of the walk.
 */
#include "platform/held_folder.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <filesystem>

#include "platform/error_text.h"

namespace platform {
namespace {

// O_NOFOLLOW only applies to the last component of a path, so `Open` needs one call per component.
constexpr int kStep = O_PATH | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC;

bool IsLink(int folder, const char* name) {
  struct stat status;
  return fstatat(folder, name, &status, AT_SYMLINK_NOFOLLOW) == 0 && S_ISLNK(status.st_mode);
}

}  // namespace

HeldFolder::~HeldFolder() {
  if (IsOpen()) close(descriptor_);
}

int HeldFolder::Open(const std::string& path, bool* wasMade) {
  HeldFolder reached;
  const std::filesystem::path full(path);
  for (auto step = full.begin(); step != full.end(); ++step) {
    HeldFolder next;
    const bool isLast = std::next(step) == full.end();
    const int above = reached.IsOpen() ? reached.descriptor_ : AT_FDCWD;
    if (isLast && wasMade) *wasMade = mkdirat(above, step->c_str(), 0777) == 0;
    next.descriptor_ = openat(above, step->c_str(), kStep);
    if (!next.IsOpen()) {
      // Saved first, because `IsLink` can overwrite `errno`.
      const int error = ErrorFromErrno(errno);
      return IsLink(above, step->c_str()) ? kIsLink : error;
    }
    reached = std::move(next);
  }
  *this = std::move(reached);
  // An empty path has no components and ends here with ENOENT.
  return IsOpen() ? 0 : ErrorFromErrno(ENOENT);
}

std::string HeldFolder::GetPath() const {
  // With "self" instead of the process ID, a child process would look among its own descriptors.
  return "/proc/" + std::to_string(getpid()) + "/fd/" + std::to_string(descriptor_);
}

}  // namespace platform
